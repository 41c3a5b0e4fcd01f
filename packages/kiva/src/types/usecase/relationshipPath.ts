// Calculates the paths of relationships, and draws the markers at their ends.
import { isHorizontalDirection } from '../../layout/cluster/layoutGeometry.ts'
import { SELF_LOOP_REACH } from '../../scene/graphLayout.ts'
import { BOTTOM_SIDE_INDEX, RIGHT_SIDE_INDEX } from '../../shapes/shapeGeometry.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { markerLength, writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { buildEdgePath, type EdgePath } from '../../svg/edgePath.ts'
import type { PositionedRelationship, PositionedUsecaseDiagram } from './layoutUsecase.ts'
import { usecasePortPoint, usecasePortSpan } from './spreadUsecasePorts.ts'

const TRIANGLE_SIZE = 12

const usecaseMarkerLength = (mark: string) => (mark === 'extension' ? TRIANGLE_SIZE : markerLength(mark))

export function findRelationshipPath(
  relationship: PositionedRelationship,
  layout: PositionedUsecaseDiagram,
): EdgePath | undefined {
  const { edge, link, loopIndex } = relationship
  const [start, end] = [usecaseMarkerLength(edge.arrowTypeStart), usecaseMarkerLength(edge.arrowTypeEnd)]
  if (loopIndex >= 0) return buildLoopPath(relationship, layout, start, end)
  return link.route.length < 6 ? undefined : buildEdgePath(link.route, undefined, start, end)
}

/**
 * Builds the path of a loop, which connects a node with itself. It is at the right, or at the bottom if the diagram
 * runs horizontally, because other lines rarely end there.
 */
function buildLoopPath(
  { link, loopIndex, label }: PositionedRelationship,
  { nodes, direction }: PositionedUsecaseDiagram,
  startLength: number,
  endLength: number,
): EdgePath {
  const node = nodes[link.src]!
  const isBelow = isHorizontalDirection(direction)
  const side = isBelow ? BOTTOM_SIDE_INDEX : RIGHT_SIDE_INDEX
  const halfDistance = Math.min(usecasePortSpan(node, side) / 2, 8 + 6 * loopIndex)
  const reach = SELF_LOOP_REACH + 8 * loopIndex
  const length = Math.hypot(reach, halfDistance) || 1
  const [out, along] = [reach / length, halfDistance / length]
  const { x: sx, y: sy } = usecasePortPoint(node, side, -halfDistance)
  const { x: ex, y: ey } = usecasePortPoint(node, side, halfDistance)
  /** Moves a point by `outward` from the side of the node, and by `sideways` along it. */
  const offsetPoint = (x: number, y: number, outward: number, sideways: number): [x: number, y: number] =>
    isBelow ? [x + sideways, y + outward] : [x + outward, y + sideways]
  const [x0, y0] = offsetPoint(sx, sy, out * startLength, -along * startLength)
  const [x1, y1] = offsetPoint(sx, sy, reach, -halfDistance)
  const [x2, y2] = offsetPoint(ex, ey, reach, halfDistance)
  const [x3, y3] = offsetPoint(ex, ey, out * endLength, along * endLength)
  const [sdx, sdy] = offsetPoint(0, 0, -out, along)
  const [edx, edy] = offsetPoint(0, 0, -out, -along)
  const [labelX, labelY] = isBelow
    ? [node.box.x, Math.max(sy, ey) + 0.75 * reach + 6 + label.height / 2]
    : [Math.max(sx, ex) + 0.75 * reach + 8 + label.width / 2, node.box.y]
  Object.assign(link, { labelX, labelY })
  return {
    d: formatSvgNumbers`M${x0},${y0}C${x1},${y1} ${x2},${y2} ${x3},${y3}`,
    sx,
    sy,
    sdx,
    sdy,
    ex,
    ey,
    edx,
    edy,
  }
}

/** Like `writeMarker`, but also supports the hollow triangle at the end of a generalization. */
export function writeUsecaseMarker(
  mark: string,
  x: number,
  y: number,
  dx: number,
  dy: number,
  ink: string,
  stroke?: string,
): string {
  if (mark !== 'extension') return writeMarker(mark, x, y, dx, dy, ink, stroke)
  const [baseX, baseY] = [x - TRIANGLE_SIZE * dx, y - TRIANGLE_SIZE * dy]
  const [acrossX, acrossY] = [-(TRIANGLE_SIZE / 2) * dy, (TRIANGLE_SIZE / 2) * dx]
  const d = formatSvgNumbers`M${x},${y}L${baseX + acrossX},${baseY + acrossY}L${baseX - acrossX},${baseY - acrossY}Z`
  return `<path class="kiva-marker" d="${d}" fill="var(--_bg)" stroke="${ink}" stroke-linejoin="round"/>`
}
