// Finds places for the names of a line's points, beside them and off the line.
import { type Box, boxAround } from '../../layout/boxes.ts'
import { clampToRange } from '../../reading/config.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { XyLayout } from './layoutXyChart.ts'

export type Place = readonly [x: number, y: number]

/** Between a point and its name, above it and at its side. */
const GAP = 6
const SIDE_GAP = 10

/** The middle of the name. `neighbours` are the points to which the line goes on. */
export function placeName(
  { width, height }: LabelBlock,
  [x, y]: Place,
  neighbours: readonly Place[],
  { left, right }: XyLayout['plot'],
  isHorizontal: boolean,
): Place {
  const within = (at: number) => clampToRange(at, left + width / 2, right - width / 2)
  const [above, below] = [y - GAP - height / 2, y + GAP + height / 2]
  const [before, behind] = [x - SIDE_GAP - width / 2, x + SIDE_GAP + width / 2]
  // A line that rises leaves room on its left, one that falls on its right, and a valley below.
  const places: Place[] = isHorizontal
    ? [
        [behind, y],
        [before, y],
        [behind, above],
        [behind, below],
      ]
    : [
        [within(x), above],
        [within(x - width / 2), above],
        [within(x + width / 2), above],
        [within(x), below],
      ]
  const isFree = ([atX, atY]: Place) => {
    if (atX - width / 2 < left) return false
    const box = boxAround(atX, atY, width / 2, height / 2)
    return !neighbours.some(end => isStruck(box, [x, y], end))
  }
  return places.find(isFree) ?? places[0]!
}

function isStruck(box: Box, [x, y]: Place, [endX, endY]: Place): boolean {
  if (Math.max(x, endX) <= box.left || Math.min(x, endX) >= box.right) return false
  const heightAt = (at: number) => y + ((endY - y) * (clampToRange(at, box.left, box.right) - x)) / (endX - x)
  const [first, last] = [heightAt(x), heightAt(endX)]
  return Math.min(first, last) < box.bottom && Math.max(first, last) > box.top
}
