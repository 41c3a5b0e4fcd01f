// Four quadrants with texts at their edges, and named points in them.
import type { DiagramConfig, Drawing, RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { boxAround, coveredArea } from '../../layout/boxes.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { rewrapLabel } from '../../text/fitLabel.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { QuadrantModel, QuadrantText } from './model.ts'
import type { Matrix } from './placeLabels.ts'
import { type QuadrantSettings, quadrantSettings } from './settings.ts'
import { placePoints, writePoints } from './writePoints.ts'

/** Between the quadrants. */
const GAP = 4
const LEAST_TEXT_WIDTH = 40
/** So far a quadrant's name moves down at a time, until no point lies on it. */
const ROW = 4

export function renderQuadrant(model: QuadrantModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize } = basics
  const settings = quadrantSettings(config, options, basics)
  const { width, height, padding, titlePadding } = settings
  const title = layoutBoldLabel(
    model.title,
    measurer,
    settings.titleSize,
    Math.max(width - 2 * padding, LEAST_TEXT_WIDTH),
  )
  const titleRoom = title.height > 0 ? title.height + titlePadding : 0
  const { matrix, written: axisTexts } = layoutAxes(model, settings, titleRoom, measurer)

  const points = placePoints(model, matrix, settings, measurer)
  const pointBoxes = points.map(({ cx, cy, reach }) => boxAround(cx, cy, reach, reach))
  const nameRows = points.map(({ cx, cy, reach }) => {
    const half = Math.max(reach, 0.6 * settings.pointSize)
    return boxAround(cx, Math.max(cy, matrix.top + half), reach, half)
  })
  const ownSize = (size: number, around: number) => (size === around ? '' : ` font-size="${size}"`)
  const quadrants = model.quadrants.map((text, slot) => {
    const { quadrantWidth: w, quadrantHeight: h } = matrix
    const x = slot === 0 || slot === 3 ? matrix.left + matrix.width - w : matrix.left
    const y = slot < 2 ? matrix.top : matrix.top + matrix.height - h
    // A word that is wider than its quadrant would lie on the next one's name, or outside.
    const name = layoutText(text, measurer, settings.quadrantSize, w - 16)
    const label = rewrapLabel(name, measurer, Math.max(w, LEAST_TEXT_WIDTH))
    const boxAt = (middle: number) => boxAround(x + w / 2, middle, label.width / 2, label.height / 2)
    const highest = y + settings.textTop + label.height / 2
    const lowest = y + h - label.height / 2
    let free = highest
    // Once it gives way, it leaves room for the names beside the points, too.
    if (coveredArea(boxAt(highest), pointBoxes) > 0)
      while (free <= lowest && coveredArea(boxAt(free), nameRows) > 0) free += ROW
    const cy = model.points.length > 0 ? (free <= lowest ? free : highest) : y + h / 2
    const attrs = ` class="kiva-label" fill="var(--_fg)" stroke="none"${ownSize(settings.quadrantSize, fontSize)}`
    const place = `x="${formatNumber(x)}" y="${formatNumber(y)}" width="${formatNumber(w)}" height="${formatNumber(h)}"`
    return {
      box: boxAt(cy),
      svg:
        `<g class="kiva-quadrant" data-id="${slot + 1}"><rect ${place} style="rx:var(--_r)"/>` +
        `${writeLabelText(label, x + w / 2, cy, attrs)}</g>`,
    }
  })
  const titleAttrs = ` class="kiva-title" font-weight="var(--_tw)"${ownSize(settings.titleSize, fontSize)}`
  const content =
    writeLabelText(title, width / 2, titlePadding / 2 + title.height / 2, titleAttrs) +
    `<g class="kiva-quadrants" fill="var(--_s)" stroke="var(--_b)">${quadrants.map(each => each.svg).join('')}</g>` +
    (axisTexts &&
      `<g class="kiva-axis-labels" font-size="${settings.xSize}" fill="var(--_m)">${axisTexts}</g>`) +
    writePoints(
      points,
      matrix,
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

function layoutText(text: QuadrantText | undefined, measurer: TextMeasurer, size: number, maxWidth: number) {
  const isMarkdown = text?.type === 'markdown'
  return layoutLabel(text?.text, isMarkdown, measurer, size, Math.max(maxWidth, LEAST_TEXT_WIDTH))
}

/** The texts at the ends of both axes, and the room that they leave. */
function layoutAxes(
  model: QuadrantModel,
  settings: QuadrantSettings,
  titleRoom: number,
  measurer: TextMeasurer,
): { matrix: Matrix; written: string } {
  const { xAxisLeft, xAxisRight, yAxisBottom, yAxisTop } = model
  const { padding, xPadding, yPadding, xSize, ySize, isYRight } = settings
  // Each of two texts has a half of the side.
  const layoutEnds = (
    first: QuadrantText | undefined,
    second: QuadrantText | undefined,
    size: number,
    side: number,
  ) => {
    const start = layoutText(first, measurer, size, second ? side / 2 - 16 : side)
    const end = layoutText(second, measurer, size, side / 2 - 16)
    return { start, end, height: Math.max(start.height, end.height) }
  }
  const isXBelow = settings.isXBelow || model.points.length > 0
  const innerWidth = settings.width - 2 * padding
  const x = layoutEnds(xAxisLeft, xAxisRight, xSize, innerWidth)
  const xRoom = x.height > 0 ? x.height + xPadding : 0
  const innerHeight = settings.height - 2 * padding - titleRoom - xRoom
  const y = layoutEnds(yAxisBottom, yAxisTop, ySize, innerHeight)
  const yRoom = y.height > 0 ? y.height + yPadding : 0

  const left = padding + (isYRight ? 0 : yRoom)
  const top = padding + titleRoom + (isXBelow ? 0 : xRoom)
  const width = Math.max(0, innerWidth - yRoom)
  const height = Math.max(0, innerHeight)
  const matrix: Matrix = {
    left,
    top,
    width,
    height,
    quadrantWidth: Math.max(0, (width - GAP) / 2),
    quadrantHeight: Math.max(0, (height - GAP) / 2),
  }

  const xMiddle = isXBelow ? top + height + xPadding + x.height / 2 : top - xPadding - x.height / 2
  const yMiddle = isYRight ? left + width + yPadding + y.height / 2 : left - yPadding - y.height / 2
  const upright = (label: typeof y.start, middle: number) => {
    if (label.height === 0) return ''
    const size = ySize === xSize ? '' : ` font-size="${ySize}"`
    const move = `translate(${formatNumber(yMiddle)},${formatNumber(middle)}) rotate(-90)`
    return `<g transform="${move}"${size}>${writeLabelText(label, 0, 0, '')}</g>`
  }
  const written =
    writeLabelText(x.start, left + (x.end.height > 0 ? width / 4 : x.start.width / 2), xMiddle, '') +
    writeLabelText(x.end, left + (3 * width) / 4, xMiddle, '') +
    upright(y.start, top + (y.end.height > 0 ? (3 * height) / 4 : height - y.start.width / 2)) +
    upright(y.end, top + height / 4)
  return { matrix, written }
}
