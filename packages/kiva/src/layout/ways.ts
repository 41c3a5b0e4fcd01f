// What lines between boxes are made of, for diagrams that place their boxes first and join them afterwards: where they
// may leave a box, and when two of them can be mistaken for one.

export type Area = readonly [left: number, top: number, right: number, bottom: number]

/** A place where a line may leave a box, and the direction in which it does. */
export interface Door {
  x: number
  y: number
  dx: number
  dy: number
  /** How much longer another way may be before this door is taken. */
  cost?: number
}

/** Of a door from the next one on its side. */
const DOOR_GAP = 14
const DOOR_MARGIN = 8

/** In the middle of each side of a box, and beside it. */
export function doorsAround([left, top, right, bottom]: Area): Door[] {
  const shifts = (size: number) =>
    [0, DOOR_GAP, -DOOR_GAP].filter(shift => Math.abs(shift) <= Math.max(0, size / 2 - DOOR_MARGIN))
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  return [-1, 1].flatMap(side => [
    ...shifts(right - left).map(shift => {
      return { x: x + shift, y: side < 0 ? top : bottom, dx: 0, dy: side, cost: Math.abs(shift) }
    }),
    ...shifts(bottom - top).map(shift => {
      return { x: side < 0 ? left : right, y: y + shift, dx: side, dy: 0, cost: Math.abs(shift) }
    }),
  ])
}

const WALL = 100

/** What keeps lines within an area. */
export function wallsAround([left, top, right, bottom]: Area): Area[] {
  const [outerLeft, outerTop, outerRight, outerBottom] = [
    left - WALL,
    top - WALL,
    right + WALL,
    bottom + WALL,
  ]
  return [
    [outerLeft, outerTop, left, outerBottom],
    [outerLeft, outerTop, outerRight, top],
    [right, outerTop, outerRight, outerBottom],
    [outerLeft, bottom, outerRight, outerBottom],
  ]
}

/** What a line joins, by any numbers. Lines with the same start, or the same end, may part or join on their way. */
export interface Ends {
  from: number
  to: number
}

/** Between lines, and from a box to the first bend behind an arrow. */
export const TRACK = 8
export const BEND_ROOM = 14
/** Lines nearer than this look like one. */
export const NEAR = 6

/** Whether two lines may part or join on their way. */
export const mayJoin = (a: Ends, b: Ends) => (a.from === b.from) !== (a.to === b.to)

/** Whether two lines lead there and back: on one line they still tell the truth. */
export const isReturn = (a: Ends, b: Ends) => a.from === b.to && a.to === b.from

/** Whether two lines share a stretch that makes them look like one. */
export function runTogether(a: readonly number[], b: readonly number[]): boolean {
  const isAt = (i: number, j: number) => Math.hypot(a[i]! - b[j]!, a[i + 1]! - b[j + 1]!) < NEAR
  if (a.length === 4 && b.length === 4 && ((isAt(0, 0) && isAt(2, 2)) || (isAt(0, 2) && isAt(2, 0))))
    return true
  for (let i = 0; i + 3 < a.length; i += 2)
    for (let j = 0; j + 3 < b.length; j += 2)
      for (const [along, across] of [
        [0, 1],
        [1, 0],
      ] as const) {
        const isOn = (line: readonly number[], at: number, other: number) =>
          Math.abs(line[at + across]! - other) < NEAR && Math.abs(line[at + 2 + across]! - other) < NEAR
        if (!isOn(a, i, a[i + across]!) || !isOn(b, j, a[i + across]!)) continue
        const low = (line: readonly number[], at: number) =>
          Math.min(line[at + along]!, line[at + 2 + along]!)
        const high = (line: readonly number[], at: number) =>
          Math.max(line[at + along]!, line[at + 2 + along]!)
        if (Math.min(high(a, i), high(b, j)) - Math.max(low(a, i), low(b, j)) > NEAR) return true
      }
  return false
}

export function withoutStraightPoints(points: readonly number[]): number[] {
  const kept: number[] = []
  for (let at = 0; at < points.length; at += 2) {
    const [x, y] = [points[at]!, points[at + 1]!]
    const [lastX, lastY, beforeX, beforeY] = [kept.at(-2), kept.at(-1), kept.at(-4), kept.at(-3)]
    if (x === lastX && y === lastY) continue
    if ((x === lastX && x === beforeX) || (y === lastY && y === beforeY)) kept.splice(-2)
    kept.push(x, y)
  }
  return kept
}
