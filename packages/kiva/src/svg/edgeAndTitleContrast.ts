// Keeps edges and titles readable where they cross groups that the user has filled with a color.
import type { IconResolver } from '../contract/options.ts'
import { hasReadableContrast, parseColor } from '../drawing/colors.ts'
import type { LayoutNode } from '../layout/cluster/clusterLayoutTypes.ts'
import { formatNumber } from '../text/formatNumber.ts'
import type { LabelBlock } from '../text/measuredLabel.ts'
import { writeLabelText } from '../text/writeLabel.ts'
import { parsePathData, polylineCrossesBox } from './polyline.ts'
import { contrastInk, fillColorOf, opacityProduct } from './shapeAndTextStyles.ts'

export interface FilledRegion {
  box: readonly [left: number, top: number, right: number, bottom: number]
  /** Attributes of the group's outline, from `SplitStyle.shape`. */
  shape: string
  /** Fill of the group if the user chose none. Only set by diagram types that fill groups by default. */
  shade?: string | undefined
}

/** An edge on a group's border, or up to this many pixels inside, counts as outside of the group. */
const BORDER_TOLERANCE = 0.5

/**
 * Returns the smallest region that contains the whole edge, if any. Returns an empty string if parts of the edge need
 * different line colors, because no single color is readable everywhere. `lineStyle` is the user's style of the edge.
 */
export function findEnclosingRegion(
  d: string,
  points: readonly number[],
  regions: readonly FilledRegion[],
  lineStyle = '',
): FilledRegion | '' | undefined {
  if (regions.length === 0) return undefined
  const line = parsePathData(d)
  const all = [...line, ...points]
  const extent = (offset: 0 | 1) => {
    let [min, max] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
    for (let at = offset; at < all.length; at += 2) {
      if (all[at]! < min) min = all[at]!
      if (all[at]! > max) max = all[at]!
    }
    return [min, max] as const
  }
  const [left, right] = extent(0)
  const [top, bottom] = extent(1)

  const crossedInks = new Set<string | undefined>()
  let smallest: FilledRegion | undefined
  let smallestArea = Number.POSITIVE_INFINITY
  for (const region of regions) {
    const { box } = region
    // Most regions aren't near the edge, so skip them quickly.
    if (right < box[0] || left > box[2] || bottom < box[1] || top > box[3]) continue
    const [x0, y0, x1, y1] = box
    const inner = [
      x0 + BORDER_TOLERANCE,
      y0 + BORDER_TOLERANCE,
      x1 - BORDER_TOLERANCE,
      y1 - BORDER_TOLERANCE,
    ] as const
    if (!polylineCrossesBox(line, ...inner) && !hasPointInside(points, inner)) continue
    if (left < x0 || right > x1 || top < y0 || bottom > y1) {
      crossedInks.add(edgeInk(region, lineStyle))
      continue
    }
    const area = (x1 - x0) * (y1 - y0)
    if (area < smallestArea) {
      smallest = region
      smallestArea = area
    }
  }
  if (crossedInks.size === 0) return smallest
  const isOneInk =
    smallest !== undefined && crossedInks.size === 1 && crossedInks.has(edgeInk(smallest, lineStyle))
  return isOneInk ? smallest : ''
}

function hasPointInside(points: readonly number[], [x0, y0, x1, y1]: FilledRegion['box']): boolean {
  for (let at = 0; at < points.length; at += 2) {
    const [x, y] = [points[at]!, points[at + 1]!]
    if (x > x0 && x < x1 && y > y0 && y < y1) return true
  }
  return false
}

/**
 * Returns a readable line color for an edge in this region. An empty string means that the edge needs a casing
 * instead: a wider copy behind the line, in the background color. Undefined means that the usual color is readable.
 */
