// The lines of relationships, and what stands at their ends.
import { isSideways } from '../../layout/cluster/geometry.ts'
import { LOOP_REACH } from '../../scene/scene.ts'
import { BOTTOM, RIGHT } from '../../shapes/entry.ts'
import { path } from '../../shapes/outlines.ts'
import { buildEdgePath, type EdgeEnds } from '../../svg/edgePath.ts'
import { markerLength, writeMarker } from '../../svg/edges.ts'
import type { Relationship, UsecaseScene } from './layoutUsecase.ts'
import { usecasePortPoint, usecasePortSpan } from './ports.ts'

/**
 * Computes the SVG path of one relationship and writes the marks at its ends. A `loop` of 0 or
 * more leads to a cubic curve built here, while other lines pass their stored route to
 * `buildEdgePath`. Both branches need the lengths of the end marks first, to leave room for them.
 * The result carries the end points and directions that `writeUsecaseMarker` takes as its position
 * and direction. For loops, the label position is written to the shared `link` as well, so it is
 * only there once the path has been computed.
 */
const TRIANGLE = 12

const lengthOf = (mark: string) => (mark === 'extension' ? TRIANGLE : markerLength(mark))

export function relationshipPath(relationship: Relationship, scene: UsecaseScene): EdgeEnds | undefined {
  const { edge, link, loop } = relationship
  const [start, end] = [lengthOf(edge.arrowTypeStart), lengthOf(edge.arrowTypeEnd)]
  if (loop >= 0) return loopPath(relationship, scene, start, end)
  // A route is a flat list with three numbers for each point, so fewer than 6 means there aren't
  // two points to join.
  return link.route.length < 6 ? undefined : buildEdgePath(link.route, undefined, start, end)
}

/** Stands on the side where others don't: at the right, or below where these run from side to side. */
function loopPath(
  { link, loop, label }: Relationship,
  { nodes, direction }: UsecaseScene,
  startLength: number,
  endLength: number,
): EdgeEnds {
  const node = nodes[link.src]!
  const isBelow = isSideways(direction)
  const side = isBelow ? BOTTOM : RIGHT
  // Loops on the same node open wider one by one: 8, 14, 20 and so on to either side of the
  // middle. Half the usable side is the limit, so with a span of 30 the third loop gets 15, not
  // 20.
  const half = Math.min(usecasePortSpan(node, side) / 2, 8 + 6 * loop)
  const reach = LOOP_REACH + 8 * loop
  // The fallback to 1 avoids a division by zero if both distances are 0.
  const length = Math.hypot(reach, half) || 1
  const [out, along] = [reach / length, half / length]
  const { x: sx, y: sy } = usecasePortPoint(node, side, -half)
  const { x: ex, y: ey } = usecasePortPoint(node, side, half)
  /** `away` from the side, `beside` a point on it. */
  const from = (x: number, y: number, away: number, beside: number): [x: number, y: number] =>
    isBelow ? [x + beside, y + away] : [x + away, y + beside]
  // The curve starts a mark's length away from the node, on the straight line to its first control
  // point. This keeps its direction, while `sx` and `sy` remain the tip of the mark.
  const [x0, y0] = from(sx, sy, out * startLength, -along * startLength)
  const [x1, y1] = from(sx, sy, reach, -half)
  const [x2, y2] = from(ex, ey, reach, half)
  const [x3, y3] = from(ex, ey, out * endLength, along * endLength)
  // Unit vectors that point back at the node, because marks are drawn from their tip against this
  // direction.
  const [sdx, sdy] = from(0, 0, -out, along)
  const [edx, edy] = from(0, 0, -out, -along)
  // A cubic curve whose control points both lie `reach` away gets about 0.75 of that far from the
  // side, so 40 gives 30. The label is centered beyond this, with a gap and half its own size.
  const [labelX, labelY] = isBelow
    ? [node.box.x, Math.max(sy, ey) + 0.75 * reach + 6 + label.height / 2]
    : [Math.max(sx, ex) + 0.75 * reach + 8 + label.width / 2, node.box.y]
  Object.assign(link, { labelX, labelY })
  return { d: path`M${x0},${y0}C${x1},${y1} ${x2},${y2} ${x3},${y3}`, sx, sy, sdx, sdy, ex, ey, edx, edy }
}

/** Generalizations end in a hollow triangle. */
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
  // `dx` and `dy` have to form a unit vector. A tip at (100, 50) with direction (1, 0) puts the
  // base at (88, 50) and the corners at (88, 56) and (88, 44).
  const [baseX, baseY] = [x - TRIANGLE * dx, y - TRIANGLE * dy]
  const [acrossX, acrossY] = [-(TRIANGLE / 2) * dy, (TRIANGLE / 2) * dx]
  const d = path`M${x},${y}L${baseX + acrossX},${baseY + acrossY}L${baseX - acrossX},${baseY - acrossY}Z`
  return `<path class="kiva-marker" d="${d}" fill="var(--_bg)" stroke="${ink}" stroke-linejoin="round"/>`
}
