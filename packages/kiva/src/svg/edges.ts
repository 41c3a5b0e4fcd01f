// What stands at and beside the routes of a layout: markers, loops and labels.
import type { IconResolver } from '../contract/options.ts'
import { decodeAndEscape } from '../drawing/escape.ts'
import type { LayoutLink, NodeSide } from '../layout/cluster/records.ts'
import { formatSvgNumbers, rectElement } from '../shapes/outlines.ts'
import type { LabelBlock } from '../text/label.ts'
import { writeLabelText } from '../text/writeLabel.ts'
import type { EdgePath } from './edgePath.ts'
import type { Background } from './style.ts'

const MARKER_LENGTHS = new Map([
  ['arrow_point', 7],
  ['arrow_circle', 8],
  ['arrow_cross', 4],
])

/** How much of an edge a marker takes. */
export function markerLength(markerType: string | undefined): number {
  return MARKER_LENGTHS.get(markerType ?? '') ?? 0
}

/** The straight run between a marker and the first bend. */
export const MARKER_TO_BEND_DISTANCE = 6

/** The longest marker on each side of a node, so that all edges there begin their bends at one distance. */
export interface MarkerInsets {
  add(node: number, side: NodeSide | -1, marker: string | undefined): void
  of(node: number, side: NodeSide | -1): number
}

export function createMarkerInsets(): MarkerInsets {
  const insets = new Map<number, number>()
  return {
    add(node, side, marker) {
      const length = markerLength(marker)
      const key = node * 4 + side
      if (side >= 0 && length > 0)
        insets.set(key, Math.max(insets.get(key) ?? 0, length + MARKER_TO_BEND_DISTANCE))
    },
    of: (node, side) => (side < 0 ? 0 : (insets.get(node * 4 + side) ?? 0)),
  }
}

/** (dx, dy) is the unit direction in which the marker points. `fill` and `stroke` are written as they are. */
export function writeMarker(
  marker: string | undefined,
  x: number,
  y: number,
  dx: number,
  dy: number,
  fill: string,
  stroke = 'none',
): string {
  const ink = ` fill="${fill}" stroke="${stroke}"`
  if (marker === 'arrow_point') {
    const [baseX, baseY] = [x - 8 * dx, y - 8 * dy]
    const [acrossX, acrossY] = [-3.36 * dy, 3.36 * dx]
    const d = formatSvgNumbers`M${x},${y}L${baseX + acrossX},${baseY + acrossY}L${baseX - acrossX},${baseY - acrossY}Z`
    return `<path class="kiva-marker" d="${d}"${ink}/>`
  }
  const [cx, cy] = [x - 4 * dx, y - 4 * dy]
  if (marker === 'arrow_circle')
    return `<circle class="kiva-marker" ${formatSvgNumbers`cx="${cx}" cy="${cy}"`} r="3.5"${ink}/>`
  if (marker !== 'arrow_cross') return ''
  const [ax, ay] = [3.5 * (dx - dy), 3.5 * (dx + dy)]
  const [bx, by] = [3.5 * (dx + dy), 3.5 * (dy - dx)]
  const d = formatSvgNumbers`M${cx - ax},${cy - ay}L${cx + ax},${cy + ay}M${cx - bx},${cy - by}L${cx + bx},${cy + by}`
  return `<path class="kiva-marker" d="${d}"/>`
}

/** The `loop`-th edge from a node to itself. Writes the place of its label into `edge`. */
export function routeSelfLoop(
  { x, y }: { x: number; y: number },
  width: number,
  height: number,
  loop: number,
  sideways: boolean,
  reach: number,
  endInset: number,
  edge: LayoutLink,
  /** From the node's box to its outline, so far along the side. */
  outlineInsetAt: (along: number) => number = () => 0,
): EdgePath {
  const halfFootWidth = Math.min((sideways ? width : height) / 2 - 4, 8 + 6 * loop)
  const distance = reach + 8 * loop
  const length = Math.hypot(distance, halfFootWidth) || 1
  /** `away` from the node's side, `along` it. */
  const pointAt = (away: number, along: number): [number, number] =>
    sideways ? [x + along, y + height / 2 + away] : [x + width / 2 + away, y + along]
  const [start, end] = [-outlineInsetAt(-halfFootWidth), -outlineInsetAt(halfFootWidth)]
  const [sx, sy] = pointAt(start, -halfFootWidth)
  const [ex, ey] = pointAt(end, halfFootWidth)
  // Wherever it begins, the curve is seen to reach equally far.
  const controlDistance = distance - (start + end) / 6
  const [x1, y1] = pointAt(controlDistance, -2 * halfFootWidth)
  const [x2, y2] = pointAt(controlDistance, 2 * halfFootWidth)
  const [x3, y3] = pointAt(
    end + (endInset * distance) / length,
    halfFootWidth + (endInset * halfFootWidth) / length,
  )
  edge.labelX = sideways ? x : x + width / 2 + distance + 4 + edge.labelW / 2
  edge.labelY = sideways ? y + height / 2 + distance + 4 + edge.labelH / 2 : y
  const [edx, edy] = [-distance / length, -halfFootWidth / length]
  return {
    d: formatSvgNumbers`M${sx},${sy}C${x1},${y1} ${x2},${y2} ${x3},${y3}`,
    sx,
    sy,
    sdx: sideways ? 0 : -1,
    sdy: sideways ? -1 : 0,
    ex,
    ey,
    edx: sideways ? edy : edx,
    edy: sideways ? edx : edy,
  }
}

/** The plate behind the label has the page's colour, or that of the group that it stands in. */
export function writeEdgeLabel(
  edgeId: string,
  label: LabelBlock,
  x: number,
  y: number,
  textAttrs: string,
  icons?: IconResolver,
  background?: Background,
): string {
  const [w, h] = [label.width + 8, label.height]
  const backgroundRect = rectElement(
    x - w / 2,
    y - h / 2,
    w,
    h,
    ` rx="3" fill="${background?.fill ?? 'var(--_bg)'}"`,
  )
  const ink = background?.ink ? ` fill="${background.ink}"` : ''
  const text = writeLabelText(label, x, y, ink + textAttrs, icons)
  return `<g class="kiva-edge-label" data-id="${decodeAndEscape(edgeId)}">${backgroundRect}${text}</g>`
}
