// A pie or a ring, its percentages, and a legend of all labels.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { configNumberWithin, configSection, configValue } from '../../reading/config.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { legendRows, SWATCH_COLUMN, widestOf, writeLegendItem, writeSwatch } from '../../svg/legend.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import type { PieModel } from './parsePie.ts'
import { layoutSlices, OUTSIDE_ROOM } from './slices.ts'
import { writeSlices } from './writeSlices.ts'

const DIAMETER = 240
const LEAST_DIAMETER = 140
const SIDE_LEGEND_GAP = 32
const LEGEND_GAP = 20
const TITLE_GAP = 16

export function renderPie(model: PieModel, config: DiagramConfig, options: RenderOptions): Drawing {
  return fitByShrinking(options, DIAMETER, LEAST_DIAMETER, (diameter, compact) =>
    drawPie(model, config, options, diameter / 2, compact),
  )
}

type LegendPlace = 'right' | 'left' | 'top' | 'bottom' | 'center'

/** Beside the pie it would need the most room, so a compact drawing has it below. */
function legendPlaceOf(section: DiagramConfig, compact: boolean): LegendPlace {
  const written = configValue(section, 'legendPosition')
  const place = written === 'left' || written === 'top' || written === 'bottom' || written === 'center'
  if (!place) return compact ? 'bottom' : 'right'
  return compact && written === 'left' ? 'bottom' : written
}

function drawPie(
  { sections, showData, title, ...texts }: PieModel,
  config: DiagramConfig,
  options: RenderOptions,
  radius: number,
  compact: boolean,
): Drawing {
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  const section = configSection(config, 'pie')
  const place = legendPlaceOf(section, compact)
  const pie = {
    radius,
    hole: configNumberWithin(section, 'donutHole', 0, 0, 0.9) * radius,
    textRadius: configNumberWithin(section, 'textPosition', 0.75, 0, 1) * radius,
  }
  const slices = layoutSlices([...sections.values()], pie, measurer, smallSize)

  const rows = [...sections].map(([label, value]) => ({
    id: label,
    label: layoutLabel(showData ? `${label} [${value}]` : label, false, measurer, smallSize, 4000),
  }))
  const legendWidth = rows.length > 0 ? widestOf(rows.map(row => row.label)) + SWATCH_COLUMN : 0
  const { height: legendHeight, middles } = legendRows(rows.map(row => row.label))
  const heading = layoutBoldLabel(title, measurer, fontSize, contentWidthBudget(options))
  const top = padding + (heading.height > 0 ? heading.height + TITLE_GAP : 0)

  const box = 2 * (radius + (slices.some(slice => slice.outside) ? OUTSIDE_ROOM : 0))
  const isBeside = place === 'left' || place === 'right'
  const isStacked = place === 'top' || place === 'bottom'
  const sideRoom = isBeside && rows.length > 0 ? SIDE_LEGEND_GAP + legendWidth : 0
  const stackRoom = isStacked && rows.length > 0 ? LEGEND_GAP + legendHeight : 0
  const contentWidth = isStacked ? Math.max(box, legendWidth) : box + sideRoom
  const contentHeight = isBeside ? Math.max(box, legendHeight) : box + stackRoom
  const inner = Math.max(contentWidth, heading.width)
  const width = Math.ceil(inner + 2 * padding)
  const height = Math.ceil(top + contentHeight + padding)

  const centreX = padding + (isBeside ? box / 2 + (place === 'left' ? sideRoom : 0) : inner / 2)
  const centreY = top + (isBeside ? contentHeight / 2 : box / 2 + (place === 'top' ? stackRoom : 0))
  const legendX = {
    right: centreX + box / 2 + SIDE_LEGEND_GAP,
    left: padding,
    center: centreX - legendWidth / 2,
    top: padding + (inner - legendWidth) / 2,
    bottom: padding + (inner - legendWidth) / 2,
  }[place]
  const besideY = top + (contentHeight - legendHeight) / 2
  const legendY = {
    right: besideY,
    left: besideY,
    center: centreY - legendHeight / 2,
    top,
    bottom: top + box + LEGEND_GAP,
  }[place]

  const legend = rows.map(({ id, label }, index) => {
    const middle = legendY + middles[index]!
    const swatch = writeSwatch(legendX, middle, ` fill="${seriesColor(index)}"`)
    return writeLegendItem(id, swatch, label, legendX, middle)
  })
  const move = `translate(${formatNumber(centreX)},${formatNumber(centreY)})`
  const content =
    writeTitle(heading, width / 2, padding + heading.height / 2) +
    writeSlices([...sections.keys()], slices, pie, move, smallSize) +
    (legend.length > 0 ? `<g class="kiva-legend" font-size="${smallSize}">${legend.join('')}</g>` : '')
  return {
    svg: writeSvgRoot('pie', width, height, fontSize, options, texts, content),
    width,
    height,
    links: [],
  }
}
