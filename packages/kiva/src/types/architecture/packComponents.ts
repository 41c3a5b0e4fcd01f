// Puts the unconnected parts of a group beside each other, in rows.
import type { CellBox } from './occupancy.ts'

/** Moves the boxes of each part. Returns the size of the whole. */
export function packComponents(parts: readonly (readonly CellBox[])[]): { w: number; h: number } {
  const frames = parts.map(frameOf)
  const area = frames.reduce((sum, { w, h }) => sum + w * h, 0)
  const widest = frames.reduce((most, { w }) => Math.max(most, w), 0)
  const shelfWidth = Math.max(widest, Math.ceil(Math.sqrt(2 * area)))
  let [x, y, shelfHeight, width] = [0, 0, 0, 0]
  frames.forEach((frame, part) => {
    if (x > 0 && x + frame.w > shelfWidth) {
      y += shelfHeight
      x = 0
      shelfHeight = 0
    }
    for (const box of parts[part]!) {
      box.x += x - frame.x
      box.y += y - frame.y
    }
    x += frame.w
    width = Math.max(width, x)
    shelfHeight = Math.max(shelfHeight, frame.h)
  })
  return { w: width, h: y + shelfHeight }
}

function frameOf(boxes: readonly CellBox[]): CellBox {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y, w, h } of boxes) {
    left = Math.min(left, x)
    top = Math.min(top, y)
    right = Math.max(right, x + w)
    bottom = Math.max(bottom, y + h)
  }
  return { x: left, y: top, w: right - left, h: bottom - top }
}
