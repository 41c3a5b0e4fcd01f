// Places the unconnected parts of a group next to each other, in rows.
import type { GridCellRect } from './occupiedCells.ts'

/** Moves the boxes of each part, and returns the total size. */
export function packComponentsInRows(components: readonly (readonly GridCellRect[])[]): {
  w: number
  h: number
} {
  const bounds = components.map(boundsOf)
  const area = bounds.reduce((sum, { w, h }) => sum + w * h, 0)
  const widest = bounds.reduce((max, { w }) => Math.max(max, w), 0)
  // Aims at a layout about twice as wide as high, but never narrower than the widest part. Four
  // 1x1 parts have area 4, so the width is ceil(sqrt(8)) = 3: three parts in the first row, one in
  // the second.
  const shelfWidth = Math.max(widest, Math.ceil(Math.sqrt(2 * area)))
  let [x, y, shelfHeight, width] = [0, 0, 0, 0]
  bounds.forEach((componentBounds, component) => {
    if (x > 0 && x + componentBounds.w > shelfWidth) {
      y += shelfHeight
      x = 0
      shelfHeight = 0
    }
    // Bounds can start at negative cells when a neighbor was placed to the left or above, so their
    // origin is subtracted. The boxes are changed in place.
    for (const box of components[component]!) {
      box.x += x - componentBounds.x
      box.y += y - componentBounds.y
    }
    x += componentBounds.w
    width = Math.max(width, x)
    shelfHeight = Math.max(shelfHeight, componentBounds.h)
  })
  return { w: width, h: y + shelfHeight }
}

/**
 * Needs at least one box, because an empty list would leave infinite values in the result.
 */
function boundsOf(boxes: readonly GridCellRect[]): GridCellRect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y, w, h } of boxes) {
    left = Math.min(left, x)
    top = Math.min(top, y)
    right = Math.max(right, x + w)
    bottom = Math.max(bottom, y + h)
  }
  return { x: left, y: top, w: right - left, h: bottom - top }
}
