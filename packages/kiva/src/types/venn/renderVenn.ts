// Draws a venn diagram. Labels are placed where their areas have the most space.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { layoutTitledDrawing, writeSvgRoot } from '../../svg/root.ts'
import { contrastInk, isFillSolid, type SplitStyle } from '../../svg/shapeAndTextStyles.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutLabel, layoutTitleAbove } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { keepLabelsApart } from './keepLabelsApart.ts'
import { type Circle, layoutVennCircles, type VennCircle } from './layoutVennCircles.ts'
import { createVennRegions, createVennStyleResolver, type LabeledVennRegion } from './regions.ts'
import { stripQuotes, type VennModel } from './vennModel.ts'
import { vennOverlapPath } from './vennOverlapPath.ts'

/** Radius of the largest circle, before the circles are enlarged for their labels. */
const RADIUS = 100
const MAX_GROWTH = 1.6
const LABEL_CLEARANCE = 4
/** Maximum width of a label, as a multiple of the distance from its position to the nearest circle. */
const WRAP_FACTOR = 1.8
/**
 * Keeps labels from being wrapped very narrowly where the margin is small or negative.
 */
const MIN_WRAP_WIDTH = 72
const TITLE_GAP = 12

/**
 * Circles and label spots stay in layout units until `toDrawingCircle` converts them, whereas text
 * is measured in drawing units from the start. The order of steps matters: the scale is derived
 * from unwrapped texts, wrapping needs the scale, and the bounds need the final text sizes and
 * spots.
 */
export function renderVenn(model: VennModel, options: RenderOptions): SvgDrawing {
  const { measurer, fontSize, padding } = resolveDrawingSettings(options)
  const circles = layoutVennCircles(model.subsets, model.unsized)
  const resolveStyle = createVennStyleResolver(model)
  const regions = createVennRegions(model, circles, resolveStyle, fontSize, measurer)
  const scale = scaleFor(circles, regions)
  for (const region of regions) {
    // With a margin of 60 after scaling, the limit is 108. With 30 it would be 54, so 72 is used.
    const limit = Math.max(region.spot.margin * scale * WRAP_FACTOR, MIN_WRAP_WIDTH)
    for (const line of region.lines)
      if (line.block.width > limit)
        line.block = layoutLabel(line.text, false, measurer, line.size, limit, line.bits)
  }

  keepLabelsApart(regions, circles, region => {
    // Sizes are divided by the scale, because the spots are in layout units.
    const { w, h } = textSizeOf(region)
    return { w: w / scale, h: h / scale }
  })
  const bounds = boundsOf(circles, regions, scale)
  const title = layoutTitleAbove(
    bounds.right - bounds.left,
    stripQuotes(model.title ?? ''),
    measurer,
    fontSize,
  )
  const frame = layoutTitledDrawing(title, TITLE_GAP, padding, bounds)
  const { width, height } = frame
  const toDrawingCircle = ({ x, y, r }: Circle): Circle => ({
    x: x * scale + frame.translateX,
    y: y * scale + frame.translateY,
    r: r * scale,
  })

  const setsSvg = circles.map((circle, index) => {
    const { x, y, r } = toDrawingCircle(circle)
    const color = seriesColor(index)
    const geometryAttrs = `cx="${formatNumber(x)}" cy="${formatNumber(y)}" r="${formatNumber(r)}"`
    // The user's style comes as a `style` attribute, whose declarations take precedence over these
    // presentation attributes.
    const attrs = `fill="${color}" fill-opacity="0.2" stroke="${color}"${resolveStyle(circle.id).shape}`
    return `<circle class="kiva-venn-set" data-id="${decodeAndEscape(circle.id)}" ${geometryAttrs} ${attrs}/>`
  })
  const overlapsSvg = regions.map(({ sets: ids, inside, style }) => {
    // A union without shape styles gets no path of its own, since its circles already show it. The
    // path is also empty if the circles have no common area.
    const path = ids.length > 1 && style.shape ? vennOverlapPath(inside.map(toDrawingCircle)) : ''
    const id = decodeAndEscape(ids.join('|'))
    return path && `<path class="kiva-venn-overlap" data-id="${id}" d="${path}" fill="none"${style.shape}/>`
  })
  // Sets are transparent, unless their style contains a fill opacity.
  const opaqueAreas = [
    ...circles
      .map(({ id }) => ({ sets: [id], style: resolveStyle(id) }))
      .filter(({ style }) => style.shape.includes('fill-opacity:')),
    ...regions.filter(({ sets: ids }) => ids.length > 1),
  ].filter(({ style }) => isFillSolid(style.shape))
  const labelsSvg = regions.map(region => {
    const { x, y } = toDrawingCircle({ ...region.spot, r: 0 })
    return writeRegionTexts(region, x, y, fontSize, backgroundStyle(region, opaqueAreas), resolveStyle)
  })
  const wrapInGroup = (name: string, parts: readonly string[]) => {
    const content = parts.join('')
    return content && `<g class="${name}">${content}</g>`
  }
  // SVG paints later elements over earlier ones, so styled overlaps cover the circles, and labels
  // lie on top. `opaqueAreas` lists circles before unions to match this order.
  const content =
    frame.titleSvg +
    `<g class="kiva-venn-sets">${setsSvg.join('')}</g>` +
    wrapInGroup('kiva-venn-overlaps', overlapsSvg) +
    wrapInGroup('kiva-venn-labels', labelsSvg)
  return {
    svg: writeSvgRoot('venn', width, height, fontSize, options, {}, content),
    width,
    height,
    links: [],
  }
}

