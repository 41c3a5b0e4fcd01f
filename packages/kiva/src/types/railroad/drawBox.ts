// Draws the boxes of a rule and the track through them.
import { decodeAndEscape, escapeXml } from '../../drawing/escape.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { COUNT_SIZE, placeAlternatives, placeRows, type RailroadBox, rowSpace } from './layoutExpression.ts'
import type { RailroadMetrics } from './metrics.ts'

/** What is drawn of a rule so far: data of paths, and markup. */
export interface RuleDrawing {
  /**
   * All boxes append to this one string. Each begins its part with an absolute M, so it doesn't
   * matter where the box before it left the pen.
   */
  track: string
  arrowheads: string
  nodes: string
}

/**
 * `x` is the left edge of the box. `y` is the height of the line that enters and leaves it, not
 * its top: a leaf reaches from y - height / 2 to y + height / 2.
 */
interface Placed {
  box: RailroadBox
  x: number
  y: number
}

const ARROW = 7
const COUNT_BELOW_LINE = 15

/**
 * Adds nothing for a line without length, as when a kid fills its box and `from` equals `to`.
 */
export function addTrackLine(drawing: RuleDrawing, from: number, y: number, to: number): void {
  if (to > from) drawing.track += path`M${from},${y}H${to}`
}

/** `lineAttrs` are those of every outline. What waits to be drawn lies on a stack. */
export function drawRailroadBox(
  drawing: RuleDrawing,
  root: Placed,
  metrics: RailroadMetrics,
  lineAttrs: string,
): void {
  const turns = turnsOf(metrics.arc)
  const waiting = [root]
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const kids = drawOne(drawing, next, metrics, turns, lineAttrs)
    // Pushed from last to first, so that the first kid is popped first and all that is in it gets
    // drawn before the second. The markup in `nodes` thus keeps the order of the kids.
    for (let at = kids.length - 1; at >= 0; at--) waiting.push(kids[at]!)
  }
}

/** Quarter circles, named by where they come from and where they lead. */
function turnsOf(arc: number) {
  // The arcs are relative and begin wherever the pen is, so the path before them has to end at the
  // right point. With an arc of 10, `rightDown` moves the pen 10 to the right and 10 down.
  const turn = (sweep: number, x: number, y: number) => path`a${arc},${arc} 0 0 ${sweep} ${x},${y}`
  return {
    rightDown: turn(1, arc, arc),
    downRight: turn(0, arc, arc),
    rightUp: turn(0, arc, -arc),
    upRight: turn(1, arc, -arc),
    leftDown: turn(0, -arc, arc),
    upLeft: turn(0, -arc, -arc),
  }
}

type Turns = ReturnType<typeof turnsOf>

/** Draws what belongs to the box itself, and returns the boxes in it with their places. */
function drawOne(
  drawing: RuleDrawing,
  place: Placed,
  metrics: RailroadMetrics,
  turns: Turns,
  lineAttrs: string,
): Placed[] {
  switch (place.box.kind) {
    case 'row':
      return drawRow(drawing, place, metrics.gap)
    case 'stack':
      return drawStack(drawing, place, metrics)
    case 'choice':
      return drawChoice(drawing, place, metrics, turns)
    case 'optional':
      return drawOptional(drawing, place, metrics.arc, turns)
    case 'loop':
      return drawLoop(drawing, place, metrics.arc, turns)
    default:
      drawing.nodes += leafMarkup(place, metrics, lineAttrs)
      return []
  }
}

/**
 * The kids share the line at `y`, and `left` moves on from one to the next. From x = 0 with a gap
 * of 10, widths of 30 and 50 put them at 0 and 40, joined by a line from 30 to 40.
 */
function drawRow(drawing: RuleDrawing, { box, x, y }: Placed, gap: number): Placed[] {
  let left = x
  return box.kids.map((kid, index) => {
    if (index > 0) {
      addTrackLine(drawing, left, y, left + gap)
      left += gap
    }
    const place = { box: kid, x: left, y }
    left += kid.width
    return place
  })
}

/**
 * Rows lie below each other and are passed one after another. With x = 0, an arc of 10 and a width
 * of 200, rows begin at 20, the line goes down at 180 and back to 10, and after the last row it
 * climbs to `y` at 190. The climb has a column of its own, so it doesn't run over the lines that
 * go down.
 */
function drawStack(drawing: RuleDrawing, { box, x, y }: Placed, metrics: RailroadMetrics): Placed[] {
  const { arc } = metrics
  const right = x + box.width
  const left = x + 2 * arc
  const { offsets } = placeRows(box.kids, metrics)
  addTrackLine(drawing, x, y, left)
  return box.kids.map((row, index) => {
    const rowY = y + offsets[index]!
    const next = offsets[index + 1]
    drawing.track += path`M${left + row.width},${rowY}`
    if (next === undefined) drawing.track += path`H${right - arc}V${y}H${right}`
    else {
      // The way back runs in the middle of the space below the row: with a row at 0 that reaches
      // 20 down and a space of 16, it lies at 28.
      const back = rowY + row.down + rowSpace(metrics) / 2
      drawing.track += path`H${right - 2 * arc}V${back}H${x + arc}V${y + next}H${left}`
      drawing.arrowheads += path`M${left - ARROW},${y + next - ARROW / 2}l${ARROW},${ARROW / 2}l${-ARROW},${ARROW / 2}z`
    }
    return { box: row, x: left, y: rowY }
  })
}

