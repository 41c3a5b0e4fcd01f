// Stores which areas are occupied by text, and places the titles of groups.
import type { Rect } from '../layout/routes.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'
import { areasOverlap } from './labelObstacles.ts'

interface Size {
  width: number
  height: number
}

const TITLE_MARGIN = 4

/**
 * Areas that are occupied by text. For diagrams in which each kind of text has its own rules for finding a free
 * position.
 */
export class OccupiedTextAreas {
  private readonly areas: Rect[] = []

  add(x: number, y: number, w: number, h: number): void {
    this.areas.push(areaAround(x, y, w, h))
  }

  isAreaFree(x: number, y: number, w: number, h: number): boolean {
    const area = areaAround(x, y, w, h)
    return !this.areas.some(other => areasOverlap(other, area))
  }
}

/** Returns the outline of a label as a line, so that `placeTitle` avoids the label as it avoids edges. */
export function labelOutlinePoints(x: number, y: number, { width, height }: Size): number[] {
  const [left, top, right, bottom] = areaAround(x, y, width + 8, height)
  return [left, top, right, top, right, bottom, left, bottom, left, top]
}

/**
 * Returns the first of these center positions at which no line crosses the title, or else the one with the fewest
 * crossing lines.
 */
export function placeTitle(
  centers: readonly number[],
  y: number,
  { width, height }: Size,
  lines: readonly (readonly number[])[],
): { x: number; isCrossed: boolean } {
  let [x, fewest] = [centers[0]!, Number.POSITIVE_INFINITY]
  for (const center of centers) {
    const [left, top, right, bottom] = areaAround(center, y, width + 2 * TITLE_MARGIN, height)
    const count = lines.filter(line => polylineCrossesBox(line, left, top, right, bottom)).length
    if (count >= fewest) continue
    x = center
    fewest = count
    if (count === 0) break
  }
  return { x, isCrossed: fewest > 0 }
}

const areaAround = (x: number, y: number, w: number, h: number): Rect => [
  x - w / 2,
  y - h / 2,
  x + w / 2,
  y + h / 2,
]
