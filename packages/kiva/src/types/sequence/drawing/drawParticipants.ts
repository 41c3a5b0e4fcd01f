// Draws participants with their lifelines and activations, and the boxes around participants.
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../../drawing/escapeXml.ts'
import {
  formatSvgNumbers,
  pathElement,
  rectElement,
  unfilledPathElement,
} from '../../../shapes/shapeSvgElements.ts'
import { faintStrokeAttrs } from '../../../svg/shapeAndTextStyles.ts'
import { writeLabelText } from '../../../text/writeLabel.ts'
import {
  FIGURE_TO_LABEL_GAP,
  PARTICIPANT_FIGURE_HEIGHT,
  STACKED_RECT_OFFSET,
} from '../layout/measureParticipantColumns.ts'
import {
  type BoxSpan,
  expandBoundsToInclude,
  type ParticipantColumn,
  spanExtent,
} from '../layout/sequenceDiagramLayout.ts'
import { ACTIVATION_WIDTH, NESTED_ACTIVATION_OFFSET } from '../layout/sequenceDiagramSettings.ts'
import { FIGURE_KINDS } from '../participantKinds.ts'
import { blockFillAttrs } from './drawBlocks.ts'
import {
  type ColoredBackgroundBlock,
  readableInkBetween,
  type SequenceDrawingContext,
} from './drawingContext.ts'
import { textFillAttr } from './writeMaskedLabel.ts'

/**
 * Turns measured participant columns into SVG: the participant as a box or a figure with its
 * label, the lifeline below it, the box around a group, activations and destroy crosses. Most
 * functions return their markup, while drawActivation and drawDestroyCross add theirs to the
 * layers of the drawing context. The column's `lifeEnd` is the shared state: drawDestroyCross sets
 * it, and the two lifeline functions read it, so they give the right length only after the rows
 * have been drawn.
 */
const BORDER_ATTR = ' stroke="var(--_b)"'
const BOX_ATTRS = ` fill="var(--_s)"${BORDER_ATTR}`
const ROUNDED_BOX_ATTRS = withCornerRadius(BOX_ATTRS)
/** Width of the rounded ends of a queue, which looks like a horizontal cylinder. */
const QUEUE_CAP_WIDTH = 6
/**
 * Half of QUEUE_CAP_WIDTH. It centers the label between the left end of the queue and the place
 * where its right cap begins, a stretch that is 6 narrower than `w`.
 */
const QUEUE_LABEL_SHIFT = 3
const CROSS_HALF_SIZE = 6

const writeDisc = (x: number, y: number, radius: number) =>
  `<circle ${formatSvgNumbers`cx="${x}" cy="${y}" r="${radius}"`}${BOX_ATTRS}/>`

/** Draws a figure that is 34 high and horizontally centered at `x`. */
function drawFigure(kind: string, x: number, top: number, ink: string | undefined): string {
  // The ink replaces the color of the open strokes only. Discs and the body of the cylinder bring
  // their own fill, so they keep BOX_ATTRS.
  const lineAttrs = ink ? ` stroke="${ink}"` : BORDER_ATTR
  const yAt = (dy: number) => top + dy
  if (kind === 'actor') {
    // The spine starts at 13, where the head ends (center 7 plus radius 6), and the arms cross it
    // at 17. The legs start at 24, where the spine stops, and reach the full height of 34.
    const body = formatSvgNumbers`M${x},${yAt(13)}V${yAt(24)}M${x - 10},${yAt(17)}H${x + 10}`
    const legs = formatSvgNumbers`M${x - 8},${yAt(34)}L${x},${yAt(24)}L${x + 8},${yAt(34)}`
    return writeDisc(x, yAt(7), 6) + unfilledPathElement(body + legs, lineAttrs)
  }
  if (kind === 'boundary')
    return (
      unfilledPathElement(
        formatSvgNumbers`M${x - 19},${yAt(6)}V${yAt(28)}M${x - 19},${yAt(17)}H${x - 8}`,
        lineAttrs,
      ) + writeDisc(x + 3, yAt(17), 11)
    )
  if (kind === 'control')
    return (
      writeDisc(x, yAt(21), 11) +
      unfilledPathElement(
        formatSvgNumbers`M${x + 5},${yAt(5)}L${x - 1},${yAt(10)}L${x + 5},${yAt(15)}`,
        lineAttrs,
      )
    )
  if (kind === 'entity')
    return (
      writeDisc(x, yAt(15), 11) +
      unfilledPathElement(formatSvgNumbers`M${x - 11},${yAt(30)}H${x + 11}`, lineAttrs)
    )
  // The only other figure is that of a database: a cylinder.
  const [left, right, rim, foot] = [x - 14, x + 14, yAt(7), yAt(27)]
  // The arcs are 5 high, so the cylinder extends from 2 to 32 although `rim` and `foot` are at 7
  // and 27. This outline has only the back half of the rim; the separate arc below adds the front
  // half.
  const body = formatSvgNumbers`M${left},${rim}V${foot}A14,5 0 0 0 ${right},${foot}V${rim}A14,5 0 0 0 ${left},${rim}Z`
  return (
    pathElement(body, BOX_ATTRS) +
    unfilledPathElement(formatSvgNumbers`M${left},${rim}A14,5 0 0 0 ${right},${rim}`, lineAttrs)
  )
}

