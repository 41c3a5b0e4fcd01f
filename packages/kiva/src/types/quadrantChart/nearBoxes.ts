// Finds what lies near a name without asking all: boxes by the rows that they touch.
import type { Box } from '../../layout/boxes.ts'

const ROW = 24

export class NearBoxes<Each extends Box> {
  private readonly rows = new Map<number, Each[]>()

  constructor(boxes: readonly Each[] = []) {
    for (const box of boxes) this.add(box)
  }

  add(box: Each): void {
    for (let row = Math.floor(box.top / ROW); row * ROW < box.bottom; row++) {
      const boxes = this.rows.get(row)
      if (boxes) boxes.push(box)
      else this.rows.set(row, [box])
    }
  }

  /** Of those that overlap this area. A high one may be asked about twice. */
  some({ left, top, right, bottom }: Box, isSo?: (box: Each) => boolean): boolean {
    for (let row = Math.floor(top / ROW); row * ROW < bottom; row++) {
      const boxes = this.rows.get(row)
      if (!boxes) continue
      for (let index = 0; index < boxes.length; index++) {
        const box = boxes[index]!
        if (left < box.right && box.left < right && top < box.bottom && box.top < bottom)
          if (!isSo || isSo(box)) return true
      }
    }
    return false
  }

  /** How much of this area they cover, each for itself. */
  coverOf({ left, top, right, bottom }: Box): number {
    let area = 0
    for (let row = Math.floor(top / ROW); row * ROW < bottom; row++) {
      const [from, to] = [Math.max(top, row * ROW), Math.min(bottom, (row + 1) * ROW)]
      for (const box of this.rows.get(row) ?? []) {
        const width = Math.min(right, box.right) - Math.max(left, box.left)
        const height = Math.min(to, box.bottom) - Math.max(from, box.top)
        if (width > 0 && height > 0) area += width * height
      }
    }
    return area
  }
}
