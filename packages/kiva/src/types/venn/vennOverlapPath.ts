// Computes the outline of the area that several circles have in common.
import { formatNumber } from '../../text/formatNumber.ts'
import { distanceToCenter, findSmallestCircle } from './labelSpots.ts'
import type { Circle } from './layoutVennCircles.ts'

/** An intersection of two circles that is inside all other circles. */
interface Corner {
  x: number
  y: number
  circles: readonly [Circle, Circle]
}

/**
 * A factor on the radius, so that a point lying exactly on a circle still counts as inside when
 * rounding puts it slightly beyond.
 */
const EDGE_TOLERANCE = 1.000000001

/** Returns an empty string if the circles have no common area. */
export function vennOverlapPath(circles: readonly Circle[]): string {
  if (circles.length === 1) return circlePath(circles[0]!)
  const corners = findCorners(circles)
  // An outline made of arcs needs two corners. With fewer, the common area is either the whole
  // smallest circle, if it lies within all others, or empty.
  if (corners.length < 2) {
    const smallest = findSmallestCircle(circles)
    const isWithin = (other: Circle) =>
      other === smallest ||
      distanceToCenter(other, smallest.x, smallest.y) + smallest.r <= other.r * EDGE_TOLERANCE
    return circles.every(isWithin) ? circlePath(smallest) : ''
  }
  const cx = corners.reduce((sum, { x }) => sum + x, 0) / corners.length
  const cy = corners.reduce((sum, { y }) => sum + y, 0) / corners.length
  const angleOf = ({ x, y }: Corner) => Math.atan2(y - cy, x - cx)
  // The common area is convex, so the mean of its corners lies inside, and sorting by angle around
  // it gives the order along the outline. Angles grow in the direction of sweep flag 1, which the
  // arcs use.
  corners.sort((a, b) => angleOf(a) - angleOf(b))
  const arcs = corners.map((corner, index) => arcBetween(corner, corners[(index + 1) % corners.length]!))
  return `M${formatPoint(corners[0]!)}${arcs.join('')}Z`
}

const formatPoint = ({ x, y }: { x: number; y: number }) => `${formatNumber(x)},${formatNumber(y)}`

function circlePath({ x, y, r }: Circle): string {
  const radius = formatNumber(r)
  const [left, right] = [formatPoint({ x: x - r, y }), formatPoint({ x: x + r, y })]
  // Two half circles are needed, because SVG draws nothing for an arc that ends where it starts.
  return `M${left}A${radius},${radius} 0 1 1 ${right}A${radius},${radius} 0 1 1 ${left}Z`
}

function findCorners(circles: readonly Circle[]): Corner[] {
  const corners: Corner[] = []
  for (const [index, a] of circles.entries())
    for (const b of circles.slice(index + 1)) {
      const d = distanceToCenter(a, b.x, b.y)
      // Circles that are apart, touch or contain each other add no corners. The check for 0 also
      // prevents a division by zero below.
      if (d === 0 || d >= a.r + b.r || d <= Math.abs(a.r - b.r)) continue
      // With radii 5 and 5 and centers at 0,0 and 6,0, this is 36 / 12 = 3, and `aside` is 4. The
      // corners are then 3,-4 and 3,4.
      const along = (a.r ** 2 - b.r ** 2 + d ** 2) / (2 * d)
      const aside = Math.sqrt(Math.max(a.r ** 2 - along ** 2, 0))
      const footX = a.x + ((b.x - a.x) * along) / d
      const footY = a.y + ((b.y - a.y) * along) / d
      for (const sign of [1, -1]) {
        const x = footX + (sign * aside * (b.y - a.y)) / d
        const y = footY - (sign * aside * (b.x - a.x)) / d
        const isCommon = circles.every(
          other => other === a || other === b || distanceToCenter(other, x, y) <= other.r * EDGE_TOLERANCE,
        )
        if (isCommon) corners.push({ x, y, circles: [a, b] })
      }
    }
  return corners
}

/**
 * Returns the arc between two neighboring corners of the outline, on the circle that both share. If they share two
 * circles, the flatter arc is used.
 */
function arcBetween(from: Corner, to: Corner): string {
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 }
  let best: { r: number; sweep: number; distance: number } | undefined
  for (const circle of from.circles) {
    if (!to.circles.includes(circle)) continue
    const start = Math.atan2(from.y - circle.y, from.x - circle.x)
    const turn = Math.atan2(to.y - circle.y, to.x - circle.x) - start
    // The difference of two angles can be negative, but the arc runs towards growing angles. From
    // 170° to -170°, the turn of -340° becomes 20°.
    const sweep = turn > 0 ? turn : turn + 2 * Math.PI
    const arcMiddle = { ...circle, r: 0 }
    arcMiddle.x += circle.r * Math.cos(start + sweep / 2)
    arcMiddle.y += circle.r * Math.sin(start + sweep / 2)
    // The closer the middle of the arc is to the middle of the chord, the flatter the arc. For
    // corners 3,-4 and 3,4, the circle around 0,0 gives 2 and the one around 6,0 gives 8, so the
    // first wins.
    const distance = distanceToCenter(arcMiddle, middle.x, middle.y)
    if (!best || distance < best.distance) best = { r: circle.r, sweep, distance }
  }
  if (!best) return `L${formatPoint(to)}`
  const radius = formatNumber(best.r)
  return `A${radius},${radius} 0 ${best.sweep > Math.PI ? 1 : 0} 1 ${formatPoint(to)}`
}
