// Draws the markers, self-loops and labels of edges.
import type { IconResolver } from '../contract/options.ts'
import { decodeAndEscape } from '../drawing/escapeXml.ts'
import type { ClockwiseSideIndex, LayoutLink } from '../layout/cluster/clusterLayoutTypes.ts'
import { formatSvgNumbers, rectElement } from '../shapes/shapeSvgElements.ts'
import type { LabelBlock } from '../text/measuredLabel.ts'
import { writeLabelText } from '../text/writeLabel.ts'
import type { EdgePath } from './edgePath.ts'
import type { Background } from './shapeAndTextStyles.ts'

const MARKER_LENGTHS = new Map([
  ['arrow_point', 7],
  ['arrow_circle', 8],
  ['arrow_cross', 4],
])

/** The length by which a marker shortens its edge. */
export function markerLength(markerType: string | undefined): number {
  return MARKER_LENGTHS.get(markerType ?? '') ?? 0
}

const MARKER_KINDS = [...MARKER_LENGTHS.keys()]

/** Returns the number of a marker in `LineMarkers`. */
export const markerKind = (markerType: string) => MARKER_KINDS.indexOf(markerType) + 1

/** Length of the straight line between a marker and the first bend. */
export const MARKER_TO_BEND_DISTANCE = 6

/**
 * The space that the longest marker on each side of a node needs. All edges on that side ask for the same space, so that
 * their bends line up. An edge with little room before its next point gets less.
 */
export interface MarkerInsets {
  add(node: number, side: ClockwiseSideIndex | -1, marker: string | undefined): void
  of(node: number, side: ClockwiseSideIndex | -1): number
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

/** Draws a marker that points in the direction of the unit vector (`dx`, `dy`). Doesn't escape `fill` and `stroke`. */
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

/**
 * Draws an edge from a node to itself, and sets the label's position in `edge`. `loop` is the number of loops that the
 * node already has.
 */
export function routeSelfLoop(
  { x, y }: { x: number; y: number },
  width: number,
  height: number,
  loop: number,
  isBelow: boolean,
  reach: number,
  endInset: number,
  edge: LayoutLink,
  /**
   * Returns the distance from the side of the node's box to its outline, `along` pixels from the middle of the side.
   */
  outlineInsetAt: (along: number) => number = () => 0,
): EdgePath {
  const halfFootWidth = Math.min((isBelow ? width : height) / 2 - 4, 8 + 6 * loop)
  const distance = reach + 8 * loop
  const length = Math.hypot(distance, halfFootWidth) || 1
  /** Returns the point that is `away` pixels from the node's side and `along` pixels from the middle of that side. */
  const pointAt = (away: number, along: number): [number, number] =>
    isBelow ? [x + along, y + height / 2 + away] : [x + width / 2 + away, y + along]
  const [start, end] = [-outlineInsetAt(-halfFootWidth), -outlineInsetAt(halfFootWidth)]
  const [sx, sy] = pointAt(start, -halfFootWidth)
  const [ex, ey] = pointAt(end, halfFootWidth)
  // Compensate for outlines that are inside of the node's box, so that loops reach equally far for all shapes.
  const controlDistance = distance - (start + end) / 6
  const [x1, y1] = pointAt(controlDistance, -2 * halfFootWidth)
  const [x2, y2] = pointAt(controlDistance, 2 * halfFootWidth)
  const [x3, y3] = pointAt(
    end + (endInset * distance) / length,
    halfFootWidth + (endInset * halfFootWidth) / length,
  )
  edge.labelX = isBelow ? x : x + width / 2 + distance + 4 + edge.labelW / 2
  edge.labelY = isBelow ? y + height / 2 + distance + 4 + edge.labelH / 2 : y
  const [edx, edy] = [-distance / length, -halfFootWidth / length]
  return {
    d: formatSvgNumbers`M${sx},${sy}C${x1},${y1} ${x2},${y2} ${x3},${y3}`,
    sx,
    sy,
    sdx: isBelow ? 0 : -1,
    sdy: isBelow ? -1 : 0,
    ex,
    ey,
    edx: isBelow ? edy : edx,
    edy: isBelow ? edx : edy,
  }
}

/** Draws a label with a rectangle behind it, in the color of the page or of the group around the label. */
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