function drawBox(kind: string, left: number, top: number, w: number, h: number): string {
  if (kind === 'collections') {
    // Both rectangles are smaller than the measured size by the offset, so that the shifted pair
    // together fills exactly `w` by `h`. The rear one, at the upper right, has to be written first
    // to be covered by the front one.
    const [width, height] = [w - STACKED_RECT_OFFSET, h - STACKED_RECT_OFFSET]
    return (
      rectElement(left + STACKED_RECT_OFFSET, top, width, height, ROUNDED_BOX_ATTRS) +
      rectElement(left, top + STACKED_RECT_OFFSET, width, height, ROUNDED_BOX_ATTRS)
    )
  }
  if (kind !== 'queue') return rectElement(left, top, w, h, ROUNDED_BOX_ATTRS)
  // The caps lie within the measured width: with `left` 0 and `w` 100, the straight edges run from
  // 6 to 94 and the caps reach 0 and 100.
  const [bodyLeft, bodyRight, bottom] = [left + QUEUE_CAP_WIDTH, left + w - QUEUE_CAP_WIDTH, top + h]
  const body = formatSvgNumbers`M${bodyLeft},${top}H${bodyRight}A${QUEUE_CAP_WIDTH},${h / 2} 0 0 1 ${bodyRight},${bottom}H${bodyLeft}A${QUEUE_CAP_WIDTH},${h / 2} 0 0 1 ${bodyLeft},${top}Z`
  // Same end points as the right cap but the opposite sweep, so this arc bulges to the left and
  // completes the visible end face of the cylinder.
  const edge = formatSvgNumbers`M${bodyRight},${top}A${QUEUE_CAP_WIDTH},${h / 2} 0 0 0 ${bodyRight},${bottom}`
  return pathElement(body, BOX_ATTRS) + unfilledPathElement(edge, BORDER_ATTR)
}

/** Draws a participant at the start of its lifeline or, with `isFooter`, at its end. */
export function drawParticipant(
  { inkForFill, icons }: SequenceDrawingContext,
  { id, actor, kind, label, x, w, h }: ParticipantColumn,
  top: number,
  isFooter: boolean,
): string {
  const userClass = actor.properties.get('class')
  // The property can hold something other than a string, and then it adds no class.
  const suffix = typeof userClass === 'string' ? classListSuffix(userClass) : ''
  const classes = `kiva-node kiva-actor kiva-actor-${kind}${isFooter ? ' kiva-actor-footer' : ''}${suffix}`
  const isFigure = FIGURE_KINDS.has(kind)
  // A figure has no rectangle of its own, so its color has to be readable on the box around the participants.
  const ink = isFigure && actor.box ? inkForFill(actor.box.fill) : undefined
  // `x` is the center of the column. Figures are drawn around it, but drawBox needs the left edge.
  const shape = isFigure ? drawFigure(kind, x, top, ink) : drawBox(kind, x - w / 2, top, w, h)
  let [labelX, labelY] = [x, top + h / 2]
  // A figure has a fixed height, so its label goes below it and `h` plays no part.
  if (isFigure) labelY = top + PARTICIPANT_FIGURE_HEIGHT + FIGURE_TO_LABEL_GAP + label.height / 2
  else if (kind === 'queue') labelX -= QUEUE_LABEL_SHIFT
  else if (kind === 'collections') {
    // Moves the label to the center of the front rectangle, which is half the offset to the left
    // of and below the center of the whole stack.
    labelX -= STACKED_RECT_OFFSET / 2
    labelY += STACKED_RECT_OFFSET / 2
  }
  const text = writeLabelText(label, labelX, labelY, ` class="kiva-label"${textFillAttr(ink)}`, icons)
  return `<g class="${classes}" data-id="${decodeAndEscape(id)}">${shape}${text}</g>`
}

