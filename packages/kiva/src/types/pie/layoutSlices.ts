// Calculates the angles of slices and the positions of their percentages. Angles are in radians. They start at 12
// o'clock and increase clockwise.
import type { TextMeasurer } from '../../contract/options.ts'

export interface PieRadii {
  radius: number
  /** Radius of the hole, or 0 if there is none. */
  hole: number
  /** Distance from the center to the percentages that are inside their slices. */
  textRadius: number
}

export interface PieSlice {
  /** Index among all values, including those that are too small for a slice. It determines the color. */
  index: number
  start: number
  end: number
  percentage: string
  /** Whether the percentage is outside of the pie, because it doesn't fit into the slice. */
  outside: boolean
  /** Center of the percentage. */
  x: number
  y: number
}

/** Space around the pie if there are percentages outside of it. */
export const OUTSIDE_LABEL_MARGIN = 28
const OUTSIDE_LABEL_DISTANCE = 14
/** Distance in pixels by which a percentage moves along its circle in each step, until its position is free. */
const LABEL_STEP = 2
const MAX_LABEL_STEPS = 360

export function layoutSlices(
  values: readonly number[],
  { radius, hole, textRadius: preferredRadius }: PieRadii,
  measurer: TextMeasurer,
  fontSize: number,
): PieSlice[] {
  const total = values.reduce((sum, value) => sum + value, 0)
  const slices: PieSlice[] = []
  const outsideLabels: OutsideLabel[] = []
  let start = 0
  for (const [index, value] of values.entries()) {
    const fraction = total > 0 ? value / total : 0
    // Values below 1% have no slice. They leave a gap at the end of the circle.
    if (fraction * 100 < 1) continue
    const end = start + fraction * 2 * Math.PI
    const percentage = `${Math.round(fraction * 100)}%`
    const width = measurer.width(percentage, fontSize, 0)
    // Keep the percentage off the hole, because its color is only readable on the slice.
    const textRadius =
      hole > 0 && preferredRadius - width / 2 < hole + 6 ? (hole + radius) / 2 : preferredRadius
    const outside =
      (fraction < 0.5 && 2 * textRadius * Math.sin(Math.PI * fraction) < width + 6) ||
      (hole > 0 && radius - hole < width)
    const angle = (start + end) / 2
    const slice = { index, start, end, percentage, outside, ...pointAt(angle, textRadius) }
    if (outside) outsideLabels.push({ slice, angle, width })
    slices.push(slice)
    start = end
  }
  const distance = radius + OUTSIDE_LABEL_DISTANCE
  const clockwiseAngles = spreadLabels(outsideLabels, distance, fontSize, LABEL_STEP)
  if (clockwiseAngles.every((angle, at) => angle === outsideLabels[at]!.angle)) {
    for (const { slice, angle } of outsideLabels) Object.assign(slice, pointAt(angle, distance))
    return slices
  }
  // Move the percentages apart twice: clockwise and counterclockwise. The average of both results is closest to the
  // slices, so start again from there.
  const counterclockwiseAngles = spreadLabels(
    outsideLabels.toReversed(),
    distance,
    fontSize,
    -LABEL_STEP,
  ).reverse()
  const averaged = outsideLabels.map((each, at) => ({
    ...each,
    angle: (clockwiseAngles[at]! + counterclockwiseAngles[at]!) / 2,
  }))
  for (const [at, angle] of spreadLabels(averaged, distance, fontSize, LABEL_STEP).entries())
    Object.assign(outsideLabels[at]!.slice, pointAt(angle, distance))
  return slices
}

/** A percentage outside of the pie. */
interface OutsideLabel {
  slice: PieSlice
  angle: number
  width: number
}

const pointAt = (angle: number, distance: number) => ({
  x: Math.sin(angle) * distance,
  y: -Math.cos(angle) * distance,
})

/** Moves each percentage along the circle until it doesn't overlap any previous one. Returns the resulting angles. */
function spreadLabels(
  labels: readonly OutsideLabel[],
  distance: number,
  fontSize: number,
  stepLength: number,
): number[] {
  const placedLabels: { x: number; y: number; width: number }[] = []
  const overlapsPlaced = (x: number, y: number, width: number) => {
    // Start with the percentage that was placed last, because it is the nearest.
    for (let index = placedLabels.length - 1; index >= 0; index--) {
      const other = placedLabels[index]!
      if (Math.abs(y - other.y) < fontSize + 2 && Math.abs(x - other.x) < (width + other.width) / 2 + 2)
        return true
    }
    return false
  }
  return labels.map(({ angle: preferredAngle, width }) => {
    let angle = preferredAngle
    let at = pointAt(angle, distance)
    for (let step = 0; step < MAX_LABEL_STEPS && overlapsPlaced(at.x, at.y, width); step++) {
      angle += stepLength / distance
      at = pointAt(angle, distance)
    }
    placedLabels.push({ ...at, width })
    return angle
  })
}
