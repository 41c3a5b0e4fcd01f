// Draws the rows of a chart's legend. Each has a swatch in the color of a series, and its label.
import { decodeAndEscape } from '../drawing/escapeXml.ts'
import { formatNumber } from '../text/formatNumber.ts'
import type { LabelBlock } from '../text/measuredLabel.ts'
import { writeLabelText } from '../text/writeLabel.ts'

export const LEGEND_ROW_HEIGHT = 26
export const SWATCH_SIZE = 12
/** Width of a swatch and the gap before its label. */
export const SWATCH_COLUMN_WIDTH = SWATCH_SIZE + 8

/** `attrs` are the attributes that set the color. */
export function renderLegendSwatch(x: number, centerY: number, attrs: string): string {
  const positionAttrs = `x="${formatNumber(x)}" y="${formatNumber(centerY - SWATCH_SIZE / 2)}"`
  return `<rect ${positionAttrs} width="${SWATCH_SIZE}" height="${SWATCH_SIZE}" rx="2"${attrs}/>`
}

/** `id` is the name as written in the diagram. It will be decoded and escaped. */
export function renderLegendItem(
  id: string,
  swatch: string,
  label: LabelBlock,
  x: number,
  centerY: number,
): string {
  const text = writeLabelText(label, x + SWATCH_COLUMN_WIDTH + label.width / 2, centerY, '')
  return `<g class="kiva-legend-item" data-id="${decodeAndEscape(id)}">${swatch}${text}</g>`
}

/** Returns the total height of the legend, and the vertical center of each row. */
export function layoutLegendRows(labels: readonly LabelBlock[]): { height: number; middles: number[] } {
  let height = 0
  const middles = labels.map(label => {
    const row = LEGEND_ROW_HEIGHT + Math.max(0, label.height - label.lineHeight)
    height += row
    return height - row / 2
  })
  return { height, middles }
}

export function widestLabelWidth(labels: readonly LabelBlock[]): number {
  return labels.reduce((widest, { width }) => Math.max(widest, width), 0)
}
