// The points of a quadrant chart and their names as SVG.
import type { TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { classListSuffix, decodeAndEscape } from '../../drawing/escape.ts'
import type { Box } from '../../layout/boxes.ts'
import { splitStyle } from '../../svg/style.ts'
import { rewrapLabel } from '../../text/fitLabel.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { PointStyle, QuadrantModel } from './model.ts'
import { type Matrix, type PlacedPoint, placeLabels } from './placeLabels.ts'
import type { QuadrantSettings } from './settings.ts'

const MOST_RADIUS = 2000
const MOST_STROKE = 400
/** Of names that find no place in one line, in letters. */
const WRAPPED_WIDTH = 8

interface DrawnPoint extends PlacedPoint {
  circle: string
}

export function placePoints(
  model: QuadrantModel,
  matrix: Matrix,
  { pointRadius, pointSize }: QuadrantSettings,
  measurer: TextMeasurer,
): DrawnPoint[] {
  const points: DrawnPoint[] = []
  for (const point of model.points) {
    if (!(point.x >= 0 && point.x <= 1 && point.y >= 0 && point.y <= 1)) continue
    const style = { ...model.classes.get(point.className), ...point }
    const radius = Math.min(style.radius ?? pointRadius, MOST_RADIUS)
    const stroke = Math.min(Number.parseInt(style.strokeWidth ?? '0', 10), MOST_STROKE)
    const cx = matrix.left + point.x * matrix.width
    const cy = matrix.top + (1 - point.y) * matrix.height
    const isMarkdown = point.text.type === 'markdown'
    const layout = (limit: number) =>
      layoutLabel(point.text.text, isMarkdown, measurer, pointSize, Math.max(limit, 40))
    const place = `cx="${formatNumber(cx)}" cy="${formatNumber(cy)}" r="${formatNumber(radius)}"`
    const names = `class="kiva-point${classListSuffix(point.className)}" data-id="${decodeAndEscape(point.text.text)}"`
    const circle = `<circle ${names} ${place}${styleAttrs(style)}/>`
    const label = rewrapLabel(layout(matrix.width), measurer, Math.max(matrix.width, 40))
    points.push({
      cx,
      cy,
      circle,
      reach: radius + stroke / 2,
      label,
      wrapped: () => layout(Math.min(WRAPPED_WIDTH * pointSize, 0.6 * label.width)),
    })
  }
  return points
}

export function writePoints(
  points: readonly DrawnPoint[],
  matrix: Matrix,
  texts: readonly Box[],
  { pointSize, pointPadding }: QuadrantSettings,
): string {
  if (points.length === 0) return ''
  const labels = placeLabels(points, matrix, texts, pointPadding).map(({ label, x, y }) =>
    writeLabelText(label, x, y, ' class="kiva-label"'),
  )
  // The first point lies on top.
  const circles = points.map(point => point.circle).reverse()
  return (
    `<g class="kiva-points" fill="${seriesColor(0)}">${circles.join('')}</g>` +
    `<g class="kiva-point-labels" font-size="${pointSize}">${labels.join('')}</g>`
  )
}

function styleAttrs({ color, strokeColor, strokeWidth }: PointStyle): string {
  const declarations: string[] = []
  if (color) declarations.push(`fill:${withHash(color)}`)
  if (strokeWidth && strokeColor) declarations.push(`stroke:${withHash(strokeColor)}`)
  if (strokeWidth) declarations.push(`stroke-width:${strokeWidth}`)
  const stroke = strokeWidth && !strokeColor ? ` stroke="${seriesColor(0)}"` : ''
  return stroke + splitStyle(declarations).shape
}

const withHash = (color: string) => (color.startsWith('#') ? color : `#${color}`)
