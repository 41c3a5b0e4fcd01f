// Moves texts that would cover others to where their part of the picture is still free.
import { type Box, boxAround, coveredArea } from '../../layout/boxes.ts'
import { spotBesideRim } from './besideRim.ts'
import type { VennCircle } from './circles.ts'
import type { Region } from './regions.ts'
import { forEachOnGrid, smallestOf, vennPointMargin } from './spots.ts'

/** With more of them nobody finds a place, and each would be held against all others. */
const MOST_APART = 100

/** `sizeOf` says how much room the texts of a region take, in the units of the circles. */
export function keepLabelsApart(
  regions: readonly Region[],
  circles: readonly VennCircle[],
  sizeOf: (region: Region) => { w: number; h: number },
): void {
  const named = regions.filter(({ lines }) => lines.length > 0)
  if (named.length > MOST_APART) return
  // Where there is little room, texts stay. Those that lie across other circles can be anywhere in their own.
  named.sort((a, b) => Number(a.isAcross) - Number(b.isAcross) || a.spot.margin - b.spot.margin)
  const taken: Box[] = []
  for (const region of named) {
    const { w, h } = sizeOf(region)
    const [circle, ...more] = region.inside
    if (region.isAcross && circle && more.length === 0) {
      const others = circles.filter(other => other !== circle)
      Object.assign(region.spot, spotBesideRim(circle, others, { w, h }))
    }
    const boxAt = (x: number, y: number) => boxAround(x, y, w / 2, h / 2)
    const { spot, inside, outside } = region
    const { x: fromX, y: fromY } = spot
    let [least, nearest] = [coveredArea(boxAt(fromX, fromY), taken), 0]
    if (least > 0)
      forEachOnGrid(smallestOf(inside), (x, y) => {
        const away = (x - fromX) ** 2 + (y - fromY) ** 2
        if (least === 0 && away >= nearest) return
        const covered = coveredArea(boxAt(x, y), taken)
        const isBetter = covered < least || (covered === least && away < nearest)
        if (!isBetter || vennPointMargin(inside, outside, x, y) <= 0) return
        Object.assign(spot, { x, y })
        ;[least, nearest] = [covered, away]
      })
    taken.push(boxAt(spot.x, spot.y))
  }
}
