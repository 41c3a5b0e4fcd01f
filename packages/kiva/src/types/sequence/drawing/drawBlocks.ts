// Draws notes, the frames of blocks, and colored rectangles.
import { withCornerRadius } from '../../../drawing/escapeXml.ts'
import { formatSvgNumbers, rectElement } from '../../../shapes/shapeSvgElements.ts'
import { faintStrokeAttrs, splitStyle } from '../../../svg/shapeAndTextStyles.ts'
import { writeLabelText } from '../../../text/writeLabel.ts'
import { type BlockFrame, expandBoundsToInclude, type MessageRow } from '../layout/sequenceDiagramLayout.ts'
import { BLOCK_TAB_HEIGHT } from '../layout/sequenceDiagramSettings.ts'
import { BLOCK_TITLE_LEFT_GAP } from '../layout/sequenceXCoordinates.ts'
import { NotePlacement, type SequenceMessage } from '../sequenceModelTypes.ts'
import { findColoredSegments, readableInkBetween, type SequenceDrawingContext } from './drawingContext.ts'
import { activationEdgeX } from './drawMessages.ts'
import { writeMaskedLabel } from './writeMaskedLabel.ts'

const CORNER_ATTRS = withCornerRadius('')
const DASH_ATTR = ' stroke-dasharray="4 4"'

/**
 * Returns attributes for the user's color. Without a valid color, the color of the layer is used with half its
 * opacity.
 */
export function blockFillAttrs(fill: string): string {
  return withCornerRadius(splitStyle([`fill:${fill}`]).shape || ' fill-opacity="0.5"')
}

export function drawNote(
  { layout, layers, icons }: SequenceDrawingContext,
  row: MessageRow,
  { id, placement }: SequenceMessage,
  top: number,
  height: number,
): void {
  const column = layout.columns[row.a]!
  const isNextToLifeline = placement !== NotePlacement.over
  const direction = placement === NotePlacement.leftOf ? -1 : 1
  // A note beside a lifeline moves by as much as the open activations stick out on that side. On
  // the left, this is -5 with any open activation and 0 with none.
  const shift = isNextToLifeline
    ? activationEdgeX(column, column.activations.length, direction) - column.x
    : 0
  const x = row.x + shift
  // The shift depends on the activations that are open at this row, so the bounds are widened here
  // with the shifted position.
  expandBoundsToInclude(layout.bounds, x, x + row.w)
  const attrs = ' class="kiva-label" stroke="none" fill="var(--_fg)"'
  const text = writeLabelText(row.label, x + row.w / 2, top + height / 2, attrs, icons)
  layers.notes += `<g class="kiva-note" data-id="i${id}">${rectElement(x, top, row.w, height, CORNER_ATTRS)}${text}</g>`
}

export function drawRectBlock(
  context: SequenceDrawingContext,
  { x0, x1, top, fill }: BlockFrame,
  bottom: number,
): void {
  const attrs = blockFillAttrs(fill)
  context.layers.rects.push(rectElement(x0, top, x1 - x0, bottom - top, ` class="kiva-rect"${attrs}`))
  // Without an ink for the fill, the rectangle is still drawn but isn't added to `coloredBlocks`.
  const ink = context.inkForFill(fill)
  if (ink) context.coloredBlocks.push({ x0, x1, top, bottom, ink })
}

/**
 * If the number of rows times the number of boxes is higher than this, frames aren't drawn again on colored boxes.
 * They would make up most of the drawing.
 */
const MAX_FRAME_CROSSINGS = 5000

