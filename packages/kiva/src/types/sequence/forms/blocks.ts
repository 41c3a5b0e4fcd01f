// Notes, the frames of blocks, and coloured grounds.
import { withCornerRadius } from '../../../drawing/escape.ts'
import { path, rectAt } from '../../../shapes/outlines.ts'
import { splitStyle, strokeOn } from '../../../svg/style.ts'
import { writeLabelText } from '../../../text/writeLabel.ts'
import { TAB_HEIGHT } from '../layout/measures.ts'
import { TITLE_GAP } from '../layout/placeHorizontally.ts'
import { type BlockFrame, type MessageRow, widenBounds } from '../layout/scene.ts'
import { NotePlacement, type SequenceMessage } from '../records.ts'
import { writeMaskedLabel } from './labels.ts'
import { barEdge } from './messages.ts'
import { colouredStretches, inkBehind, type Stage } from './stage.ts'

/**
 * Draws notes, colored rect blocks and the labelled frames of blocks into the layers of the stage.
 * Notes are complete after one call, but rect blocks and frames need their bottom edge, so they
 * can only be drawn once the rows inside them have been placed. Frames choose their line color
 * from what lies behind them, and are traced again piece by piece where no single ink applies.
 */
const CORNERS = withCornerRadius('')
const DASHES = ' stroke-dasharray="4 4"'

/** The user's colour, or the layer's at half its strength. */
export function groundAttrs(fill: string): string {
  return withCornerRadius(splitStyle([`fill:${fill}`]).shape || ' fill-opacity="0.5"')
}

export function drawNote(
  { scene, layers, icons }: Stage,
  row: MessageRow,
  { id, placement }: SequenceMessage,
  top: number,
  height: number,
): void {
  const column = scene.columns[row.a]!
  const isBeside = placement !== NotePlacement.over
  const direction = placement === NotePlacement.leftOf ? -1 : 1
  // A note beside a participant moves by the distance from the lifeline to the edge of its
  // activation bars, so the activations must be those open at this row. If that edge is at 105 and
  // the lifeline at 100, the note moves by 5. A note over participants stays where the layout put
  // it.
  const shift = isBeside ? barEdge(column, column.activations.length, direction) - column.x : 0
  const x = row.x + shift
  widenBounds(scene.bounds, x, x + row.w)
  const attrs = ' class="kiva-label" stroke="none" fill="var(--_fg)"'
  const text = writeLabelText(row.label, x + row.w / 2, top + height / 2, attrs, icons)
  layers.notes += `<g class="kiva-note" data-id="i${id}">${rectAt(x, top, row.w, height, CORNERS)}${text}</g>`
}

export function drawRectBlock(stage: Stage, { x0, x1, top, fill }: BlockFrame, bottom: number): void {
  const ground = groundAttrs(fill)
  stage.layers.rects.push(rectAt(x0, top, x1 - x0, bottom - top, ` class="kiva-rect"${ground}`))
  const ink = stage.inkForFill(fill)
  // Only a fill that calls for another ink is recorded as a ground.
  if (ink) stage.grounds.push({ x0, x1, top, bottom, ink })
}

/** Rows times boxes: beyond it, frames that cross all boxes would make up nearly the whole drawing. */
const MOST_CROSSINGS = 5000

/** Once more where it crosses coloured boxes, in inks that can be seen there. */
function writeFrameOnBoxes(stage: Stage, { x0, x1, top, dividerY }: BlockFrame, bottom: number): string {
  const { rows, spans } = stage.scene
  // The product may equal the limit: 50 rows and 100 boxes still get their extra lines.
  if (rows.length * spans.length > MOST_CROSSINGS) return ''
  const stretches = colouredStretches(stage, x0, x1, spans.length).map(({ from, to, ink }) => {
    const across = (y: number) => path`M${from},${y}H${to}`
    // A side is repeated only in the stretch that contains it, so stretches in the middle of the
    // frame get horizontal lines alone.
    const sides = [x0, x1].filter(x => x >= from && x <= to).map(x => path`M${x},${top}V${bottom}`)
    // Keeps the dashes in step with the divider underneath, which starts at `x0`. For a stretch
    // that begins 20 further right, the offset is 20, so dash falls on dash instead of filling the
    // gaps.
    const dashes = DASHES + path` stroke-dashoffset="${from - x0}"`
    const dividers = dividerY.map(y => `<path d="${across(y)}"${dashes}/>`)
    return `<g${strokeOn(ink)}><path d="${across(top)}${across(bottom)}${sides.join('')}"/>${dividers.join('')}</g>`
  })
  return stretches.join('')
}

export function drawFrame(stage: Stage, frame: BlockFrame, bottom: number): void {
  const { kind, x0, x1, top, tabW, title, dividerY, dividerLabels } = frame
  const { smallSize } = stage.scene.measures
  const outline = rectAt(x0, top, x1 - x0, bottom - top, ` fill="none"${CORNERS}`)
  const sections = dividerY.map((y, at) => {
    const label = dividerLabels[at]!
    const line = `<path d="${path`M${x0},${y}H${x1}`}"${DASHES}/>`
    const x = x0 + TITLE_GAP + label.width / 2
    return line + writeMaskedLabel(stage, label, x, y + 2 + label.height / 2, true)
  })
  const tab = rectAt(x0, top, tabW, TAB_HEIGHT, ` fill="var(--_s)"${CORNERS}`)
  // `y` is the baseline of the text, so 0.35 of the font size is added to bring the letters to the
  // middle of the tab.
  const place = path`x="${x0 + tabW / 2}" y="${top + TAB_HEIGHT / 2 + 0.35 * smallSize}"`
  const look = `text-anchor="middle" font-size="${smallSize}" font-weight="var(--_hw)" fill="var(--_m)" stroke="none"`
  const name = `<text class="kiva-frame-kind" ${place} ${look}>${kind}</text>`
  const titleX = x0 + tabW + TITLE_GAP + title.width / 2
  // A title higher than the tab is centered on its own height, so it grows downwards and does not
  // rise above the frame.
  const heading = writeMaskedLabel(stage, title, titleX, top + Math.max(TAB_HEIGHT, title.height) / 2, true)
  const border = strokeOn(inkBehind(stage, x0, x1))
  // With one ink for the whole width, the group's stroke is enough. Otherwise the stretches on
  // colored boxes are drawn over the outline.
  const onBoxes = border ? '' : writeFrameOnBoxes(stage, frame, bottom)
  // The tab comes after the outline and the repeated lines because its fill has to cover them, and
  // the texts come last.
  stage.layers.frames += `<g class="kiva-frame kiva-frame-${kind}"${border}>${outline}${onBoxes}${sections.join('')}${tab}${name}${heading}</g>`
}
