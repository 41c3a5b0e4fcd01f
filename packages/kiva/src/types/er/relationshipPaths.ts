// Creates the lines of relationships. Each end has a straight segment for the marker.
import { routeBetweenOutlines } from '../../scene/linkEnds.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { buildEdgePath, type EdgePath } from '../../svg/edgePath.ts'
import { ER_SELF_LOOP_REACH } from './measureEntities.ts'
import type { ErLayout, MeasuredErEdge } from './measureErDiagram.ts'

/** Length of the straight segment at each end. */
const END_LENGTH = 18
/**
 * Distance of the control points beyond the straight segment. They lie 18 + 28 = 46 from the side,
 * but the curve itself reaches only 18 + 0.75 × 28 = 39.
 */
const LOOP_BULGE = 28
const ALIGNMENT_TOLERANCE = 0.01

export function relationshipPath(relationship: MeasuredErEdge, { nodes }: ErLayout): EdgePath | undefined {
  const { link } = relationship
  if (link.src === link.dst) return loopPath(relationship, nodes[link.src]!)
  // A point takes three numbers in the route, so fewer than six can't form a line.
  if (link.route.length < 6) return undefined
  const route = routeBetweenOutlines(link, nodes)
  const inset = isStraightOrShort(route) ? 0 : END_LENGTH
  const path = buildEdgePath(route, undefined, inset, inset)
  if (inset === 0) return path
  const { sx, sy, sdx, sdy, ex, ey, edx, edy } = path
  // The built path starts inside the insets. Its leading `M` is dropped and replaced by a move to
  // the real start and a line to the first inset point. The last `L` does the same at the end.
  const d = formatSvgNumbers`M${sx},${sy}L` + path.d.slice(1) + formatSvgNumbers`L${ex},${ey}`
  return { d, sx, sy, sdx, sdy, ex, ey, edx, edy }
}

function isStraightOrShort(route: readonly number[]): boolean {
  if (route.length !== 6) return false
  const [dx, dy] = [route[3]! - route[0]!, route[4]! - route[1]!]
  // Needs no bend if the two points are level or in line, or at most 3 × 18 = 54 apart. Beyond
  // that, more than 18 remains between the two straight ends.
  return (
    Math.abs(dx) < ALIGNMENT_TOLERANCE ||
    Math.abs(dy) < ALIGNMENT_TOLERANCE ||
    Math.hypot(dx, dy) <= 3 * END_LENGTH
  )
}

/** Also sets the position of the label. */
function loopPath({ link, label, band, bandAt }: MeasuredErEdge, node: ErLayout['nodes'][number]): EdgePath {
  const { box, loopsBelow } = node
  const { w, h } = box.isGroup ? box : node
  // Half the distance between the two ends of the loop, from 1 to 13. A band of 30 gives 9, one of
  // 40 is limited to 13, and one of 10 is raised to 1.
  const half = Math.max(Math.min(band / 2 - 6, 13), 1)
  /** `away` is the distance from the side, `along` the distance from the middle of the loop. */
  const at = (away: number, along: number): [x: number, y: number] =>
    loopsBelow
      ? [box.x + bandAt + along, box.y + h / 2 + away]
      : [box.x + w / 2 + away, box.y + bandAt + along]
  const [sx, sy] = at(0, -half)
  const [x0, y0] = at(END_LENGTH, -half)
  const [x1, y1] = at(END_LENGTH + LOOP_BULGE, -half)
  const [x2, y2] = at(END_LENGTH + LOOP_BULGE, half)
  const [x3, y3] = at(END_LENGTH, half)
  const [ex, ey] = at(0, half)
  const [labelX, labelY] = at(ER_SELF_LOOP_REACH + (loopsBelow ? label.height : label.width) / 2, 0)
  Object.assign(link, { labelX, labelY })
  // Both ends lie on the same side of the entity, so both directions are the same and point back
  // towards it.
  const [dx, dy] = loopsBelow ? [0, -1] : [-1, 0]
  const curve = formatSvgNumbers`C${x1},${y1} ${x2},${y2} ${x3},${y3}`
  const d = loopsBelow
    ? formatSvgNumbers`M${sx},${sy}V${y0}` + curve + formatSvgNumbers`V${ey}`
    : formatSvgNumbers`M${sx},${sy}H${x0}` + curve + formatSvgNumbers`H${ex}`
  return { d, sx, sy, sdx: dx, sdy: dy, ex, ey, edx: dx, edy: dy }
}