/** Draws the parts of a frame that cross colored boxes again, in colors that are visible there. */
function redrawFrameOnBoxes(
  context: SequenceDrawingContext,
  { x0, x1, top, dividerY }: BlockFrame,
  bottom: number,
): string {
  const { rows, spans } = context.layout
  // With 100 rows and 60 boxes the product is 6000, so nothing is drawn again. The frame keeps its
  // plain outline.
  if (rows.length * spans.length > MAX_FRAME_CROSSINGS) return ''
  const segments = findColoredSegments(context, x0, x1, spans.length).map(({ from, to, ink }) => {
    const horizontalLine = (y: number) => formatSvgNumbers`M${from},${y}H${to}`
    // A side of the frame is repeated only if it lies within this segment. The other segments
    // repeat just the horizontal lines.
    const sides = [x0, x1]
      .filter(x => x >= from && x <= to)
      .map(x => formatSvgNumbers`M${x},${top}V${bottom}`)
    // The offset continues the dash pattern of the full line, which starts at `x0`. For a frame at
    // 100 and a segment at 110 it is 10, so the new dashes lie exactly on the old ones.
    const dashAttrs = DASH_ATTR + formatSvgNumbers` stroke-dashoffset="${from - x0}"`
    const dividers = dividerY.map(y => `<path d="${horizontalLine(y)}"${dashAttrs}/>`)
    return `<g${faintStrokeAttrs(ink)}><path d="${horizontalLine(top)}${horizontalLine(bottom)}${sides.join('')}"/>${dividers.join('')}</g>`
  })
  return segments.join('')
}

export function drawBlockFrame(context: SequenceDrawingContext, frame: BlockFrame, bottomY: number): void {
  const { kind, x0, x1, top, tabW, title, dividerY, dividerLabels } = frame
  const { smallSize } = context.layout.settings
  const outline = rectElement(x0, top, x1 - x0, bottomY - top, ` fill="none"${CORNER_ATTRS}`)
  const sections = dividerY.map((y, index) => {
    // `dividerLabels` must have an entry for each entry of `dividerY`, in the same order.
    const label = dividerLabels[index]!
    const line = `<path d="${formatSvgNumbers`M${x0},${y}H${x1}`}"${DASH_ATTR}/>`
    // Labels are positioned by their center, so half the width is added to keep the left edge at a
    // fixed distance from the frame.
    const x = x0 + BLOCK_TITLE_LEFT_GAP + label.width / 2
    return line + writeMaskedLabel(context, label, x, y + 2 + label.height / 2, true)
  })
  const tab = rectElement(x0, top, tabW, BLOCK_TAB_HEIGHT, ` fill="var(--_s)"${CORNER_ATTRS}`)
  // SVG places text by its baseline. Moving it down by 0.35 of the font size, 3.5 at size 10, puts
  // the letters roughly in the middle of the tab.
  const position = formatSvgNumbers`x="${x0 + tabW / 2}" y="${top + BLOCK_TAB_HEIGHT / 2 + 0.35 * smallSize}"`
  const textAttrs = `text-anchor="middle" font-size="${smallSize}" font-weight="var(--_hw)" fill="var(--_m)" stroke="none"`
  const name = `<text class="kiva-frame-kind" ${position} ${textAttrs}>${kind}</text>`
  const titleX = x0 + tabW + BLOCK_TITLE_LEFT_GAP + title.width / 2
  // A title lower than the tab is centered on the tab's height. A taller one starts at the top of
  // the frame and extends below the tab, instead of sticking out above the frame.
  const heading = writeMaskedLabel(
    context,
    title,
    titleX,
    top + Math.max(BLOCK_TAB_HEIGHT, title.height) / 2,
    true,
  )
  // If one ink is readable across the whole width, it colors the whole group and nothing has to be
  // drawn again. Otherwise the parts on colored boxes are repeated in their own inks.
  const border = faintStrokeAttrs(readableInkBetween(context, x0, x1))
  const redrawnParts = border ? '' : redrawFrameOnBoxes(context, frame, bottomY)
  // The order matters: the repeated parts must cover the outline, and the filled tab must cover
  // the corner of both before its name is written on it.
  context.layers.frames += `<g class="kiva-frame kiva-frame-${kind}"${border}>${outline}${redrawnParts}${sections.join('')}${tab}${name}${heading}</g>`
}
