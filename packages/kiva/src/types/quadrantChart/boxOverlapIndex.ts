// Finds boxes that overlap an area. The boxes are grouped by horizontal bands, so that a search only has to check those
// near the area.
import type { BoundingBox } from '../../layout/boxes.ts'

const BAND_HEIGHT = 24

export class BoxOverlapIndex<Each extends BoundingBox> {
  private readonly boxesByBand = new Map<number, Each[]>()

  constructor(boxes: readonly Each[] = []) {
    for (const box of boxes) this.add(box)
  }

  add(box: Each): void {
    for (let band = Math.floor(box.top / BAND_HEIGHT); band * BAND_HEIGHT < box.bottom; band++) {
      const boxes = this.boxesByBand.get(band)
      if (boxes) boxes.push(box)
      else this.boxesByBand.set(band, [box])
    }
  }

  /**
   * Whether a box overlaps this area and also fulfils `condition`, if there is one. `condition` may be called several
   * times for the same box.
   */
  hasOverlappingBox({ left, top, right, bottom }: BoundingBox, condition?: (box: Each) => boolean): boolean {
    for (let band = Math.floor(top / BAND_HEIGHT); band * BAND_HEIGHT < bottom; band++) {
      const boxes = this.boxesByBand.get(band)
      if (!boxes) continue
      for (let index = 0; index < boxes.length; index++) {
        const box = boxes[index]!
        if (left < box.right && box.left < right && top < box.bottom && box.top < bottom)
          if (!condition || condition(box)) return true
      }
    }
    return false
  }

  /** Returns how much of this area the boxes cover. If two boxes overlap each other, their common area counts twice. */
  overlapAreaWith({ left, top, right, bottom }: BoundingBox): number {
    let area = 0
    for (let band = Math.floor(top / BAND_HEIGHT); band * BAND_HEIGHT < bottom; band++) {
      const [from, to] = [Math.max(top, band * BAND_HEIGHT), Math.min(bottom, (band + 1) * BAND_HEIGHT)]
      for (const box of this.boxesByBand.get(band) ?? []) {
        const width = Math.min(right, box.right) - Math.max(left, box.left)
        const height = Math.min(to, box.bottom) - Math.max(from, box.top)
        if (width > 0 && height > 0) area += width * height
      }
    }
    return area
  }
}
