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
import { inkBehind, type Stage } from './stage.ts'

const CORNERS = withCornerRadius('')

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
  if (ink) stage.grounds.push({ x0, x1, top, bottom, ink })
}

export function drawFrame(stage: Stage, frame: BlockFrame, bottom: number): void {
  const { kind, x0, x1, top, tabW, title, dividerY, dividerLabels } = frame
  const { smallSize } = stage.scene.measures
  const outline = rectAt(x0, top, x1 - x0, bottom - top, ` fill="none"${CORNERS}`)
  const sections = dividerY.map((y, at) => {
    const label = dividerLabels[at]!
    const line = `<path d="${path`M${x0},${y}H${x1}`}" stroke-dasharray="4 4"/>`
    const x = x0 + TITLE_GAP + label.width / 2
    return line + writeMaskedLabel(stage, label, x, y + 2 + label.height / 2, true)
  })
  const tab = rectAt(x0, top, tabW, TAB_HEIGHT, ` fill="var(--_s)"${CORNERS}`)
  const place = path`x="${x0 + tabW / 2}" y="${top + TAB_HEIGHT / 2 + 0.35 * smallSize}"`
  const look = `text-anchor="middle" font-size="${smallSize}" font-weight="var(--_hw)" fill="var(--_m)" stroke="none"`
  const name = `<text class="kiva-frame-kind" ${place} ${look}>${kind}</text>`
  const titleX = x0 + tabW + TITLE_GAP + title.width / 2
  const heading = writeMaskedLabel(stage, title, titleX, top + Math.max(TAB_HEIGHT, title.height) / 2, true)
  const border = strokeOn(inkBehind(stage, x0, x1))
  stage.layers.frames += `<g class="kiva-frame kiva-frame-${kind}"${border}>${outline}${sections.join('')}${tab}${name}${heading}</g>`
}
