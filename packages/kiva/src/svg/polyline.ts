// Converts SVG paths to polylines: flat lists of x and y coordinates. A pair of NaN separates parts that are not
// connected.

const SAMPLES_PER_CURVE = 8

/** Matches a path command, or one of its numbers. */
const PATH_TOKEN = /[A-DF-Z]|-?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?/g

/**
 * Parses path data with absolute commands, except "S" and "T". Curves and arcs are replaced by eight points each. The
 * line with which "Z" closes a shape is left out.
 */
export function parsePathData(pathData: string): number[] {
  const points: number[] = []
  let command = ''
  let numbers: number[] = []
  for (const token of pathData.match(PATH_TOKEN) ?? []) {
    if (token >= 'A') {
      addCommandPoints(command, numbers, points)
      command = token
      numbers = []
    } else numbers.push(Number(token))
  }
  addCommandPoints(command, numbers, points)
  return points
}

/** Adds the points of a path command. The command starts at the last point in `points`. */
function addCommandPoints(command: string, numbers: readonly number[], points: number[]): void {
  if (command === '' || command === 'Z') return
  let x = points.at(-2) ?? 0
  let y = points.at(-1) ?? 0
  if (command === 'H') for (const each of numbers) points.push(each, y)
  else if (command === 'V') for (const each of numbers) points.push(x, each)
  else if (command === 'C' || command === 'Q') {
    const size = command === 'C' ? 6 : 4
    for (let at = 0; at + size <= numbers.length; at += size) {
      const controls = [x, y, ...numbers.slice(at, at + size)]
      for (const each of sampleBezierCurve(controls)) points.push(each)
      x = controls[size]!
      y = controls[size + 1]!
    }
  } else if (command === 'A') {
    for (let at = 0; at + 7 <= numbers.length; at += 7)
      for (const [px, py] of sampleArc(x, y, numbers.slice(at, at + 7))) {
        points.push(px, py)
        x = px
        y = py
      }
  } else {
    if (command === 'M' && points.length > 0) points.push(Number.NaN, Number.NaN)
    for (let at = 0; at + 2 <= numbers.length; at += 2) points.push(numbers[at]!, numbers[at + 1]!)
  }
}

/** Returns points along a Bézier curve, without its start. Uses De Casteljau's algorithm. */
export function sampleBezierCurve(controlPoints: readonly number[]): number[] {
  const samples: number[] = []
  const points = [...controlPoints]
  for (let step = 1; step < SAMPLES_PER_CURVE; step++) {
    for (let at = 0; at < controlPoints.length; at++) points[at] = controlPoints[at]!
    for (let remaining = points.length - 2; remaining > 0; remaining -= 2)
      for (let at = 0; at < remaining; at++)
        points[at]! += ((points[at + 2]! - points[at]!) * step) / SAMPLES_PER_CURVE
    samples.push(points[0]!, points[1]!)
  }
  samples.push(controlPoints.at(-2)!, controlPoints.at(-1)!)
  return samples
}

/**
 * Returns points along an arc that starts at (`x0`, `y0`), without its start. `numbers` are the parameters of the path
 * command "A". The SVG standard describes how to calculate the center and the angles from them.
 */
function sampleArc(x0: number, y0: number, numbers: readonly number[]): [number, number][] {
  const [rx0 = 0, ry0 = 0, , large, sweep, x = 0, y = 0] = numbers
  if (rx0 === 0 || ry0 === 0 || (x === x0 && y === y0)) return [[x, y]]
  const [halfX, halfY] = [(x0 - x) / 2, (y0 - y) / 2]
  const stretch = Math.sqrt(Math.max(1, (halfX / rx0) ** 2 + (halfY / ry0) ** 2))
  const [rx, ry] = [Math.abs(rx0) * stretch, Math.abs(ry0) * stretch]
  const spread = (rx * halfY) ** 2 + (ry * halfX) ** 2
  const root = Math.sqrt(Math.max(0, ((rx * ry) ** 2 - spread) / spread)) * (!large === !sweep ? -1 : 1)
  const [cx1, cy1] = [(root * rx * halfY) / ry, (-root * ry * halfX) / rx]
  const [cx, cy] = [cx1 + (x0 + x) / 2, cy1 + (y0 + y) / 2]
  const startAngle = Math.atan2((halfY - cy1) / ry, (halfX - cx1) / rx)
  let sweepAngle = Math.atan2((-halfY - cy1) / ry, (-halfX - cx1) / rx) - startAngle
  if (sweep && sweepAngle < 0) sweepAngle += 2 * Math.PI
  if (!sweep && sweepAngle > 0) sweepAngle -= 2 * Math.PI
  return Array.from({ length: SAMPLES_PER_CURVE }, (_, i): [number, number] => {
    if (i === SAMPLES_PER_CURVE - 1) return [x, y]
    const angle = startAngle + (sweepAngle * (i + 1)) / SAMPLES_PER_CURVE
    return [cx + rx * Math.cos(angle), cy + ry * Math.sin(angle)]
  })
}

/** Whether the line passes through a box or runs along its border. Touching the border at one point isn't enough. */
export function polylineCrossesBox(
  points: readonly number[],
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
): boolean {
  let x0 = points[0]!
  let y0 = points[1]!
  for (let at = 2; at + 1 < points.length; at += 2) {
    const x1 = points[at]!
    const y1 = points[at + 1]!
    // NaN marks a gap in the line. Segments next to a gap never cross the box, because all comparisons with NaN are
    // false.
    const isOutside =
      (x0 < minX && x1 < minX) ||
      (x0 > maxX && x1 > maxX) ||
      (y0 < minY && y1 < minY) ||
      (y0 > maxY && y1 > maxY)
    if (!isOutside && segmentCrossesBox(x0, y0, x1 - x0, y1 - y0, minX, minY, maxX, maxY)) return true
    x0 = x1
    y0 = y1
  }
  return false
}

/** Like `polylineCrossesBox`, for a single segment from (`x`, `y`) to (`x + dx`, `y + dy`). */
export function segmentCrossesBox(
  x: number,
  y: number,
  dx: number,
  dy: number,
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
): boolean {
  // The part of the segment from `enter` to `leave`, both fractions of its length, is inside the box.
  let enter = 0
  let leave = 1
  if (dx !== 0) {
    const left = (minX - x) / dx
    const right = (maxX - x) / dx
    enter = Math.max(enter, Math.min(left, right))
    leave = Math.min(leave, Math.max(left, right))
  } else if (x < minX || x > maxX) return false
  if (dy !== 0) {
    const top = (minY - y) / dy
    const bottom = (maxY - y) / dy
    enter = Math.max(enter, Math.min(top, bottom))
    leave = Math.min(leave, Math.max(top, bottom))
  } else if (y < minY || y > maxY) return false
  return enter < leave
}
