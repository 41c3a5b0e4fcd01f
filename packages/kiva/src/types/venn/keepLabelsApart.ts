// Moves labels that would cover others to a free position in their own area.
import { type BoundingBox, boxAroundCenter, totalOverlapArea } from '../../layout/boxes.ts'
import { findSpotNextToCircle } from './findSpotNextToCircle.ts'
import { findSmallestCircle, forEachGridPointInCircle, vennPointMargin } from './labelSpots.ts'
import type { VennCircle } from './layoutVennCircles.ts'
import type { LabeledVennRegion } from './regions.ts'

/** With more labels, there are hardly any free positions, and comparing all labels would take too long. */
const MAX_LABELS = 100

/** `sizeOf` returns the size of the labels in a region, in the units of the circles. */
export function keepLabelsApart(
  regions: readonly LabeledVennRegion[],
  circles: readonly VennCircle[],
  sizeOf: (region: LabeledVennRegion) => { w: number; h: number },
): void {
  const labeled = regions.filter(({ lines }) => lines.length > 0)
  if (labeled.length > MAX_LABELS) return
  // Labels with little space are placed first, because they can hardly be moved. Labels that already lie across other
  // circles are placed last, because they can be anywhere in their own circle.
  labeled.sort(
    (a, b) =>
      Number(a.hasLabelsAcrossCircles) - Number(b.hasLabelsAcrossCircles) || a.spot.margin - b.spot.margin,
  )
  const occupied: BoundingBox[] = []
  for (const region of labeled) {
    const { w, h } = sizeOf(region)
    const [circle, ...more] = region.inside
    if (region.hasLabelsAcrossCircles && circle && more.length === 0) {
      const others = circles.filter(other => other !== circle)
      Object.assign(region.spot, findSpotNextToCircle(circle, others, { w, h }))
    }
    const boxAt = (x: number, y: number) => boxAroundCenter(x, y, w / 2, h / 2)
    const { spot, inside, outside } = region
    const { x: fromX, y: fromY } = spot
    let [leastCovered, shortestMove] = [totalOverlapArea(boxAt(fromX, fromY), occupied), 0]
    if (leastCovered > 0)
      forEachGridPointInCircle(findSmallestCircle(inside), (x, y) => {
        const move = (x - fromX) ** 2 + (y - fromY) ** 2
        if (leastCovered === 0 && move >= shortestMove) return
        const covered = totalOverlapArea(boxAt(x, y), occupied)
        const isBetter = covered < leastCovered || (covered === leastCovered && move < shortestMove)
        if (!isBetter || vennPointMargin(inside, outside, x, y) <= 0) return
        Object.assign(spot, { x, y })
        ;[leastCovered, shortestMove] = [covered, move]
      })
    occupied.push(boxAt(spot.x, spot.y))
  }
}