export function drawLifeline(
  { inkForFill }: SequenceDrawingContext,
  { id, actor, x, lifeStart, lifeEnd }: ParticipantColumn,
  footerTop: number,
): string {
  // A negative `lifeEnd` means that the participant was not destroyed, so its line continues to
  // the footer.
  const end = lifeEnd >= 0 ? lifeEnd : footerTop
  if (end <= lifeStart) return ''
  const stroke = faintStrokeAttrs(actor.box && inkForFill(actor.box.fill))
  return `<path class="kiva-lifeline" data-id="${decodeAndEscape(id)}" d="${formatSvgNumbers`M${x},${lifeStart}V${end}`}"${stroke}/>`
}

/** Draws the lifelines that cross a colored rect block again, in a color that is visible there. */
export function redrawLifelinesOn(
  { x0, x1, top, bottom, ink }: ColoredBackgroundBlock,
  columns: readonly ParticipantColumn[],
): string {
  const lines = columns.map(({ x, lifeStart, lifeEnd }) => {
    // Clips the lifeline to the block. In a block from 100 to 200, a line that starts at 150 and
    // has no end of its own is drawn from 150 to 200.
    const [from, to] = [Math.max(top, lifeStart), lifeEnd < 0 ? bottom : Math.min(bottom, lifeEnd)]
    // Lifelines on or outside the side edges, or without any length inside the block, add nothing
    // to the path.
    return x > x0 && x < x1 && from < to ? formatSvgNumbers`M${x},${from}V${to}` : ''
  })
  return `<path d="${lines.join('')}"${faintStrokeAttrs(ink)}/>`
}

/** The box extends from the top of the drawing to `bottom`. */
export function drawParticipantBox(
  { layout, inkForFill, icons }: SequenceDrawingContext,
  span: BoxSpan,
  bottom: number,
): string {
  const { box, title } = span
  const [left, right] = spanExtent(layout, span)
  const fill = blockFillAttrs(box.fill === 'transparent' ? '' : box.fill)
  const rect = rectElement(left, 0, right - left, bottom, ` fill="var(--_a)"${BORDER_ATTR}${fill}`)
  const attrs = ` class="kiva-cluster-label" fill="${inkForFill(box.fill) ?? 'var(--_m)'}"`
  // The title starts slightly below the upper edge of the box, which is at 0. Adding half its
  // height below gives the center that writeLabelText is passed.
  const top = layout.settings.boxMargin / 2 + 2
  const text = writeLabelText(title, (left + right) / 2, top + title.height / 2, attrs, icons)
  const dataId = box.name ? ` data-id="${decodeAndEscape(box.name)}"` : ''
  return `<g class="kiva-cluster kiva-box"${dataId}>${rect}${text}</g>`
}

/** `depth` is the number of the participant's activations that contain this one. */
export function drawActivation(
  { layout, layers }: SequenceDrawingContext,
  { id, x }: ParticipantColumn,
  depth: number,
  start: number,
  end: number,
): void {
  // The outermost bar is centered on the lifeline, and each level of nesting moves the bar further
  // by the same offset.
  const left = x - ACTIVATION_WIDTH / 2 + NESTED_ACTIVATION_OFFSET * depth
  // Nested bars can reach beyond the participant itself, so the bounds must grow with them.
  expandBoundsToInclude(layout.bounds, left, left + ACTIVATION_WIDTH)
  const attrs = ` class="kiva-activation" data-id="${decodeAndEscape(id)}" rx="2"`
  layers.activations.push(rectElement(left, start, ACTIVATION_WIDTH, end - start, attrs))
}

/** Ends the lifeline below the row at `y`, and returns the bottom of the cross. */
export function drawDestroyCross(
  context: SequenceDrawingContext,
  column: ParticipantColumn,
  y: number,
): number {
  const { id, x } = column
  const end = y + 16
  // Changes the column itself, because drawLifeline and redrawLifelinesOn take the end from there.
  // With `y` 100 the line ends at 116, the cross covers 110 to 122, and 122 is returned.
  column.lifeEnd = end
  const [left, right, top, bottom] = [
    x - CROSS_HALF_SIZE,
    x + CROSS_HALF_SIZE,
    end - CROSS_HALF_SIZE,
    end + CROSS_HALF_SIZE,
  ]
  const d = formatSvgNumbers`M${left},${top}L${right},${bottom}M${right},${top}L${left},${bottom}`
  // A range without width asks for the color at the lifeline alone. The answer depends on the
  // blocks open at this moment, so the cross must be drawn while its row is the current one.
  const ink = readableInkBetween(context, x, x)
  const stroke = ink ? ` stroke="${ink}"` : ''
  context.layers.destroys += `<path class="kiva-destroy" data-id="${decodeAndEscape(id)}" d="${d}"${stroke}/>`
  return bottom
}