export function edgeInk(regionBehindEdge: FilledRegion | '' | undefined, lineStyle = ''): string | undefined {
  if (!regionBehindEdge) return regionBehindEdge
  const stroke = /[";]stroke:([^;]*)/.exec(lineStyle)?.[1]
  if (stroke === undefined) return regionInk(regionBehindEdge)
  return isReadableOnRegion(stroke, regionBehindEdge) ? undefined : ''
}

/** False if a color can't be parsed, or if the page is visible through it. */
function isReadableOnRegion(color: string, { shape }: FilledRegion): boolean {
  const fill = fillColorOf(shape) ?? ''
  const areOpaque = [color, fill].every(each => parseColor(each)?.[1] === 1) && opacityProduct(shape) === 1
  return areOpaque && hasReadableContrast(color, fill)
}

export function regionInk(regionBehindEdge: FilledRegion): string {
  return contrastInk(regionBehindEdge.shape) ?? ''
}

/** Replaces the page's background color in the attributes by the fill of the region. */
export function regionFillAttrs(pageFillAttrs: string, region: FilledRegion): string {
  const fill = fillColorOf(region.shape)?.trim()
  return fill === undefined
    ? pageFillAttrs
    : pageFillAttrs.replaceAll(' fill="var(--_bg)"', () => ` fill="${fill}"`)
}

export const PAGE_BACKGROUND_COLOR = 'var(--_bg)'

/** Writes the casing of an edge: a wider copy in the background color. `markers` must already have that color. */
export function writeEdgeStroke(pathData: string, markers: string, lineStyle = '', isThick = false): string {
  const declared = (name: string) => new RegExp(`[";]${name}:([^;]*);`).exec(lineStyle)?.[1]?.trim()
  const stroke = declared('stroke')
  if (stroke === 'none' || stroke === 'transparent') return ''
  const width = isThick ? '2.5' : declared('stroke-width')
  let [attrs, style] = ['', '']
  if (width !== undefined) {
    if (!/^[\d.]+(?:px)?$/.test(width)) style = `stroke-width:calc(${width} + 4px);`
    else if (Number.parseFloat(width) !== 1)
      attrs = ` stroke-width="${formatNumber(Number.parseFloat(width) + 4)}"`
  }
  for (const name of ['opacity', 'stroke-opacity']) {
    const value = declared(name)
    if (value !== undefined) style += `${name}:${value};`
  }
  if (style) attrs += ` style="${style}"`
  const body = `<path d="${pathData}"/>${markers.replaceAll(' class="kiva-marker"', '')}`
  return attrs ? `<g${attrs}>${body}</g>` : body
}

export function writeCasings(edgeOutlinesSvg: string): string {
  if (!edgeOutlinesSvg) return ''
  const attrs =
    'fill="none" stroke="var(--_bg)" stroke-width="5" stroke-linecap="round" stroke-linejoin="round" pointer-events="none"'
  return `<g class="kiva-casings" ${attrs}>${edgeOutlinesSvg}</g>`
}

const MIN_TITLE_GAP = 6

/**
 * Returns an x coordinate at which no edge crosses the group's title, if possible. `xsByRoundedY` comes from
 * `indexPointsByRow`.
 */
export function placeClusterTitleX(
  { x, y, w, h }: { x: number; y: number; w: number; h: number },
  titleWidth: number,
  xsByRoundedY: ReadonlyMap<number, readonly number[]>,
  padX: number,
): number {
  if (titleWidth === 0) return x
  const [left, right, half] = [x - w / 2, x + w / 2, titleWidth / 2]
  const candidates = [left + padX - 6 + half, x, right - padX + 6 - half]
  const points = xsByRoundedY.get(Math.round(y - h / 2))
  let best = candidates[0]!
  let bestGap = -1
  if (!points) return best
  for (const candidate of candidates) {
    let gap = Number.POSITIVE_INFINITY
    for (const point of points)
      if (point > left && point < right) gap = Math.min(gap, Math.abs(point - candidate) - half)
    if (gap >= MIN_TITLE_GAP) return candidate
    if (gap > bestGap + 0.5) {
      best = candidate
      bestGap = gap
    }
  }
  return findTitleXBetweenEdges(points, left, right, titleWidth) ?? best
}

/**
 * Returns the middle of the widest gap between two of the points at which edges cross the upper border of a group.
 * Returns undefined if the title doesn't fit there.
 */
export function findTitleXBetweenEdges(
  points: readonly number[],
  left: number,
  right: number,
  titleWidth: number,
): number | undefined {
  const crossings = points.filter(point => point > left && point < right).sort((a, b) => a - b)
  let [widest, middle] = [titleWidth + 2 * MIN_TITLE_GAP, undefined as number | undefined]
  for (let at = 1; at < crossings.length; at++) {
    const gap = crossings[at]! - crossings[at - 1]!
    if (gap >= widest) [widest, middle] = [gap, crossings[at]! - gap / 2]
  }
  return middle
}

const MAX_SHADE_DEPTH = 8

/**
 * Returns the visible color of a nested group. Each group has a half-transparent fill, so the colors of all outer
 * groups shine through.
 */
export function nestedGroupColor(nestingDepth: number): string {
  const share = formatNumber(100 * (1 - 0.5 ** Math.min(nestingDepth, MAX_SHADE_DEPTH)))
  return `color-mix(in srgb,var(--_a) ${share}%,var(--_bg))`
}

/**
 * Writes the title of a group with an outline in the background color, in case an edge crosses it. `dataId` must be
 * escaped. `fill` is the color that the user chose for the group.
 */
export function writeClusterTitle(
  label: LabelBlock,
  x: number,
  y: number,
  textAttrs: string,
  dataId: string,
  nodes: readonly Pick<LayoutNode, 'parent'>[],
  index: number,
  icons?: IconResolver,
  fill?: string,
): string {
  let depth = 1
  for (let at = nodes[index]!.parent; at >= 0 && depth < MAX_SHADE_DEPTH; at = nodes[at]!.parent) depth++
  const text = writeTextWithHalo(label, x, y, textAttrs, fill ?? nestedGroupColor(depth), icons)
  return `<g class="kiva-cluster-title" data-id="${dataId}">${text}</g>`
}

/** Attributes for the halo of a text: a wider copy behind the text, in the color of the background. */
export const textHaloAttrs = (backgroundColor: string) =>
  ` fill="none" stroke="${backgroundColor}" stroke-width="5" stroke-linejoin="round"`

/** `halo` is the color of the background behind the text. */
export function writeTextWithHalo(
  label: LabelBlock,
  x: number,
  y: number,
  textAttrs: string,
  halo: string,
  icons?: IconResolver,
): string {
  return (
    writeLabelText(label, x, y, textHaloAttrs(halo), icons) + writeLabelText(label, x, y, textAttrs, icons)
  )
}
