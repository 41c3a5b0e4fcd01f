// Draws a pie or ring chart, with percentages and a legend.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { readConfigNumberInRange, readConfigSection, readConfigValue } from '../../reading/config.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import {
  layoutLegendRows,
  renderLegendItem,
  renderLegendSwatch,
  SWATCH_COLUMN_WIDTH,
  widestLabelWidth,
} from '../../svg/legend.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { layoutSlices, OUTSIDE_LABEL_MARGIN } from './layoutSlices.ts'
import type { PieModel } from './parsePie.ts'
import { writeSlices } from './writeSlices.ts'

/**
 * The pie shrinks between these limits. Below the minimum, the drawing becomes wider than the
 * available space instead.
 */
const DIAMETER = 240
const MIN_DIAMETER = 140
const SIDE_LEGEND_GAP = 32
const LEGEND_GAP = 20
const TITLE_GAP = 16

/**
 * The callback depends only on its arguments, so the complete layout can be computed for any
 * diameter that `fitByShrinking` passes to it.
 */
export function renderPie(model: PieModel, config: DiagramConfig, options: RenderOptions): SvgDrawing {
  return fitByShrinking(options, DIAMETER, MIN_DIAMETER, (diameter, compact) =>
    drawPie(model, config, options, diameter / 2, compact),
  )
}

type LegendPosition = 'right' | 'left' | 'top' | 'bottom' | 'center'

/** A compact drawing has no space for the legend next to the pie, so the legend is below the pie. */
function chooseLegendPosition(section: DiagramConfig, compact: boolean): LegendPosition {
  const configured = readConfigValue(section, 'legendPosition')
  // "right" isn't listed because it takes the same path as a missing or unknown value: right
  // normally, bottom if compact.
  const isSupported =
    configured === 'left' || configured === 'top' || configured === 'bottom' || configured === 'center'
  if (!isSupported) return compact ? 'bottom' : 'right'
  // Only "left" has to change, because the other positions need no space beside the pie.
  return compact && configured === 'left' ? 'bottom' : configured
}

/**
 * Lays out the slices first, because percentages outside the pie enlarge the space it needs. The
 * sizes of legend and title follow, then the size of the drawing, and the positions come last
 * because they depend on all of these.
 */
function drawPie(
  { sections, showData, title, ...texts }: PieModel,
  config: DiagramConfig,
  options: RenderOptions,
  radius: number,
  compact: boolean,
): SvgDrawing {
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  const section = readConfigSection(config, 'pie')
  const legendPosition = chooseLegendPosition(section, compact)
  // The configured numbers are fractions of the radius, so hole and percentages shrink with the
  // pie. With a radius of 120, the default text position is 0.75 * 120 = 90.
  const pie = {
    radius,
    hole: readConfigNumberInRange(section, 'donutHole', 0, 0, 0.9) * radius,
    textRadius: readConfigNumberInRange(section, 'textPosition', 0.75, 0, 1) * radius,
  }
  const slices = layoutSlices([...sections.values()], pie, measurer, smallSize)

  // Every section gets a row, even one without a slice. The id stays the bare label, so it matches
  // the `data-id` of the slice even if the row shows "Dogs [386]".
  const rows = [...sections].map(([label, value]) => ({
    id: label,
    label: layoutLabel(showData ? `${label} [${value}]` : label, false, measurer, smallSize, 4000),
  }))
  const legendWidth = rows.length > 0 ? widestLabelWidth(rows.map(row => row.label)) + SWATCH_COLUMN_WIDTH : 0
  const { height: legendHeight, middles } = layoutLegendRows(rows.map(row => row.label))
  const heading = layoutBoldLabel(title, measurer, fontSize, contentWidthBudget(options))
  const top = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)

  // The margin is added on all sides even if only one percentage is outside, which keeps the pie
  // in the middle of its square.
  const pieSize = 2 * (radius + (slices.some(slice => slice.outside) ? OUTSIDE_LABEL_MARGIN : 0))
  const isNextToPie = legendPosition === 'left' || legendPosition === 'right'
  const isAboveOrBelowPie = legendPosition === 'top' || legendPosition === 'bottom'
  // A legend in the center adds no space in either direction, because it lies over the pie.
  const legendSpaceX = isNextToPie && rows.length > 0 ? SIDE_LEGEND_GAP + legendWidth : 0
  const legendSpaceY = isAboveOrBelowPie && rows.length > 0 ? LEGEND_GAP + legendHeight : 0
  const contentWidth = isAboveOrBelowPie ? Math.max(pieSize, legendWidth) : pieSize + legendSpaceX
  const contentHeight = isNextToPie ? Math.max(pieSize, legendHeight) : pieSize + legendSpaceY
  const innerWidth = Math.max(contentWidth, heading.width)
  const width = Math.ceil(innerWidth + 2 * padding)
  const height = Math.ceil(top + contentHeight + padding)

  // Beside a legend, the pie is placed from the left padding, even if a wide title leaves free
  // space on the right. Otherwise it is centered in the full inner width.
  const centerX =
    padding + (isNextToPie ? pieSize / 2 + (legendPosition === 'left' ? legendSpaceX : 0) : innerWidth / 2)
  const pieCenterY =
    top + (isNextToPie ? contentHeight / 2 : pieSize / 2 + (legendPosition === 'top' ? legendSpaceY : 0))
  const legendX = {
    right: centerX + pieSize / 2 + SIDE_LEGEND_GAP,
    left: padding,
    center: centerX - legendWidth / 2,
    top: padding + (innerWidth - legendWidth) / 2,
    bottom: padding + (innerWidth - legendWidth) / 2,
  }[legendPosition]
  // The content is as high as the taller of pie and legend, and both are centered in it. A legend
  // of 300 beside a pie of 240 starts at `top`, and the pie starts 30 lower.
  const centeredLegendY = top + (contentHeight - legendHeight) / 2
  const legendY = {
    right: centeredLegendY,
    left: centeredLegendY,
    center: pieCenterY - legendHeight / 2,
    top,
    bottom: top + pieSize + LEGEND_GAP,
  }[legendPosition]

  // The index is the place among all sections, as in `Slice.index`, so swatch and slice get the
  // same color. Filtering or sorting the rows would break this.
  const legend = rows.map(({ id, label }, index) => {
    const centerY = legendY + middles[index]!
    const swatch = renderLegendSwatch(legendX, centerY, ` fill="${seriesColor(index)}"`)
    return renderLegendItem(id, swatch, label, legendX, centerY)
  })
  const translation = `translate(${formatNumber(centerX)},${formatNumber(pieCenterY)})`
  // The keys must have the same order as the values given to `layoutSlices`, because slices refer
  // to their labels by index. The legend is written last, so that it is painted over the pie when
  // it is in the center.
  const content =
    renderDiagramTitle(heading, width / 2, padding + heading.height / 2) +
    writeSlices([...sections.keys()], slices, pie, translation, smallSize) +
    (legend.length > 0 ? `<g class="kiva-legend" font-size="${smallSize}">${legend.join('')}</g>` : '')
  return {
    svg: writeSvgRoot('pie', width, height, fontSize, options, texts, content),
    width,
    height,
    links: [],
  }
}
