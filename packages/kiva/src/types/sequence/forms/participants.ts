// Participants, their lifelines, and what ends and holds them.
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../../drawing/escape.ts'
import { linePath, outlinePath, path, rectAt } from '../../../shapes/outlines.ts'
import { strokeOn } from '../../../svg/style.ts'
import { writeLabelText } from '../../../text/writeLabel.ts'
import { FIGURE_HEIGHT, FIGURE_LABEL_GAP, STACK_OFFSET } from '../layout/columns.ts'
import { ACTIVATION_STEP, ACTIVATION_WIDTH } from '../layout/measures.ts'
import { type BoxSpan, type ParticipantColumn, spanExtent, widenBounds } from '../layout/scene.ts'
import { FIGURE_KINDS } from '../participantKinds.ts'
import { groundAttrs } from './blocks.ts'
import { inkAttr } from './labels.ts'
import { type ColouredGround, inkBehind, type Stage } from './stage.ts'

const BORDER = ' stroke="var(--_b)"'
/**
 * These strings begin with a space because they are appended directly to other attributes.
 */
const SOLID = ` fill="var(--_s)"${BORDER}`
const SHEET = withCornerRadius(SOLID)
/** Of a queue, which lies on its side. */
const CAP = 6
/**
 * The inner edge of the right cap curves into the queue, so the middle of the free face lies left
 * of x.
 */
const QUEUE_LABEL_SHIFT = 3
const CROSS_REACH = 6

const disc = (x: number, y: number, radius: number) =>
  `<circle ${path`cx="${x}" cy="${y}" r="${radius}"`}${SOLID}/>`

/** 34 high, centred on x. */
function drawFigure(kind: string, x: number, top: number, ink: string | undefined): string {
  // The ink is for the open lines alone. Discs and the closed body bring their own fill and keep
  // the normal border.
  const lines = ink ? ` stroke="${ink}"` : BORDER
  const at = (dy: number) => top + dy
  if (kind === 'actor') {
    // The head ends at 13, where the body begins, and the legs reach 34, the full height of a
    // figure.
    const body = path`M${x},${at(13)}V${at(24)}M${x - 10},${at(17)}H${x + 10}`
    const legs = path`M${x - 8},${at(34)}L${x},${at(24)}L${x + 8},${at(34)}`
    return disc(x, at(7), 6) + linePath(body + legs, lines)
  }
  if (kind === 'boundary')
    return (
      linePath(path`M${x - 19},${at(6)}V${at(28)}M${x - 19},${at(17)}H${x - 8}`, lines) +
      disc(x + 3, at(17), 11)
    )
  if (kind === 'control')
    return (
      disc(x, at(21), 11) + linePath(path`M${x + 5},${at(5)}L${x - 1},${at(10)}L${x + 5},${at(15)}`, lines)
    )
  if (kind === 'entity') return disc(x, at(15), 11) + linePath(path`M${x - 11},${at(30)}H${x + 11}`, lines)
  // What matched no kind above becomes a cylinder. Its ellipses are 5 high either way, so it
  // reaches from 2 to 32 within the 34.
  const [left, right, rim, foot] = [x - 14, x + 14, at(7), at(27)]
  const body = path`M${left},${rim}V${foot}A14,5 0 0 0 ${right},${foot}V${rim}A14,5 0 0 0 ${left},${rim}Z`
  // The body has the back of the rim as its upper outline, and this arc adds the front.
  return outlinePath(body, SOLID) + linePath(path`M${left},${rim}A14,5 0 0 0 ${right},${rim}`, lines)
}

function drawBox(kind: string, left: number, top: number, w: number, h: number): string {
  if (kind === 'collections') {
    // `w` and `h` include the offset, so both sheets stay inside them: 105 by 45 gives two of 100
    // by 40. The front sheet comes second to cover the other, and lies lower and to the left.
    const [width, height] = [w - STACK_OFFSET, h - STACK_OFFSET]
    return (
      rectAt(left + STACK_OFFSET, top, width, height, SHEET) +
      rectAt(left, top + STACK_OFFSET, width, height, SHEET)
    )
  }
  if (kind !== 'queue') return rectAt(left, top, w, h, SHEET)
  const [first, last, bottom] = [left + CAP, left + w - CAP, top + h]
  // Both ends are half ellipses that bulge outwards by CAP, so the shape spans exactly from `left`
  // to `left + w`.
  const body = path`M${first},${top}H${last}A${CAP},${h / 2} 0 0 1 ${last},${bottom}H${first}A${CAP},${h / 2} 0 0 1 ${first},${top}Z`
  const edge = path`M${last},${top}A${CAP},${h / 2} 0 0 0 ${last},${bottom}`
  return outlinePath(body, SOLID) + linePath(edge, BORDER)
}

