// Draws a quadrant chart: four quadrants with their texts, the texts of the axes, and points with their names.
import type { DiagramConfig, RenderOptions, SvgDrawing, TextMeasurer } from '../../contract/options.ts'
import { boxAroundCenter, totalOverlapArea } from '../../layout/boxes.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { rewrapLabel } from '../../text/fitTextToWidth.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { QuadrantPlotArea } from './placePointLabels.ts'
import type { PlainOrMarkdownText, QuadrantModel } from './quadrantModel.ts'
import { type QuadrantSettings, readQuadrantSettings } from './settings.ts'
import { placePoints, writePoints } from './writePoints.ts'

/** Distance between the quadrants. */
const QUADRANT_GAP = 4
const MIN_TEXT_WIDTH = 40
/** How far the text of a quadrant moves down in each step, until it doesn't overlap any point. */
const TEXT_STEP = 4

export function renderQuadrant(
  model: QuadrantModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const baseSettings = resolveDrawingSettings(options)
  const { measurer, fontSize } = baseSettings
  const settings = readQuadrantSettings(config, options, baseSettings)
  const { width, height, padding, titlePadding } = settings
  const title = layoutBoldLabel(
    model.title,
    measurer,
    settings.titleFontSize,
    Math.max(width - 2 * padding, MIN_TEXT_WIDTH),
  )
  const titleHeight = title.height > 0 ? title.height + titlePadding : 0
  const { plotArea, textsSvg: axisTexts } = layoutAxes(model, settings, titleHeight, measurer)

  const points = placePoints(model, plotArea, settings, measurer)
  const pointBoxes = points.map(({ cx, cy, outerRadius }) =>
    boxAroundCenter(cx, cy, outerRadius, outerRadius),
  )
  // The points, but as high as a line of text, because their names may be next to them.
  const pointBoxesWithTextHeight = points.map(({ cx, cy, outerRadius }) => {
    const half = Math.max(outerRadius, 0.6 * settings.pointFontSize)
    return boxAroundCenter(cx, Math.max(cy, plotArea.top + half), outerRadius, half)
  })
  const fontSizeAttr = (size: number, inherited: number) => (size === inherited ? '' : ` font-size="${size}"`)
  const quadrants = model.quadrants.map((text, slot) => {
    const { quadrantWidth: w, quadrantHeight: h } = plotArea
    const x = slot === 0 || slot === 3 ? plotArea.left + plotArea.width - w : plotArea.left
    const y = slot < 2 ? plotArea.top : plotArea.top + plotArea.height - h
    // Break words that are wider than the quadrant. Otherwise, they would overlap the text of the next quadrant, or
    // extend beyond the chart.
    const name = layoutText(text, measurer, settings.quadrantFontSize, w - 16)
    const label = rewrapLabel(name, measurer, Math.max(w, MIN_TEXT_WIDTH))
    const boxAt = (middle: number) => boxAroundCenter(x + w / 2, middle, label.width / 2, label.height / 2)
    const minCenterY = y + settings.textTop + label.height / 2
    const maxCenterY = y + h - label.height / 2
    let freeCenterY = minCenterY
    // If the text would cover a point, move it down until it covers none, and leaves room for the names next to them.
    if (totalOverlapArea(boxAt(minCenterY), pointBoxes) > 0)
      while (freeCenterY <= maxCenterY && totalOverlapArea(boxAt(freeCenterY), pointBoxesWithTextHeight) > 0)
        freeCenterY += TEXT_STEP
    const cy = model.points.length > 0 ? (freeCenterY <= maxCenterY ? freeCenterY : minCenterY) : y + h / 2
    const attrs = ` class="kiva-label" fill="var(--_fg)" stroke="none"${fontSizeAttr(settings.quadrantFontSize, fontSize)}`
    const rectAttrs = `x="${formatNumber(x)}" y="${formatNumber(y)}" width="${formatNumber(w)}" height="${formatNumber(h)}"`
    return {
      box: boxAt(cy),
      svg:
        `<g class="kiva-quadrant" data-id="${slot + 1}"><rect ${rectAttrs} style="rx:var(--_r)"/>` +
        `${writeLabelText(label, x + w / 2, cy, attrs)}</g>`,
    }
  })
  const titleAttrs = ` class="kiva-title" font-weight="var(--_tw)"${fontSizeAttr(settings.titleFontSize, fontSize)}`
  const content =
    writeLabelText(title, width / 2, titlePadding / 2 + title.height / 2, titleAttrs) +
    `<g class="kiva-quadrants" fill="var(--_s)" stroke="var(--_b)">${quadrants.map(each => each.svg).join('')}</g>` +
    (axisTexts &&
      `<g class="kiva-axis-labels" font-size="${settings.xFontSize}" fill="var(--_m)">${axisTexts}</g>`) +
    writePoints(
      points,
      plotArea,
      quadrants.map(each => each.box),
      settings,
    )
  return {
    svg: writeSvgRoot('quadrantChart', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

function layoutText(
  text: PlainOrMarkdownText | undefined,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
) {
  const isMarkdown = text?.type === 'markdown'
  return layoutLabel(text?.text, isMarkdown, measurer, size, Math.max(maxWidth, MIN_TEXT_WIDTH))
}

/** Writes the texts at the ends of both axes, and returns the remaining area for the quadrants. */
function layoutAxes(
  model: QuadrantModel,
  settings: QuadrantSettings,
  titleHeight: number,
  measurer: TextMeasurer,
): { plotArea: QuadrantPlotArea; textsSvg: string } {
  const { xAxisLeft, xAxisRight, yAxisBottom, yAxisTop } = model
  const { padding, xPadding, yPadding, xFontSize, yFontSize, isYRight } = settings
  // If an axis has a text at both ends, each text gets half of the axis's length.
  const layoutEnds = (
    first: PlainOrMarkdownText | undefined,
    second: PlainOrMarkdownText | undefined,
    size: number,
    side: number,
  ) => {
    const start = layoutText(first, measurer, size, second ? side / 2 - 16 : side)
    const end = layoutText(second, measurer, size, side / 2 - 16)
    return { start, end, height: Math.max(start.height, end.height) }
  }
  // If there are points, the texts of the x-axis are always below the chart.
  const isXBelow = settings.isXBelow || model.points.length > 0
  const innerWidth = settings.width - 2 * padding
  const x = layoutEnds(xAxisLeft, xAxisRight, xFontSize, innerWidth)
  const xTextsHeight = x.height > 0 ? x.height + xPadding : 0
  const innerHeight = settings.height - 2 * padding - titleHeight - xTextsHeight
  const y = layoutEnds(yAxisBottom, yAxisTop, yFontSize, innerHeight)
  const yTextsWidth = y.height > 0 ? y.height + yPadding : 0

  const left = padding + (isYRight ? 0 : yTextsWidth)
  const top = padding + titleHeight + (isXBelow ? 0 : xTextsHeight)
  const width = Math.max(0, innerWidth - yTextsWidth)
  const height = Math.max(0, innerHeight)
  const plotArea: QuadrantPlotArea = {
    left,
    top,
    width,
    height,
    quadrantWidth: Math.max(0, (width - QUADRANT_GAP) / 2),
    quadrantHeight: Math.max(0, (height - QUADRANT_GAP) / 2),
  }

  const xTextsCenterY = isXBelow ? top + height + xPadding + x.height / 2 : top - xPadding - x.height / 2
  const yTextsCenterX = isYRight ? left + width + yPadding + y.height / 2 : left - yPadding - y.height / 2
  const writeVerticalText = (label: typeof y.start, centerY: number) => {
    if (label.height === 0) return ''
    const size = yFontSize === xFontSize ? '' : ` font-size="${yFontSize}"`
    const transform = `translate(${formatNumber(yTextsCenterX)},${formatNumber(centerY)}) rotate(-90)`
    return `<g transform="${transform}"${size}>${writeLabelText(label, 0, 0, '')}</g>`
  }
  const textsSvg =
    writeLabelText(x.start, left + (x.end.height > 0 ? width / 4 : x.start.width / 2), xTextsCenterY, '') +
    writeLabelText(x.end, left + (3 * width) / 4, xTextsCenterY, '') +
    writeVerticalText(y.start, top + (y.end.height > 0 ? (3 * height) / 4 : height - y.start.width / 2)) +
    writeVerticalText(y.end, top + height / 4)
  return { plotArea, textsSvg }
}
