// Finds a position for the name of a set that is mostly covered by others. The name is next to the circle, because
// inside it would seem to belong to the common area.
import { boxAroundCenter } from '../../layout/boxes.ts'
import { distanceToCenter, type VennLabelSpot } from './labelSpots.ts'
import type { VennCircle } from './layoutVennCircles.ts'

const ANGLES = 32
/** How far a part of the circle has to extend beyond the others to be visible, as a share of the radius. */
const MIN_VISIBLE_DEPTH = 0.04
const LABEL_GAP = 0.06

/**
 * Returns a position next to the part of the circle that extends furthest beyond the others. `margin` is how far that
 * part extends. `w` and `h` are the size of the name.
 */
export function findSpotNextToCircle(
  { x, y, r }: VennCircle,
  others: readonly VennCircle[],
  { w, h }: { w: number; h: number },
): VennLabelSpot | undefined {
  let best: VennLabelSpot | undefined
  for (let step = 0; step < ANGLES; step++) {
    const angle = (step * 2 * Math.PI) / ANGLES
    const [right, down] = [Math.cos(angle), Math.sin(angle)]
    const visibleDepth = others.reduce(
      (min, other) => Math.min(min, distanceToCenter(other, x + right * r, y + down * r) - other.r),
      Infinity,
    )
    if (visibleDepth < MIN_VISIBLE_DEPTH * r || (best && visibleDepth <= best.margin)) continue
    const distance = r * (1 + LABEL_GAP) + (Math.abs(right) * w) / 2 + (Math.abs(down) * h) / 2
    const spot = { x: x + right * distance, y: y + down * distance, margin: visibleDepth }
    const box = boxAroundCenter(spot.x, spot.y, w / 2, h / 2)
    const isFree = others.every(other => {
      const nearX = Math.min(Math.max(other.x, box.left), box.right)
      const nearY = Math.min(Math.max(other.y, box.top), box.bottom)
      return distanceToCenter(other, nearX, nearY) >= other.r
    })
    if (isFree) best = spot
  }
  return best
}
