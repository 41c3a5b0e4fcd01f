// Draws the boxes of a grammar rule and the track that connects them.
import { decodeAndEscape, escapeXml } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import {
  gapBetweenStackedRows,
  placeAlternatives,
  placeRows,
  type RailroadBox,
  REPEAT_LABEL_FONT_SIZE,
} from './layoutRailroadExpression.ts'
import type { RailroadMetrics } from './railroadSizes.ts'

/** The parts of a rule that have been drawn so far. `track` and `arrowheads` are path data, `nodes` is SVG markup. */
export interface RailroadRuleSvg {
  /**
   * One string for the whole rule. Every box starts its path data with an absolute M, so boxes can
   * be appended in any order without affecting each other's lines.
   */
  track: string
  arrowheads: string
  nodes: string
}

/**
 * `y` is the height of the track through the box. Children of rows, choices, optionals and loops
 * are placed by it, so the track continues straight into the box on the main line.
 */
interface PlacedBox {
  box: RailroadBox
  x: number
  y: number
}

const ARROW_SIZE = 7
const COUNT_BASELINE_OFFSET = 15

export function addTrackLine(drawing: RailroadRuleSvg, fromX: number, y: number, toX: number): void {
  // Skips lines of zero or negative length. Callers can therefore pass both ends without checking
  // whether a child already touches the edge.
  if (toX > fromX) drawing.track += formatSvgNumbers`M${fromX},${y}H${toX}`
}

/**
 * Draws a box with everything inside it. Uses a stack instead of recursion, because expressions can be nested thousands
 * of levels deep.
 */
export function drawRailroadBox(
  drawing: RailroadRuleSvg,
  root: PlacedBox,
  metrics: RailroadMetrics,
  lineAttrs: string,
): void {
  const turns = turnPaths(metrics.arc)
  const stack = [root]
  for (let next = stack.pop(); next; next = stack.pop()) {
    const children = drawSingleBox(drawing, next, metrics, turns, lineAttrs)
    // The stack returns the last pushed box first, so children are pushed in reverse. For children
    // A and B, everything inside A is drawn before B, which keeps the SVG elements in reading
    // order.
    for (let at = children.length - 1; at >= 0; at--) stack.push(children[at]!)
  }
}

/** Returns path data for turns, which are quarter circles. `rightDown` comes from the left and continues downwards. */
function turnPaths(arc: number) {
  // Uses the relative command `a`, so a turn continues from the current end of the path. With an
  // arc of 10, `upRight` ends 10 to the right of its start and 10 higher, because y grows
  // downwards.
  const turn = (sweep: number, x: number, y: number) =>
    formatSvgNumbers`a${arc},${arc} 0 0 ${sweep} ${x},${y}`
  return {
    rightDown: turn(1, arc, arc),
    downRight: turn(0, arc, arc),
    rightUp: turn(0, arc, -arc),
    upRight: turn(1, arc, -arc),
    leftDown: turn(0, -arc, arc),
    upLeft: turn(0, -arc, -arc),
  }
}

type TurnPaths = ReturnType<typeof turnPaths>

/** Draws a box without its children. Returns the children with their positions. */
function drawSingleBox(
  drawing: RailroadRuleSvg,
  placedBox: PlacedBox,
  metrics: RailroadMetrics,
  turns: TurnPaths,
  lineAttrs: string,
): PlacedBox[] {
  switch (placedBox.box.kind) {
    case 'row':
      return drawRow(drawing, placedBox, metrics.gap)
    case 'stack':
      return drawStack(drawing, placedBox, metrics)
    case 'choice':
      return drawChoice(drawing, placedBox, metrics, turns)
    case 'optional':
      return drawOptional(drawing, placedBox, metrics.arc, turns)
    case 'loop':
      return drawLoop(drawing, placedBox, metrics.arc, turns)
    default:
      // Leaves are the only boxes without children. They add markup but no track: the lines of the
      // surrounding boxes end at their edges.
      drawing.nodes += writeLeaf(placedBox, metrics, lineAttrs)
      return []
  }
}

function drawRow(drawing: RailroadRuleSvg, { box, x, y }: PlacedBox, gap: number): PlacedBox[] {
  // Shared by all calls of the callback below, so the children have to be visited from left to
  // right.
  let left = x
  return box.kids.map((kid, index) => {
    if (index > 0) {
      addTrackLine(drawing, left, y, left + gap)
      left += gap
    }
    const placedKid = { box: kid, x: left, y }
    left += kid.width
    return placedKid
  })
}

