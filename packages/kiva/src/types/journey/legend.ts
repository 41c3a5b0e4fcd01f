// Lays out and writes the legend of a user journey: a dot and a name for each person, in several rows if necessary.
import type { TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { layoutWrappedLabel } from '../../text/fitTextToWidth.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'

const DOT_RADIUS = 5
const LABEL_OFFSET = 16
const ITEM_GAP = 20
const ROW_GAP = 4

interface Legend {
  /**
   * `x` and `top` are relative to the legend, whose position is only known when it is written.
   */
  items: { name: string; label: LabelBlock; x: number; top: number; height: number }[]
  width: number
  height: number
}

/**
 * Fills rows from left to right and starts a new one when an item doesn't fit. With a maximum of
 * 240, items of 100, 100 and 60 start at 0, 120 and, in the second row, 0. No names give a size of
 * zero.
 */
export function layoutActorLegend(
  names: readonly string[],
  maxWidth: number,
  rowHeight: number,
  fontSize: number,
  measurer: TextMeasurer,
): Legend {
  const legend: Legend = { items: [], width: 0, height: 0 }
  let [x, top] = [0, 0]
  for (const name of names) {
    const label = layoutWrappedLabel(name, measurer, fontSize, maxWidth - LABEL_OFFSET)
    const width = LABEL_OFFSET + label.width
    // The first item of a row stays there even if it is too wide, as another row wouldn't help.
    if (x > 0 && x + width > maxWidth) {
      x = 0
      // The height so far is the bottom of the tallest item, so rows with wrapped names don't
      // overlap the next one.
      top = legend.height + ROW_GAP
    }
    const height = Math.max(label.height, rowHeight)
    legend.items.push({ name, label, x, top, height })
    // Measured before the gap is added, so the gap after the last item doesn't count and the
    // legend can be centered exactly.
    legend.width = Math.max(legend.width, x + width)
    legend.height = Math.max(legend.height, top + height)
    x += width + ITEM_GAP
  }
  return legend
}

export function renderActorLegend({ items }: Legend, left: number, top: number, fontSize: number): string {
  if (items.length === 0) return ''
  // The index determines the color, so the items must keep the order of the names that the dots of
  // the tasks use.
  const rows = items.map(({ name, label, x, top: itemTop, height }, slot) => {
    const centerY = top + itemTop + height / 2
    const dot = `<circle ${formatSvgNumbers`cx="${left + x + DOT_RADIUS}" cy="${centerY}"`} r="${DOT_RADIUS}" fill="${seriesColor(slot)}"/>`
    // The label is positioned by its center, hence half its width is added to its left edge.
    const text = writeLabelText(label, left + x + LABEL_OFFSET + label.width / 2, centerY, '')
    return `<g class="kiva-legend-item" data-id="${decodeAndEscape(name)}">${dot}${text}</g>`
  })
  return `<g class="kiva-legend" font-size="${fontSize}">${rows.join('')}</g>`
}
