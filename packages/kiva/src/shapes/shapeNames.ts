// The shape names that diagrams can use. Each line is one shape: its canonical name, then its aliases.

const shapeAliases = `
rect proc process rectangle squareRect
rounded event roundedRect
stadium terminal pill
fr-rect subprocess subproc framed-rectangle subroutine
cyl db database cylinder
datastore data-store
folder directory
bucket
console
browser
person
circle circ
bang
cloud
diam decision diamond question
hex hexagon prepare
lean-r lean-right in-out lean_right
lean-l lean-left out-in lean_left
trap-b priority trapezoid-bottom trapezoid
trap-t manual trapezoid-top inv-trapezoid inv_trapezoid
dbl-circ double-circle doublecircle
text
notch-rect card notched-rectangle
lin-rect lined-rectangle lined-process lin-proc shaded-process
sm-circ start small-circle stateStart
fr-circ stop framed-circle stateEnd
fork join forkJoin
hourglass collate
brace comment brace-l
brace-r
braces
bolt com-link lightning-bolt
doc document
delay half-rounded-rectangle
h-cyl das horizontal-cylinder
lin-cyl disk lined-cylinder
curv-trap curved-trapezoid display
div-rect div-proc divided-rectangle divided-process
tri extract triangle
win-pane internal-storage window-pane
f-circ junction filled-circle
notch-pent loop-limit notched-pentagon
flip-tri manual-file flipped-triangle
sl-rect manual-input sloped-rectangle
docs documents st-doc stacked-document
st-rect procs processes stacked-rectangle
bow-rect stored-data bow-tie-rectangle
cross-circ summary crossed-circle
tag-doc tagged-document
tag-rect tagged-rectangle tag-proc tagged-process
flag paper-tape
odd rect_left_inv_arrow
lin-doc lined-document
`

/**
 * Names of shapes that only certain diagram types draw. Other diagrams also accept these names, but draw rectangles.
 */
const TYPE_SPECIFIC_SHAPES = `
state choice note composite rectWithTitle labelRect block_arrow collapsedGroup iconSquare iconCircle icon
iconRounded imageSquare anchor kanbanItem mindmapCircle defaultMindmapNode classBox erBox requirementBox
usecaseActor usecaseActorHollow usecaseActorAwesome usecaseActorIcon usecaseBusiness usecaseEllipse
usecaseJsonTable
`

const splitWords = (text: string) => text.trim().split(/\s+/)

const canonicalNames = new Map<string, string>([
  ...shapeAliases
    .trim()
    .split('\n')
    .flatMap(line => {
      const names = splitWords(line)
      return names.map(name => [name, names[0]!] as const)
    }),
  ...splitWords(TYPE_SPECIFIC_SHAPES).map(name => [name, name] as const),
])

/**
 * Maps the flowchart parser's names for bracket shapes, such as "square" for `[…]`, to canonical names. Users can't
 * write all of these names themselves.
 */
const bracketShapeNames = new Map([
  ['square', 'rect'],
  ['round', 'rounded'],
  ['ellipse', 'ellipse'],
  ['hexagon', 'hex'],
  ['diamond', 'diam'],
])

/** Returns the canonical name for any name in a diagram, and "rect" for unknown names. */
export function canonicalShape(nameOrAlias: string | undefined): string {
  if (nameOrAlias === undefined) return 'rect'
  return bracketShapeNames.get(nameOrAlias) ?? canonicalNames.get(nameOrAlias) ?? 'rect'
}

/** Whether a diagram may choose a shape by this name. */
export function isShapeName(name: string): boolean {
  return canonicalNames.has(name)
}

/** Agentflow diagrams also accept "constructor" as the name of a shape, as they do in the desktop app. */
export function isAgentflowShapeName(name: string): boolean {
  return isShapeName(name) || name === 'constructor'
}
