// Draws a radar chart: rings, axes with their labels, curves and a legend.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { readConfigNumber, readConfigSection } from '../../reading/config.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import {
  layoutLegendRows,
  renderLegendItem,
  renderLegendSwatch,
  SWATCH_COLUMN_WIDTH,
  widestLabelWidth,
} from '../../svg/legend.ts'
import { layoutTitledDrawing, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { RadarModel } from './radarModel.ts'
import { type Point, writeCurves, writeGraticule } from './radarShapes.ts'

const MIN_WIDTH = 160
const LABEL_GAP = 6
const SIDE_LEGEND_GAP = 24
const LEGEND_GAP = 12
const TITLE_GAP = 8

/**
 * Reads the size of the chart and lets `fitByShrinking` choose the width at which `drawRadar`
 * draws it.
 */
export function renderRadar(model: RadarModel, config: DiagramConfig, options: RenderOptions): SvgDrawing {
  const section = readConfigSection(config, 'radar')
  const width = readConfigNumber(section, 'width', 320, 1, 4000)
  const height = readConfigNumber(section, 'height', 320, 1, 4000)
  // The height shrinks in proportion: a chart of 400 by 200 that is reduced to a width of 300 gets
  // a height of 150. A configured width below `MIN_WIDTH` is its own minimum.
  return fitByShrinking(options, width, Math.min(MIN_WIDTH, width), (currentWidth, compact) =>
    drawRadar(model, section, options, currentWidth, (height * currentWidth) / width, compact),
  )
}

/** The extent of the drawing. The center of the chart is at (0, 0). */
interface Bounds {
  left: number
  right: number
  top: number
  bottom: number
}

function drawRadar(
  model: RadarModel,
  section: DiagramConfig,
  options: RenderOptions,
  boxWidth: number,
  boxHeight: number,
  compact: boolean,
): SvgDrawing {
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  const { axes, curves } = model
  const margin = (side: string) => readConfigNumber(section, `margin${side}`, 16, 0, 2000)
  const labelFactor = readConfigNumber(section, 'axisLabelFactor', 1.05, 0, 10)
  // Half of the shorter side, so that the rings fit into a box that isn't square.
  const radius = Math.min(boxWidth, boxHeight) / 2
  // The factor changes only the length of the axis lines, not the rings or the curves.
  const spokeLength = radius * readConfigNumber(section, 'axisScaleFactor', 1, 0, 10)
  const layoutSmallText = (text: string) => layoutLabel(text, false, measurer, smallSize, 4000)
  // Unit vectors that start at the top and continue clockwise, as y grows downwards. Four axes
  // give (0, -1), (1, 0), (0, 1) and (-1, 0). Labels, rings, axis lines and curves all use the
  // same index for the same axis.
  const directions = axes.map((_, index): Point => {
    const angle = (2 * Math.PI * index) / axes.length - Math.PI / 2
    return [Math.cos(angle), Math.sin(angle)]
  })
  const bounds: Bounds = {
    left: -boxWidth / 2 - margin('Left'),
    right: boxWidth / 2 + margin('Right'),
    top: -boxHeight / 2 - margin('Top'),
    bottom: boxHeight / 2 + margin('Bottom'),
  }

  const axisLabels = axes.map(({ name, label: text }, index) => {
    const [dx, dy] = directions[index]!
    const label = layoutSmallText(text)
    // With a radius of 160 and the default factor, this is 160 * 1.05 + 6 = 174. The label is then
    // moved outwards by half of its size, because x and y are its center.
    const distance = radius * labelFactor + LABEL_GAP
    const x = dx * distance + labelOffset(dx) * label.width
    const y = dy * distance + labelOffset(dy) * label.height
    bounds.left = Math.min(bounds.left, x - label.width / 2)
    bounds.right = Math.max(bounds.right, x + label.width / 2)
    bounds.top = Math.min(bounds.top, y - label.height / 2)
    bounds.bottom = Math.max(bounds.bottom, y + label.height / 2)
    const id = decodeAndEscape(name)
    return `<g class="kiva-axis-label" data-id="${id}">${writeLabelText(label, x, y, '')}</g>`
  })
  // Has to come after the axis labels, since the legend is placed next to or below everything that
  // `bounds` contains so far.
  const legend = model.options.showLegend ? writeLegend(curves, layoutSmallText, bounds, compact) : ''

  // The title is positioned last because its layout needs the final bounds, including the legend.
  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const { width, height, translateX, translateY, titleSvg } = layoutTitledDrawing(
    title,
    TITLE_GAP,
    padding,
    bounds,
  )

  const spokes = directions.map(
    ([dx, dy]) => `M0,0L${formatNumber(dx * spokeLength)},${formatNumber(dy * spokeLength)}`,
  )
  // Returns an empty string for empty content, so no empty group is written.
  const wrapInGroup = (name: string, content: string) =>
    content && `<g class="${name}" font-size="${smallSize}">${content}</g>`
  // Later parts are drawn on top: the curves cover the rings and the axis lines, and the labels
  // stay readable above the curves.
  const content =
    titleSvg +
    `<g transform="translate(${formatNumber(translateX)},${formatNumber(translateY)})">` +
    writeGraticule(model.options, radius, directions) +
    (axes.length > 0
      ? `<path class="kiva-axes" d="${spokes.join('')}" fill="none" stroke="var(--_b)"/>`
      : '') +
    writeCurves(model, radius, directions, readConfigNumber(section, 'curveTension', 0.17, 0, 1)) +
    wrapInGroup('kiva-axis-labels', axisLabels.join('')) +
    wrapInGroup('kiva-legend', legend) +
    '</g>'
  return {
    svg: writeSvgRoot('radar', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/**
 * Returns how far a label has to move on one axis to be outside of the rings, as a fraction of its size. `direction` is
 * negative for labels on the left or at the top.
 */
function labelOffset(direction: number): number {
  // The tolerance is needed because the cosine for a vertical axis is about 6e-17 instead of 0.
  // Without it, the label at the top would be shifted sideways by half of its width.
  if (direction > 0.01) return 0.5
  return direction < -0.01 ? -0.5 : 0
}

/** Expands `bounds` to include the legend. */
function writeLegend(
  curves: RadarModel['curves'],
  layoutText: (text: string) => ReturnType<typeof layoutLabel>,
  bounds: Bounds,
  compact: boolean,
): string {
  // Without curves, `bounds` stays unchanged, so no space is reserved.
  if (curves.length === 0) return ''
  const labels = curves.map(curve => layoutText(curve.label))
  const width = SWATCH_COLUMN_WIDTH + widestLabelWidth(labels)
  const { height, middles } = layoutLegendRows(labels)
  // A compact legend is centered below the chart. Otherwise it is to the right of it, and its
  // middle is level with the center of the chart at y = 0.
  const left = compact ? -width / 2 : bounds.right + SIDE_LEGEND_GAP
  const top = compact ? bounds.bottom + LEGEND_GAP : -height / 2
  bounds.left = Math.min(bounds.left, left)
  bounds.right = Math.max(bounds.right, left + width)
  bounds.top = Math.min(bounds.top, top)
  bounds.bottom = Math.max(bounds.bottom, top + height)
  // The colors depend on the index in the model, as in `writeCurves`, so swatches and curves
  // match. A curve that is skipped there because of its number of values still has an entry here
  // and keeps its color.
  return curves
    .map(({ name }, index) => {
      const middle = top + middles[index]!
      const color = seriesColor(index)
      const swatch = renderLegendSwatch(left, middle, ` fill="${color}" fill-opacity="0.4" stroke="${color}"`)
      return renderLegendItem(name, swatch, labels[index]!, left, middle)
    })
    .join('')
}
