// A set that others cover nearly whole has its name beside its rim: within, it would name the common part.
import { boxAround } from '../../layout/boxes.ts'
import type { VennCircle } from './circles.ts'
import { distanceTo, type Spot } from './spots.ts'

const ANGLES = 32
/** Of a radius: less of a rim that stands out can't be seen. */
const LEAST_SEEN = 0.04
const GAP = 0.06

/** Where the rim stands out most. `w` and `h` are the size of the name. */
export function spotBesideRim(
  { x, y, r }: VennCircle,
  others: readonly VennCircle[],
  { w, h }: { w: number; h: number },
): Spot | undefined {
  let best: Spot | undefined
  for (let step = 0; step < ANGLES; step++) {
    const angle = (step * 2 * Math.PI) / ANGLES
    const [right, down] = [Math.cos(angle), Math.sin(angle)]
    const seen = others.reduce(
      (least, other) => Math.min(least, distanceTo(other, x + right * r, y + down * r) - other.r),
      Infinity,
    )
    if (seen < LEAST_SEEN * r || (best && seen <= best.margin)) continue
    const away = r * (1 + GAP) + (Math.abs(right) * w) / 2 + (Math.abs(down) * h) / 2
    const spot = { x: x + right * away, y: y + down * away, margin: seen }
    const box = boxAround(spot.x, spot.y, w / 2, h / 2)
    const isFree = others.every(other => {
      const nearX = Math.min(Math.max(other.x, box.left), box.right)
      const nearY = Math.min(Math.max(other.y, box.top), box.bottom)
      return distanceTo(other, nearX, nearY) >= other.r
    })
    if (isFree) best = spot
  }
  return best
}