/**
 * Lines are stacked, so the widest one sets the width and the heights add up. Without lines both
 * are 0.
 */
const textSizeOf = ({ lines }: LabeledVennRegion) => ({
  w: lines.reduce((max, { block }) => Math.max(max, block.width), 0),
  h: lines.reduce((sum, { block }) => sum + block.height, 0),
})

/** Returns the scale of the drawing. The circles are enlarged until all labels fit, but at most by `MAX_GROWTH`. */
function scaleFor(circles: readonly VennCircle[], regions: readonly LabeledVennRegion[]): number {
  const largest = circles.reduce((max, { r }) => Math.max(max, r), 0)
  // Without circles, or if all radii are 0, a scale of 1 avoids a division by zero.
  const scale = largest > 0 ? RADIUS / largest : 1
  let growth = 1
  for (const region of regions) {
    const { margin } = region.spot
    // Enlarging can't create space where the margin is zero or negative. The negated test skips
    // NaN as well.
    if (!(margin > 0)) continue
    const { w, h } = textSizeOf(region)
    // Half the diagonal is the radius of a circle around the text. A text of 120 by 50 needs 65 +
    // 4 = 69, so a scaled margin of 50 requires a growth of 1.38. A margin of 40 would require
    // 1.725, which is cut to 1.6.
    const needed = (Math.hypot(w, h) / 2 + LABEL_CLEARANCE) / (margin * scale)
    growth = Math.max(growth, Math.min(needed, MAX_GROWTH))
  }
  return scale * growth
}

function boundsOf(circles: readonly VennCircle[], regions: readonly LabeledVennRegion[], scale: number) {
  // Without circles the infinite starting values would remain.
  if (circles.length === 0) return { left: 0, right: 0, top: 0, bottom: 0 }
  const bounds = { left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity }
  const include = (x: number, y: number, halfWidth: number, halfHeight: number) => {
    bounds.left = Math.min(bounds.left, x - halfWidth)
    bounds.right = Math.max(bounds.right, x + halfWidth)
    bounds.top = Math.min(bounds.top, y - halfHeight)
    bounds.bottom = Math.max(bounds.bottom, y + halfHeight)
  }
  for (const { x, y, r } of circles) include(x * scale, y * scale, r * scale, r * scale)
  for (const region of regions) {
    const { w, h } = textSizeOf(region)
    // Labels may extend beyond the circles. Their spots have to be scaled, but their sizes are
    // already in drawing units.
    include(region.spot.x * scale, region.spot.y * scale, w / 2, h / 2)
  }
  return bounds
}

/**
 * Returns the style of the opaque area behind the labels of a region, or an empty string if there is none.
 * `opaqueAreas` contains all opaque areas, from back to front.
 */
function backgroundStyle(
  { sets, hasLabelsAcrossCircles }: LabeledVennRegion,
  opaqueAreas: readonly Pick<LabeledVennRegion, 'sets' | 'style'>[],
): string {
  if (hasLabelsAcrossCircles) return ''
  const setIds = new Set(sets)
  // An area covers the region if all its sets belong to the region: an opaque A lies behind the
  // label of A,B, but an opaque A,B doesn't lie behind that of A. The last match is the topmost.
  return opaqueAreas.findLast(other => other.sets.every(id => setIds.has(id)))?.style.shape ?? ''
}

function writeRegionTexts(
  { sets, lines, style }: LabeledVennRegion,
  x: number,
  y: number,
  fontSize: number,
  background: string,
  resolveStyle: (key: string) => SplitStyle,
): string {
  if (lines.length === 0) return ''
  // Centres the stack on `y`. With heights of 20 and 16 and `y` = 100, it starts at 82, and the
  // lines have their middles at 92 and 110.
  let top = y - lines.reduce((sum, { block }) => sum + block.height, 0) / 2
  const texts = lines.map(({ id, size, block }) => {
    const ownStyle = id === undefined ? style : resolveStyle(id)
    const textStyle = isFillSolid(background) ? ownStyle.text : ownStyle.textOutside
    const ink = contrastInk(background, textStyle)
    const fill = ink ? ` fill="${ink}"` : ''
    // Notes fall back to a fill of their own if `contrastInk` returns no colour.
    const attrs =
      id === undefined
        ? ` class="kiva-label"${size === fontSize ? '' : ` font-size="${size}"`}${fill}`
        : ` class="kiva-venn-text" data-id="${decodeAndEscape(id)}" font-size="${size}"${fill || ' fill="var(--_m)"'}`
    const middle = top + block.height / 2
    top += block.height
    return writeLabelText(block, x, middle, attrs + textStyle)
  })
  return `<g class="kiva-venn-region" data-id="${decodeAndEscape(sets.join('|'))}">${texts.join('')}</g>`
}