function drawStack(
  drawing: RailroadRuleSvg,
  { box, x, y }: PlacedBox,
  metrics: RailroadMetrics,
): PlacedBox[] {
  const { arc } = metrics
  const right = x + box.width
  const left = x + 2 * arc
  // The offsets are relative to `y`. They have to come from the same function and metrics as the
  // box's size, or rows and lines would drift apart.
  const { offsets } = placeRows(box.kids, metrics)
  addTrackLine(drawing, x, y, left)
  return box.kids.map((row, index) => {
    const rowY = y + offsets[index]!
    const next = offsets[index + 1]
    drawing.track += formatSvgNumbers`M${left + row.width},${rowY}`
    // After the last row, the track returns to the height at which it entered, so that the next
    // box can continue there. It rises one arc from the right edge, while the lines between rows
    // descend two arcs from it, which keeps the two apart.
    if (next === undefined) drawing.track += formatSvgNumbers`H${right - arc}V${y}H${right}`
    else {
      const returnY = rowY + row.down + gapBetweenStackedRows(metrics) / 2
      drawing.track += formatSvgNumbers`H${right - 2 * arc}V${returnY}H${x + arc}V${y + next}H${left}`
      // The tip is exactly where the next row begins. For a row that starts at x = 20, the
      // arrowhead covers 13 to 20.
      drawing.arrowheads += formatSvgNumbers`M${left - ARROW_SIZE},${y + next - ARROW_SIZE / 2}l${ARROW_SIZE},${ARROW_SIZE / 2}l${-ARROW_SIZE},${ARROW_SIZE / 2}z`
    }
    return { box: row, x: left, y: rowY }
  })
}

function drawChoice(
  drawing: RailroadRuleSvg,
  { box, x, y }: PlacedBox,
  metrics: RailroadMetrics,
  turns: TurnPaths,
): PlacedBox[] {
  const { arc } = metrics
  const right = x + box.width
  // Leaves two arcs free on each side for the turns. For x = 0, a width of 100 and an arc of 10,
  // alternatives lie between 20 and 80, and one that is 40 wide is centred at 30 to 70.
  const [innerLeft, innerRight] = [x + 2 * arc, right - 2 * arc]
  const { offsets } = placeAlternatives(box.kids, metrics)
  return box.kids.map((kid, index) => {
    const kidX = innerLeft + (innerRight - innerLeft - kid.width) / 2
    const kidY = y + offsets[index]!
    const kidEnd = kidX + kid.width
    if (index === 0) {
      addTrackLine(drawing, x, y, kidX)
      addTrackLine(drawing, kidEnd, y, right)
      return { box: kid, x: kidX, y }
    }
    // The last alternative also draws the vertical lines that all other alternatives share.
    const isLast = index === box.kids.length - 1
    const isNarrow = kidX > innerLeft
    // Only the last alternative starts on the main line, because its vertical line passes all
    // others. Those start on that line, one arc above their own height. With an arc of 10 and a
    // height of 60, that is at 50.
    drawing.track += isLast
      ? formatSvgNumbers`M${x},${y}` + turns.rightDown + formatSvgNumbers`V${kidY - arc}`
      : formatSvgNumbers`M${x + arc},${kidY - arc}`
    drawing.track += turns.downRight + (isNarrow ? formatSvgNumbers`H${kidX}` : '')
    drawing.track +=
      formatSvgNumbers`M${kidEnd},${kidY}` +
      (isNarrow ? formatSvgNumbers`H${innerRight}` : '') +
      turns.rightUp
    // Continues from the end of the `rightUp` turn, so it has to come directly after it. It climbs
    // to one arc below the main line and joins it at the right edge.
    if (isLast) drawing.track += formatSvgNumbers`V${y + arc}` + turns.upRight
    return { box: kid, x: kidX, y: kidY }
  })
}

