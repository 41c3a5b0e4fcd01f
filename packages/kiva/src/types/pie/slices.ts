// Where the slices of a pie begin and end, and where their percentages stand. Angles are in radians, 0 is at twelve
// o'clock, and they grow clockwise.
import type { TextMeasurer } from '../../contract/options.ts'

export interface PieSize {
  radius: number
  /** The radius of the hole, 0 for none. */
  hole: number
  /** Of the circle on which percentages inside their slices stand. */
  textRadius: number
}

export interface Slice {
  /** Its place among all entries, also those too small for a slice: colours follow it. */
  index: number
  start: number
  end: number
  percentage: string
  /** The percentage doesn't fit into the slice. */
  outside: boolean
  /** The middle of the percentage. */
  x: number
  y: number
}

/** Around the pie, when any percentage stands outside. */
export const OUTSIDE_ROOM = 28
const OUTSIDE_OFFSET = 14
/** How far a percentage moves along its circle to find a free place. */
const STEP = 2
const MOST_STEPS = 360

export function layoutSlices(
  values: readonly number[],
  { radius, hole, textRadius: wanted }: PieSize,
  measurer: TextMeasurer,
  size: number,
): Slice[] {
  const total = values.reduce((sum, value) => sum + value, 0)
  const slices: Slice[] = []
  const placed: { x: number; y: number; width: number }[] = []
  let start = 0
  for (const [index, value] of values.entries()) {
    const share = total > 0 ? value / total : 0
    if (share * 100 < 1) continue
    const end = start + share * 2 * Math.PI
    const percentage = `${Math.round(share * 100)}%`
    const width = measurer.width(percentage, size, 0)
    // Over the hole, it would have the ink of its slice on the page.
    const textRadius = hole > 0 && wanted - width / 2 < hole + 6 ? (hole + radius) / 2 : wanted
    const outside =
      (share < 0.5 && 2 * textRadius * Math.sin(Math.PI * share) < width + 6) ||
      (hole > 0 && radius - hole < width)
    let angle = (start + end) / 2
    const distance = outside ? radius + OUTSIDE_OFFSET : textRadius
    const isFree = () =>
      placed.every(
        other =>
          Math.abs(Math.sin(angle) * distance - other.x) >= (width + other.width) / 2 + 2 ||
          Math.abs(-Math.cos(angle) * distance - other.y) >= size + 2,
      )
    for (let step = 0; outside && step < MOST_STEPS && !isFree(); step++) angle += STEP / distance
    const [x, y] = [Math.sin(angle) * distance, -Math.cos(angle) * distance]
    if (outside) placed.push({ x, y, width })
    slices.push({ index, start, end, percentage, outside, x, y })
    start = end
  }
  return slices
}
