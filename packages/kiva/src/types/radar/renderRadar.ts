// Curves around a centre, over rings and the spokes of their axes.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { configNumber, configSection } from '../../reading/config.ts'
import { fitByShrinking } from '../../render/fitByShrinking.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { legendRows, SWATCH_COLUMN, widestOf, writeLegendItem, writeSwatch } from '../../svg/legend.ts'
import { frameUnderTitle, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { RadarModel } from './radarModel.ts'
import { type Point, writeCurves, writeGraticule } from './radarShapes.ts'

const LEAST_WIDTH = 160
const LABEL_GAP = 6
const SIDE_LEGEND_GAP = 24
const LEGEND_GAP = 12
const TITLE_GAP = 8

export function renderRadar(model: RadarModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const section = configSection(config, 'radar')
  const width = configNumber(section, 'width', 320, 1, 4000)
  const height = configNumber(section, 'height', 320, 1, 4000)
  return fitByShrinking(options, width, Math.min(LEAST_WIDTH, width), (now, compact) =>
    drawRadar(model, section, options, now, (height * now) / width, compact),
  )
}

/** From the centre, which is at 0, 0. */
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
): Drawing {
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  const { axes, curves } = model
  const margin = (side: string) => configNumber(section, `margin${side}`, 16, 0, 2000)
  const labelFactor = configNumber(section, 'axisLabelFactor', 1.05, 0, 10)
  const radius = Math.min(boxWidth, boxHeight) / 2
  const spoke = radius * configNumber(section, 'axisScaleFactor', 1, 0, 10)
  const small = (text: string) => layoutLabel(text, false, measurer, smallSize, 4000)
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
    const label = small(text)
    const distance = radius * labelFactor + LABEL_GAP
    const x = dx * distance + awayFrom(dx) * label.width
    const y = dy * distance + awayFrom(dy) * label.height
    bounds.left = Math.min(bounds.left, x - label.width / 2)
    bounds.right = Math.max(bounds.right, x + label.width / 2)
    bounds.top = Math.min(bounds.top, y - label.height / 2)
    bounds.bottom = Math.max(bounds.bottom, y + label.height / 2)
    const id = decodeAndEscape(name)
    return `<g class="kiva-axis-label" data-id="${id}">${writeLabelText(label, x, y, '')}</g>`
  })
  const legend = model.options.showLegend ? writeLegend(curves, small, bounds, compact) : ''

  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const { width, height, x, y, heading } = frameUnderTitle(title, TITLE_GAP, padding, bounds)

  const spokes = directions.map(([dx, dy]) => `M0,0L${formatNumber(dx * spoke)},${formatNumber(dy * spoke)}`)
  const group = (name: string, content: string) =>
    content && `<g class="${name}" font-size="${smallSize}">${content}</g>`
  const content =
    heading +
    `<g transform="translate(${formatNumber(x)},${formatNumber(y)})">` +
    writeGraticule(model.options, radius, directions) +
    (axes.length > 0
      ? `<path class="kiva-axes" d="${spokes.join('')}" fill="none" stroke="var(--_b)"/>`
      : '') +
    writeCurves(model, radius, directions, configNumber(section, 'curveTension', 0.17, 0, 1)) +
    group('kiva-axis-labels', axisLabels.join('')) +
    group('kiva-legend', legend) +
    '</g>'
  return {
    svg: writeSvgRoot('radar', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/** By what part of its size a label moves, so that it stands outside the rim. */
function awayFrom(direction: number): number {
  if (direction > 0.01) return 0.5
  return direction < -0.01 ? -0.5 : 0
}

/** Takes its room from `bounds`. */
function writeLegend(
  curves: RadarModel['curves'],
  layout: (text: string) => ReturnType<typeof layoutLabel>,
  bounds: Bounds,
  compact: boolean,
): string {
  if (curves.length === 0) return ''
  const labels = curves.map(curve => layout(curve.label))
  const width = SWATCH_COLUMN + widestOf(labels)
  const { height, middles } = legendRows(labels)
  const left = compact ? -width / 2 : bounds.right + SIDE_LEGEND_GAP
  const top = compact ? bounds.bottom + LEGEND_GAP : -height / 2
  bounds.left = Math.min(bounds.left, left)
  bounds.right = Math.max(bounds.right, left + width)
  bounds.top = Math.min(bounds.top, top)
  bounds.bottom = Math.max(bounds.bottom, top + height)
  return curves
    .map(({ name }, index) => {
      const middle = top + middles[index]!
      const color = seriesColor(index)
      const swatch = writeSwatch(left, middle, ` fill="${color}" fill-opacity="0.4" stroke="${color}"`)
      return writeLegendItem(name, swatch, labels[index]!, left, middle)
    })
    .join('')
}
