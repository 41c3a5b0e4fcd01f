// Writes the points of a quadrant chart and their names.
import type { TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { classListSuffix, decodeAndEscape } from '../../drawing/escapeXml.ts'
import type { BoundingBox } from '../../layout/boxes.ts'
import { splitStyle } from '../../svg/shapeAndTextStyles.ts'
import { rewrapLabel } from '../../text/fitTextToWidth.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { type PlacedQuadrantPoint, placePointLabels, type QuadrantPlotArea } from './placePointLabels.ts'
import type { QuadrantModel, QuadrantPointStyle } from './quadrantModel.ts'
import type { QuadrantSettings } from './settings.ts'

/**
 * Upper limits for the two sizes that determine how much room a point's circle takes, whatever the
 * text or the settings ask for.
 */
const MAX_RADIUS = 2000
const MAX_STROKE_WIDTH = 400
/** Maximum width of names that are wrapped to find a better position, as a multiple of the font size. */
const WRAPPED_WIDTH = 8

/**
 * A point that is ready for label placement, together with its finished SVG element. `writePoints`
 * only has to join these elements.
 */
interface DrawnPoint extends PlacedQuadrantPoint {
  circle: string
}

/**
 * Converts positions from 0 to 1 into drawing coordinates and lays out each name once. The result
 * keeps the order of the model but can be shorter, as points outside of the chart are dropped.
 */
export function placePoints(
  model: QuadrantModel,
  plotArea: QuadrantPlotArea,
  { pointRadius, pointFontSize }: QuadrantSettings,
  measurer: TextMeasurer,
): DrawnPoint[] {
  const points: DrawnPoint[] = []
  for (const point of model.points) {
    // The condition is negated as a whole so that NaN is dropped too: every comparison with NaN is
    // false, so a test for "below 0 or above 1" would let it through.
    if (!(point.x >= 0 && point.x <= 1 && point.y >= 0 && point.y <= 1)) continue
    // The point is spread last, so its own styles win over those of its class. A property that is
    // present but undefined would win as well.
    const style = { ...model.classes.get(point.className), ...point }
    const radius = Math.min(style.radius ?? pointRadius, MAX_RADIUS)
    // Reads the leading integer, so "3px" counts as 3, and a missing width counts as 0. Half of it
    // lies outside of the radius, which is why `outerRadius` adds `stroke / 2`.
    const stroke = Math.min(Number.parseInt(style.strokeWidth ?? '0', 10), MAX_STROKE_WIDTH)
    const cx = plotArea.left + point.x * plotArea.width
    // In SVG, y grows downwards, so the value is flipped. With a top of 50 and a height of 200, a
    // y of 0.75 is drawn at 50 + 0.25 * 200 = 100.
    const cy = plotArea.top + (1 - point.y) * plotArea.height
    const isMarkdown = point.text.type === 'markdown'
    const layoutName = (limit: number) =>
      layoutLabel(point.text.text, isMarkdown, measurer, pointFontSize, Math.max(limit, 40))
    const circleAttrs = `cx="${formatNumber(cx)}" cy="${formatNumber(cy)}" r="${formatNumber(radius)}"`
    const identityAttrs = `class="kiva-point${classListSuffix(point.className)}" data-id="${decodeAndEscape(point.text.text)}"`
    const circle = `<circle ${identityAttrs} ${circleAttrs}${styleAttrs(style)}/>`
    const label = rewrapLabel(layoutName(plotArea.width), measurer, Math.max(plotArea.width, 40))
    points.push({
      cx,
      cy,
      circle,
      outerRadius: radius + stroke / 2,
      label,
      // A function, so that the second layout is only done on request. With a font size of 12 and
      // a name 120 wide, the limit is min(96, 72) = 72. For a name 50 wide it would be 30, which
      // `layoutName` raises to 40.
      layoutWrapped: () => layoutName(Math.min(WRAPPED_WIDTH * pointFontSize, 0.6 * label.width)),
    })
  }
  return points
}

export function writePoints(
  points: readonly DrawnPoint[],
  plotArea: QuadrantPlotArea,
  texts: readonly BoundingBox[],
  { pointFontSize, pointPadding }: QuadrantSettings,
): string {
  if (points.length === 0) return ''
  const labels = placePointLabels(points, plotArea, texts, pointPadding).map(({ label, x, y }) =>
    writeLabelText(label, x, y, ' class="kiva-label"'),
  )
  // The first point is drawn last, so that it is on top.
  const circles = points.map(point => point.circle).reverse()
  // The labels come after all circles, so no circle can cover a name.
  return (
    `<g class="kiva-points" fill="${seriesColor(0)}">${circles.join('')}</g>` +
    `<g class="kiva-point-labels" font-size="${pointFontSize}">${labels.join('')}</g>`
  )
}

/**
 * A stroke color without a width has no effect. A width without a color gets the color of the
 * series, written as an attribute instead of a style declaration.
 */
function styleAttrs({ color, strokeColor, strokeWidth }: QuadrantPointStyle): string {
  const declarations: string[] = []
  if (color) declarations.push(`fill:${withHash(color)}`)
  if (strokeWidth && strokeColor) declarations.push(`stroke:${withHash(strokeColor)}`)
  if (strokeWidth) declarations.push(`stroke-width:${strokeWidth}`)
  const stroke = strokeWidth && !strokeColor ? ` stroke="${seriesColor(0)}"` : ''
  return stroke + splitStyle(declarations).shape
}

const withHash = (color: string) => (color.startsWith('#') ? color : `#${color}`)
