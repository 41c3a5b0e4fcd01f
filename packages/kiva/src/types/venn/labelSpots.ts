// Finds the position for a label that is deepest inside some circles, and outside of others.
import type { Circle } from './layoutVennCircles.ts'

export interface VennLabelSpot {
  x: number
  y: number
  /** Distance to the nearest edge of a circle. Negative if the position is on the wrong side of an edge. */
  margin: number
}

const GRID_SIZE = 10
const COARSE_GRID_SIZE = 4
const MAX_ROUNDS = 40
/** Unit vectors in eight directions. */
const COSINES = Array.from({ length: 8 }, (_, k) => Math.cos((k * Math.PI) / 4))
const SINES = Array.from({ length: 8 }, (_, k) => Math.sin((k * Math.PI) / 4))

/**
 * Returns the distance from a position to the nearest edge of a circle. Stops as soon as the distance is below
 * `cutoff`, so the result can then be too large.
 */
export function vennPointMargin(
  inside: readonly Circle[],
  outside: readonly Circle[],
  x: number,
  y: number,
  cutoff = -Infinity,
): number {
  let margin = Infinity
  for (const circle of inside) {
    margin = Math.min(margin, circle.r - distanceToCenter(circle, x, y))
    if (margin < cutoff) return margin
  }
  for (const circle of outside) {
    margin = Math.min(margin, distanceToCenter(circle, x, y) - circle.r)
    if (margin < cutoff) return margin
  }
  return margin
}

/**
 * Quickly checks whether an area is too small for a label. Returns true only if that's certain. `requiredMargin` must
 * be at least a fifth of the radius, because the grid is coarse.
 */
export function isTooCrowdedForLabel(
  inside: readonly Circle[],
  outside: readonly Circle[],
  requiredMargin: number,
): boolean {
  const { x, y, r } = findSmallestCircle(inside)
  const minGridMargin = requiredMargin - (r / COARSE_GRID_SIZE) * Math.SQRT1_2
  let covering = outside[0]
  return !hasMatchingGridPoint(x, y, r, COARSE_GRID_SIZE, (px, py) => {
    const covers = (circle: Circle) => distanceToCenter(circle, px, py) - circle.r < minGridMargin
    // A circle that covers one grid point usually also covers the next one.
    if (covering && covers(covering)) return false
    if (vennPointMargin(inside, [], px, py, minGridMargin) < minGridMargin) return false
    covering = outside.find(covers)
    return covering === undefined
  })
}

/** Whether at least one grid point inside the circle passes the test. */
function hasMatchingGridPoint(
  x: number,
  y: number,
  r: number,
  grid: number,
  passes: (x: number, y: number) => boolean,
): boolean {
  const cell = r / grid
  for (let gy = -grid; gy <= grid; gy++)
    for (let gx = -grid; gx <= grid; gx++)
      if (gx * gx + gy * gy <= grid * grid && passes(x + gx * cell, y + gy * cell)) return true
  return false
}

export function forEachGridPointInCircle({ x, y, r }: Circle, visit: (x: number, y: number) => void): void {
  hasMatchingGridPoint(x, y, r, GRID_SIZE, (px, py) => {
    visit(px, py)
    return false
  })
}

/**
 * Returns the position with the largest margin. If there are several, returns the one closest to the middle of the
 * circles.
 */
export function vennLabelSpot(inside: readonly Circle[], outside: readonly Circle[]): VennLabelSpot {
  const [first] = inside
  if (first && inside.length === 1 && outside.length === 0) return { x: first.x, y: first.y, margin: first.r }
  const cx = inside.reduce((sum, { x }) => sum + x, 0) / inside.length
  const cy = inside.reduce((sum, { y }) => sum + y, 0) / inside.length
  const smallest = findSmallestCircle(inside)
  const tolerance = smallest.r * 1e-9
  const best: VennLabelSpot = { x: cx, y: cy, margin: vennPointMargin(inside, outside, cx, cy) }
  let bestDistance = 0
  /** Margin of the last position that was checked, or an upper limit for it. */
  let margin = 0
  const acceptIfBetter = (x: number, y: number) => {
    margin = vennPointMargin(inside, outside, x, y, best.margin - tolerance)
    if (!(margin > best.margin - tolerance)) return false
    const distance = Math.sqrt((x - cx) ** 2 + (y - cy) ** 2)
    if (!(margin > best.margin + tolerance || distance < bestDistance - tolerance)) return false
    best.x = x
    best.y = y
    best.margin = margin
    bestDistance = distance
    return true
  }
  let step = smallest.r / GRID_SIZE
  for (let gy = -GRID_SIZE; gy <= GRID_SIZE; gy++)
    for (let gx = -GRID_SIZE; gx <= GRID_SIZE; gx++) {
      if (gx * gx + gy * gy > GRID_SIZE * GRID_SIZE) continue
      acceptIfBetter(smallest.x + gx * step, smallest.y + gy * step)
      // Skip points that are too close to this one to be better than the best one. The margin grows at most as fast as
      // the distance.
      const skippableSteps = (best.margin - 2 * tolerance - margin) / step
      if (skippableSteps >= 1) gx += Math.floor(skippableSteps)
    }
  for (let round = 0; round < MAX_ROUNDS && step > smallest.r * 1e-6; round++) {
    let isBetter = false
    for (let k = 0; k < 8; k++)
      if (acceptIfBetter(best.x + step * COSINES[k]!, best.y + step * SINES[k]!)) isBetter = true
    if (!isBetter) step /= 2
  }
  return best
}

/** Distance to the center. `Math.hypot` would take several times as long. */
export function distanceToCenter(circle: Circle, x: number, y: number): number {
  const dx = x - circle.x
  const dy = y - circle.y
  return Math.sqrt(dx * dx + dy * dy)
}

export function findSmallestCircle<T extends Circle>(circles: readonly T[]): T {
  return circles.reduce((smallest, circle) => (circle.r < smallest.r ? circle : smallest))
}
