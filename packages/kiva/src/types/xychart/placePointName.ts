// Positions the name of each point of a line next to the point, where the line doesn't cross the name.
import { type BoundingBox, boxAroundCenter } from '../../layout/boxes.ts'
import { clampToRange } from '../../reading/config.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { XyChartLayout } from './layoutXyChart.ts'

export type PointInPixels = readonly [x: number, y: number]

/** Distance between a point and its name: `GAP` vertically, `SIDE_GAP` horizontally. */
const GAP = 6
const SIDE_GAP = 10

/** Returns the center of the name. `neighbors` are the previous and the next point of the line. */
export function placePointName(
  { width, height }: LabelBlock,
  [x, y]: PointInPixels,
  neighbors: readonly PointInPixels[],
  { left, right }: XyChartLayout['plotArea'],
  isHorizontal: boolean,
): PointInPixels {
  const clampToPlot = (at: number) => clampToRange(at, left + width / 2, right - width / 2)
  const [above, below] = [y - GAP - height / 2, y + GAP + height / 2]
  const [leftX, rightX] = [x - SIDE_GAP - width / 2, x + SIDE_GAP + width / 2]
  // A rising line leaves space at its upper left, a falling line at its upper right, and a valley below it.
  const positions: PointInPixels[] = isHorizontal
    ? [
        [rightX, y],
        [leftX, y],
        [rightX, above],
        [rightX, below],
      ]
    : [
        [clampToPlot(x), above],
        [clampToPlot(x - width / 2), above],
        [clampToPlot(x + width / 2), above],
        [clampToPlot(x), below],
      ]
  const isFree = ([atX, atY]: PointInPixels) => {
    if (atX - width / 2 < left) return false
    const box = boxAroundCenter(atX, atY, width / 2, height / 2)
    return !neighbors.some(end => isCrossedByLine(box, [x, y], end))
  }
  return positions.find(isFree) ?? positions[0]!
}

function isCrossedByLine(box: BoundingBox, [x, y]: PointInPixels, [endX, endY]: PointInPixels): boolean {
  if (Math.max(x, endX) <= box.left || Math.min(x, endX) >= box.right) return false
  const lineYAt = (at: number) => y + ((endY - y) * (clampToRange(at, box.left, box.right) - x)) / (endX - x)
  const [first, last] = [lineYAt(x), lineYAt(endX)]
  return Math.min(first, last) < box.bottom && Math.max(first, last) > box.top
}
