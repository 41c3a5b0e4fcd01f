// The names by which diagrams ask for shapes. The first of each line is the table's own.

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

/** Known by name, and drawn by the diagram types that they belong to. */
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

/** Older names, which count in a diagram's own syntax only. */
const classicNames = new Map([
  ['square', 'rect'],
  ['round', 'rounded'],
  ['ellipse', 'ellipse'],
  ['hexagon', 'hex'],
  ['diamond', 'diam'],
])

/** The table's name for any name that a diagram may use. */
export function canonicalShape(nameOrAlias: string | undefined): string {
  if (nameOrAlias === undefined) return 'rect'
  return classicNames.get(nameOrAlias) ?? canonicalNames.get(nameOrAlias) ?? 'rect'
}

/** Whether a diagram may ask for this shape by name. */
export function isShapeName(name: string): boolean {
  return canonicalNames.has(name)
}

/** The desktop takes this one word for a shape as well. */
export function isAgentflowShapeName(name: string): boolean {
  return isShapeName(name) || name === 'constructor'
}
