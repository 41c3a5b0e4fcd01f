// Tells where texts stand by now, and finds the titles of groups a place.
import type { Area } from '../layout/ways.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'
import { meet } from './labelGround.ts'

interface Size {
  width: number
  height: number
}

const AROUND_TITLE = 4

/** For drawings whose texts each look for a place of their own kind. */
export class LabelPlaces {
  private readonly taken: Area[] = []

  take(x: number, y: number, w: number, h: number): void {
    this.taken.push(around(x, y, w, h))
  }

  isFree(x: number, y: number, w: number, h: number): boolean {
    const area = around(x, y, w, h)
    return !this.taken.some(other => meet(other, area))
  }
}

/** The outline of a label, as a line that titles keep off. */
export function outlineOfLabel(x: number, y: number, { width, height }: Size): number[] {
  const [left, top, right, bottom] = around(x, y, width + 8, height)
  return [left, top, right, top, right, bottom, left, bottom, left, top]
}

/** The first of these middles where no line runs through a title, else the one with the fewest. */
export function placeTitle(
  middles: readonly number[],
  y: number,
  { width, height }: Size,
  lines: readonly (readonly number[])[],
): { x: number; isCrossed: boolean } {
  let [x, fewest] = [middles[0]!, Number.POSITIVE_INFINITY]
  for (const middle of middles) {
    const [left, top, right, bottom] = around(middle, y, width + 2 * AROUND_TITLE, height)
    const count = lines.filter(line => polylineCrossesBox(line, left, top, right, bottom)).length
    if (count >= fewest) continue
    x = middle
    fewest = count
    if (count === 0) break
  }
  return { x, isCrossed: fewest > 0 }
}

const around = (x: number, y: number, w: number, h: number): Area => [
  x - w / 2,
  y - h / 2,
  x + w / 2,
  y + h / 2,
]
