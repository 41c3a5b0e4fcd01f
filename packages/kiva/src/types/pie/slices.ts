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
  const outer: Outer[] = []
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
    const angle = (start + end) / 2
    const slice = { index, start, end, percentage, outside, ...pointAt(angle, textRadius) }
    if (outside) outer.push({ slice, angle, width })
    slices.push(slice)
    start = end
  }
  const distance = radius + OUTSIDE_OFFSET
  const later = spread(outer, distance, size, STEP)
  if (later.every((angle, at) => angle === outer[at]!.angle)) {
    for (const { slice, angle } of outer) Object.assign(slice, pointAt(angle, distance))
    return slices
  }
  // Pushed both ways, and then in the middle of both, they stay as near to their slices as they can.
  const earlier = spread(outer.toReversed(), distance, size, -STEP).reverse()
  const between = outer.map((each, at) => ({ ...each, angle: (later[at]! + earlier[at]!) / 2 }))
  for (const [at, angle] of spread(between, distance, size, STEP).entries())
    Object.assign(outer[at]!.slice, pointAt(angle, distance))
  return slices
}

/** A percentage beside the pie. */
interface Outer {
  slice: Slice
  angle: number
  width: number
}

const pointAt = (angle: number, distance: number) => ({
  x: Math.sin(angle) * distance,
  y: -Math.cos(angle) * distance,
})

/** Moves each one along its circle until it is free of those before it. */
function spread(outer: readonly Outer[], distance: number, size: number, by: number): number[] {
  const placed: { x: number; y: number; width: number }[] = []
  const isTaken = (x: number, y: number, width: number) => {
    // The last one is the nearest.
    for (let index = placed.length - 1; index >= 0; index--) {
      const other = placed[index]!
      if (Math.abs(y - other.y) < size + 2 && Math.abs(x - other.x) < (width + other.width) / 2 + 2)
        return true
    }
    return false
  }
  return outer.map(({ angle: wanted, width }) => {
    let angle = wanted
    let at = pointAt(angle, distance)
    for (let step = 0; step < MOST_STEPS && isTaken(at.x, at.y, width); step++) {
      angle += by / distance
      at = pointAt(angle, distance)
    }
    placed.push({ ...at, width })
    return angle
  })
}