function drawOptional(
  drawing: RailroadRuleSvg,
  { box, x, y }: PlacedBox,
  arc: number,
  turns: TurnPaths,
): PlacedBox[] {
  const right = x + box.width
  const [innerLeft, innerRight] = [x + 2 * arc, right - 2 * arc]
  addTrackLine(drawing, x, y, innerLeft)
  addTrackLine(drawing, innerRight, y, right)
  // The bypass leaves the main line at the left edge, runs `reach` above it and comes back at the
  // right edge. `reach` has to be at least two arcs, or the vertical lines would run backwards.
  drawing.track +=
    formatSvgNumbers`M${x},${y}` +
    turns.rightUp +
    formatSvgNumbers`V${y - box.reach + arc}` +
    turns.upRight +
    formatSvgNumbers`H${innerRight}` +
    turns.rightDown +
    formatSvgNumbers`V${y - arc}` +
    turns.downRight
  // The child isn't centred. It only meets the line on its right if the box is exactly four arcs
  // wider than the child.
  return [{ box: box.kids[0]!, x: innerLeft, y }]
}

function drawLoop(
  drawing: RailroadRuleSvg,
  { box, x, y }: PlacedBox,
  arc: number,
  turns: TurnPaths,
): PlacedBox[] {
  const kid = box.kids[0]!
  const right = x + box.width
  const middle = x + box.width / 2
  // Centres the child, since the box can be wider than it. A child of 40 in a box of 100 gets 30
  // on either side.
  const kidX = middle - kid.width / 2
  const lineY = y + box.reach
  addTrackLine(drawing, x, y, kidX)
  addTrackLine(drawing, kidX + kid.width, y, right)
  // Drawn from the left end to the right end, against the direction in which the loop is read.
  // That direction is only shown by the arrowhead, which points to the left.
  drawing.track +=
    formatSvgNumbers`M${x + arc},${y}` +
    turns.leftDown +
    formatSvgNumbers`V${lineY - arc}` +
    turns.downRight +
    formatSvgNumbers`H${right - arc}` +
    turns.rightUp +
    formatSvgNumbers`V${y + arc}` +
    turns.upLeft
  drawing.arrowheads += formatSvgNumbers`M${middle - ARROW_SIZE / 2},${lineY}l${ARROW_SIZE},${-ARROW_SIZE / 2}v${ARROW_SIZE}z`
  if (box.text) {
    const attrs = formatSvgNumbers`x="${middle}" y="${lineY + COUNT_BASELINE_OFFSET}" font-size="${REPEAT_LABEL_FONT_SIZE}"`
    drawing.nodes += `<text class="kiva-edge-label kiva-count" ${attrs} fill="var(--_m)">${box.text}</text>`
  }
  return [{ box: kid, x: kidX, y }]
}

function writeLeaf({ box, x, y }: PlacedBox, { size, height }: RailroadMetrics, lineAttrs: string): string {
  const { kind, width, text } = box
  const spaceAttr = /^ | {2}| $/.test(text) ? ' xml:space="preserve"' : ''
  // Text is placed by its baseline, which has to lie below the middle to make letters look
  // centred. For a size of 20, it is 7 below `y`.
  const textAttrs = formatSvgNumbers` x="${x + width / 2}" y="${y + 0.35 * size}"` + spaceAttr
  const writeRect = (attrs: string) =>
    rectElement(x, y - height / 2, width, height, `${attrs} stroke="var(--_b)"${lineAttrs}`)
  if (kind === 'terminal') {
    const pill = writeRect(formatSvgNumbers` rx="${height / 2}" fill="var(--_s)"`)
    return `<g class="kiva-node kiva-terminal">${pill}<text${textAttrs} font-family="var(--_fm)">${escapeXml(text)}</text></g>`
  }
  const squareAttrs = ' fill="var(--_bg)" style="rx:var(--_r)"'
  if (kind === 'nonterminal')
    return `<g class="kiva-node kiva-nonterminal" data-id="${decodeAndEscape(box.id)}">${writeRect(squareAttrs)}<text${textAttrs}>${escapeXml(text)}</text></g>`
  const writeMuted = (sign: string) => `<tspan fill="var(--_m)">${sign}</tspan>`
  // Expects a text of the form "? digit ?". The outer two characters on both sides are removed,
  // because the question marks are drawn separately in a muted colour.
  const content = writeMuted('? ') + escapeXml(text.slice(2, -2)) + writeMuted(' ?')
  return `<g class="kiva-node kiva-special">${writeRect(`${squareAttrs} stroke-dasharray="4 3"`)}<text${textAttrs} font-style="italic">${content}</text></g>`
}