/** Each participant is drawn at its top and, as a footer, once more below the last row. */
export function drawParticipant(
  { inkForFill, icons }: Stage,
  { id, actor, kind, label, x, w, h }: ParticipantColumn,
  top: number,
  isFooter: boolean,
): string {
  const userClass = actor.properties.get('class')
  const suffix = typeof userClass === 'string' ? classListSuffix(userClass) : ''
  const classes = `kiva-node kiva-actor kiva-actor-${kind}${isFooter ? ' kiva-actor-footer' : ''}${suffix}`
  const isFigure = FIGURE_KINDS.has(kind)
  // A figure and its label stand on the participants' box itself.
  const ink = isFigure && actor.box ? inkForFill(actor.box.fill) : undefined
  const shape = isFigure ? drawFigure(kind, x, top, ink) : drawBox(kind, x - w / 2, top, w, h)
  let [labelX, labelY] = [x, top + h / 2]
  // Adds up to the height from participantSize: a label 20 high is centred at top + 48 and ends at
  // top + 58, which is also 34 + 4 + 20.
  if (isFigure) labelY = top + FIGURE_HEIGHT + FIGURE_LABEL_GAP + label.height / 2
  else if (kind === 'queue') labelX -= QUEUE_LABEL_SHIFT
  else if (kind === 'collections') {
    // Moves the label from the middle of both sheets to that of the front one, 2.5 to the left and
    // 2.5 down.
    labelX -= STACK_OFFSET / 2
    labelY += STACK_OFFSET / 2
  }
  const text = writeLabelText(label, labelX, labelY, ` class="kiva-label"${inkAttr(ink)}`, icons)
  return `<g class="${classes}" data-id="${decodeAndEscape(id)}">${shape}${text}</g>`
}

export function drawLifeline(
  { inkForFill }: Stage,
  { id, actor, x, lifeStart, lifeEnd }: ParticipantColumn,
  footerTop: number,
): string {
  // A negative `lifeEnd` means that nothing ended the participant. drawDestroyCross sets it while
  // the rows are drawn, so a lifeline drawn before that would run on to the footer.
  const end = lifeEnd >= 0 ? lifeEnd : footerTop
  if (end <= lifeStart) return ''
  const stroke = strokeOn(actor.box && inkForFill(actor.box.fill))
  return `<path class="kiva-lifeline" data-id="${decodeAndEscape(id)}" d="${path`M${x},${lifeStart}V${end}`}"${stroke}/>`
}

/** Once more, in an ink that can be seen there. */
export function drawLifelinesOn(
  { x0, x1, top, bottom, ink }: ColouredGround,
  columns: readonly ParticipantColumn[],
): string {
  const lines = columns.map(({ x, lifeStart, lifeEnd }) => {
    // Cuts the lifeline to the block: with a block from 100 to 300 and a life from 50 to 250, it
    // is drawn from 100 to 250. A lifeline outside the block or exactly on its side adds nothing.
    const [from, to] = [Math.max(top, lifeStart), lifeEnd < 0 ? bottom : Math.min(bottom, lifeEnd)]
    return x > x0 && x < x1 && from < to ? path`M${x},${from}V${to}` : ''
  })
  return `<path d="${lines.join('')}"${strokeOn(ink)}/>`
}

/** From the top of the drawing down to `bottom`. */
export function drawParticipantBox(
  { scene, inkForFill, icons }: Stage,
  span: BoxSpan,
  bottom: number,
): string {
  const { box, title } = span
  const [left, right] = spanExtent(scene, span)
  const ground = groundAttrs(box.fill === 'transparent' ? '' : box.fill)
  const rect = rectAt(left, 0, right - left, bottom, ` fill="var(--_a)"${BORDER}${ground}`)
  // A box without a fill gives no ink, and its title keeps the default colour.
  const attrs = ` class="kiva-cluster-label" fill="${inkForFill(box.fill) ?? 'var(--_m)'}"`
  const top = scene.measures.boxMargin / 2 + 2
  // The text is placed by its middle, hence half the title's height below `top`.
  const text = writeLabelText(title, (left + right) / 2, top + title.height / 2, attrs, icons)
  const dataId = box.name ? ` data-id="${decodeAndEscape(box.name)}"` : ''
  return `<g class="kiva-cluster kiva-box"${dataId}>${rect}${text}</g>`
}

/** `depth` is the number of the participant's activations around this one. */
export function drawActivation(
  { scene, layers }: Stage,
  { id, x }: ParticipantColumn,
  depth: number,
  start: number,
  end: number,
): void {
  // The outermost activation is centred on the lifeline and deeper ones step to the right. barEdge
  // counts on the same steps to let messages end at the bar, so the two must change together.
  const left = x - ACTIVATION_WIDTH / 2 + ACTIVATION_STEP * depth
  // Deep nesting can reach beyond the participant's own box, and the drawing has to grow with it.
  widenBounds(scene.bounds, left, left + ACTIVATION_WIDTH)
  const attrs = ` class="kiva-activation" data-id="${decodeAndEscape(id)}" rx="2"`
  layers.activations.push(rectAt(left, start, ACTIVATION_WIDTH, end - start, attrs))
}

/** Ends the lifeline below the row at `y`, and gives the lower end of the cross. */
export function drawDestroyCross(stage: Stage, column: ParticipantColumn, y: number): number {
  const { id, x } = column
  const end = y + 16
  // Changes the column itself, which is how drawLifeline and drawLifelinesOn learn where to stop.
  column.lifeEnd = end
  // The cross is centred on the end of the lifeline: for y 200 the line ends at 216, the arms span
  // 210 to 222, and 222 is returned.
  const [left, right, top, bottom] = [x - CROSS_REACH, x + CROSS_REACH, end - CROSS_REACH, end + CROSS_REACH]
  const d = path`M${left},${top}L${right},${bottom}M${right},${top}L${left},${bottom}`
  const ink = inkBehind(stage, x, x)
  const stroke = ink ? ` stroke="${ink}"` : ''
  stage.layers.destroys += `<path class="kiva-destroy" data-id="${decodeAndEscape(id)}" d="${d}"${stroke}/>`
  return bottom
}