/**
 * The first alternative stays on the line at `y`, the others branch off below it. Each side needs
 * two arcs of width, one to turn off the line and one to turn into the alternative.
 */
function drawChoice(
  drawing: RuleDrawing,
  { box, x, y }: Placed,
  metrics: RailroadMetrics,
  turns: Turns,
): Placed[] {
  const { arc } = metrics
  const right = x + box.width
  const [inLeft, inRight] = [x + 2 * arc, right - 2 * arc]
  const { offsets } = placeAlternatives(box.kids, metrics)
  return box.kids.map((kid, index) => {
    const kidX = inLeft + (inRight - inLeft - kid.width) / 2
    const kidY = y + offsets[index]!
    const kidEnd = kidX + kid.width
    if (index === 0) {
      addTrackLine(drawing, x, y, kidX)
      addTrackLine(drawing, kidEnd, y, right)
      return { box: kid, x: kidX, y }
    }
    // The last one brings the line down and up again on which the others begin and end.
    const isLast = index === box.kids.length - 1
    // A kid as wide as the room between the turns touches them already. Narrower ones are centred
    // and need a line on both sides.
    const isNarrow = kidX > inLeft
    drawing.track += isLast
      ? path`M${x},${y}` + turns.rightDown + path`V${kidY - arc}`
      : path`M${x + arc},${kidY - arc}`
    drawing.track += turns.downRight + (isNarrow ? path`H${kidX}` : '')
    drawing.track += path`M${kidEnd},${kidY}` + (isNarrow ? path`H${inRight}` : '') + turns.rightUp
    if (isLast) drawing.track += path`V${y + arc}` + turns.upRight
    return { box: kid, x: kidX, y: kidY }
  })
}

/**
 * The way around the kid runs above it, `reach` higher than `y`. The kid begins at `left` and
 * isn't centred, so the box has to be exactly four arcs wider than it, or the track would have a
 * hole.
 */
function drawOptional(drawing: RuleDrawing, { box, x, y }: Placed, arc: number, turns: Turns): Placed[] {
  const right = x + box.width
  const [left, end] = [x + 2 * arc, right - 2 * arc]
  addTrackLine(drawing, x, y, left)
  addTrackLine(drawing, end, y, right)
  drawing.track +=
    path`M${x},${y}` +
    turns.rightUp +
    path`V${y - box.reach + arc}` +
    turns.upRight +
    path`H${end}` +
    turns.rightDown +
    path`V${y - arc}` +
    turns.downRight
  return [{ box: box.kids[0]!, x: left, y }]
}

/**
 * The way back runs below the kid, `reach` lower than `y`. The box may be wider than the kid,
 * which is centred then, with lines filling both sides.
 */
function drawLoop(drawing: RuleDrawing, { box, x, y }: Placed, arc: number, turns: Turns): Placed[] {
  const kid = box.kids[0]!
  const right = x + box.width
  const middle = x + box.width / 2
  const kidX = middle - kid.width / 2
  const lineY = y + box.reach
  addTrackLine(drawing, x, y, kidX)
  addTrackLine(drawing, kidX + kid.width, y, right)
  drawing.track +=
    path`M${x + arc},${y}` +
    turns.leftDown +
    path`V${lineY - arc}` +
    turns.downRight +
    path`H${right - arc}` +
    turns.rightUp +
    path`V${y + arc}` +
    turns.upLeft
  drawing.arrowheads += path`M${middle - ARROW / 2},${lineY}l${ARROW},${-ARROW / 2}v${ARROW}z`
  if (box.text) {
    const attrs = path`x="${middle}" y="${lineY + COUNT_BELOW_LINE}" font-size="${COUNT_SIZE}"`
    drawing.nodes += `<text class="kiva-edge-label kiva-count" ${attrs} fill="var(--_m)">${box.text}</text>`
  }
  return [{ box: kid, x: kidX, y }]
}

function leafMarkup({ box, x, y }: Placed, { size, height }: RailroadMetrics, lineAttrs: string): string {
  const { kind, width, text } = box
  // SVG merges spaces and drops those at the ends, which would change a terminal such as "a  b".
  const spacing = /^ | {2}| $/.test(text) ? ' xml:space="preserve"' : ''
  const textAttrs = path` x="${x + width / 2}" y="${y + 0.35 * size}"` + spacing
  const rect = (attrs: string) =>
    rectAt(x, y - height / 2, width, height, `${attrs} stroke="var(--_b)"${lineAttrs}`)
  if (kind === 'terminal') {
    const pill = rect(path` rx="${height / 2}" fill="var(--_s)"`)
    return `<g class="kiva-node kiva-terminal">${pill}<text${textAttrs} font-family="var(--_fm)">${escapeXml(text)}</text></g>`
  }
  const square = ' fill="var(--_bg)" style="rx:var(--_r)"'
  if (kind === 'nonterminal')
    return `<g class="kiva-node kiva-nonterminal" data-id="${decodeAndEscape(box.id)}">${rect(square)}<text${textAttrs}>${escapeXml(text)}</text></g>`
  const muted = (sign: string) => `<tspan fill="var(--_m)">${sign}</tspan>`
  // The text comes with its question marks, as in "? digit ?". Two signs are cut from each end,
  // and the marks are written again in a paler colour.
  const inner = muted('? ') + escapeXml(text.slice(2, -2)) + muted(' ?')
  return `<g class="kiva-node kiva-special">${rect(`${square} stroke-dasharray="4 3"`)}<text${textAttrs} font-style="italic">${inner}</text></g>`
}
