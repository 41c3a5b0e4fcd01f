// Finds the boxes that hide a part of a line, so that the line seems to end at them.
import { SpatialBoxIndex } from '../layout/spatialBoxIndex.ts'
import { parsePathData, polylineCrossesBox } from '../svg/polyline.ts'
import { rectAroundCenter } from './diagramBackgrounds.ts'
import type { MeasuredGraphNode } from './graphLayout.ts'

/** A line that only touches the border of a box isn't hidden. */
const BORDER_TOLERANCE = 1

/**
 * Returns a function that finds the boxes that hide a line. The boxes at the line's ends don't count, nor do the groups
 * around them or the boxes inside them. `d` is the line's path data. All boxes are given as indices in `nodes`.
 */
export function createHidingBoxFinder<Box extends MeasuredGraphNode>(
  nodes: readonly Box[],
  isDrawn: (node: Box) => boolean,
): (d: string, src: number, dst: number) => number[] {
  const rectOf = (index: number) => {
    const { box, w, h } = nodes[index]!
    return rectAroundCenter(box.isGroup ? box : { ...box, w, h })
  }
  const boxIndex = new SpatialBoxIndex(
    [...nodes.keys()].filter(index => isDrawn(nodes[index]!)),
    rectOf,
  )
  const isWithin = (index: number, outer: number) => {
    let at = index
    while (at >= 0 && at !== outer) at = nodes[at]!.box.parent
    return at === outer
  }
  return (d, src, dst) => {
    const line = parsePathData(d)
    const [xs, ys] = [0, 1].map(axis => line.filter((_, at) => at % 2 === axis).sort((a, b) => a - b))
    return boxIndex.boxesTouching(xs![0]!, ys![0]!, xs!.at(-1)!, ys!.at(-1)!).filter(index => {
      if ([src, dst].some(end => isWithin(end, index) || isWithin(index, end))) return false
      const [left, top, right, bottom] = rectOf(index)
      return polylineCrossesBox(
        line,
        left + BORDER_TOLERANCE,
        top + BORDER_TOLERANCE,
        right - BORDER_TOLERANCE,
        bottom - BORDER_TOLERANCE,
      )
    })
  }
}
