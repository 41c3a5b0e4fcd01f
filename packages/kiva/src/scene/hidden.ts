// Finds the boxes that a line vanishes behind, and so seems to join.
import { BoxRows } from '../layout/boxRows.ts'
import { parsePathData, polylineCrossesBox } from '../svg/polyline.ts'
import { boxEdges } from './grounds.ts'
import type { SceneBox } from './scene.ts'

/** To touch a border isn't to vanish. */
const BORDER = 1

/** Neither the ends of a line hide it, nor what lies around them or in them. */
export function hidingBoxes<Box extends SceneBox>(
  nodes: readonly Box[],
  isDrawn: (node: Box) => boolean,
): (d: string, src: number, dst: number) => number[] {
  const edgesOf = (index: number) => {
    const { box, w, h } = nodes[index]!
    return boxEdges(box.isGroup ? box : { ...box, w, h })
  }
  const rows = new BoxRows(
    [...nodes.keys()].filter(index => isDrawn(nodes[index]!)),
    edgesOf,
  )
  const isWithin = (index: number, outer: number) => {
    let at = index
    while (at >= 0 && at !== outer) at = nodes[at]!.box.parent
    return at === outer
  }
  return (d, src, dst) => {
    const line = parsePathData(d)
    const [xs, ys] = [0, 1].map(axis => line.filter((_, at) => at % 2 === axis).sort((a, b) => a - b))
    return rows.near(xs![0]!, ys![0]!, xs!.at(-1)!, ys!.at(-1)!).filter(index => {
      if ([src, dst].some(end => isWithin(end, index) || isWithin(index, end))) return false
      const [left, top, right, bottom] = edgesOf(index)
      return polylineCrossesBox(line, left + BORDER, top + BORDER, right - BORDER, bottom - BORDER)
    })
  }
}
