// Finds lines a way past what stands between their ends, in level and upright stretches that keep off boxes, groups and
// each other. For diagrams that place their boxes first and join them afterwards.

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
const ARROW_ROOM = 11
/** So much longer a way may be before a line ends where its arrow has no room. */
const NARROW = 200
/** Lines nearer than this look like one. */
const NEAR = 6
/** A line that leans no more than this is as good as level or upright. */
const SLANT = 0.1
const OUTER_TRACKS = 6
const MOST_TRACKS = 5
const LEAST_GAP = 5

const BEND = 32
const CROSSING = 40
const TOUCH = 150
const JOINED = 5
/** So far a line goes before it runs on another one, or through a group. */
const FORCED = 1200
/** For all lines of a drawing. What is left when they are used up finds no way. */
const MOST_STEPS = 8000
const EAGER = 1.2

/** Nearer to a box, each step costs more. */
const CLOSE = 10
const CLOSE_COST = 1.2
const IS_BLOCKED = 1
const IS_CLOSE = 2
/** The title of a group, which may have to step aside. */
const IS_TITLE = 4
const TITLE = 60

const FREE = 0
const SHARED = -1

/** The coordinates at which lines may run along one axis: amid the gaps between sides, beyond them all, and at doors. */
function linesAcross(
  boxes: readonly (readonly [start: number, end: number])[],
  borders: readonly number[],
  doors: readonly number[],
): Float64Array {
  const starts = new Set([...boxes.map(([start]) => start), ...borders])
  const ends = new Set([...boxes.map(([, end]) => end), ...borders])
  const sorted = [...new Set([...starts, ...ends])].sort((a, b) => a - b)
  const lines = new Set(doors)
  const isNew = (at: number) => doors.every(door => Math.abs(door - at) >= 3)
  const known = new Set<number>()
  const add = (at: number) => {
    if (!known.has(at) && isNew(at)) lines.add(at)
    known.add(at)
  }
  // Between what ends and what starts, since each gap between two boxes holds such a place.
  const isGap = (from: number, to: number) => ends.has(from) && starts.has(to)
  const pairs = sorted.slice(1).map((to, at) => [sorted[at]!, to] as const)
  // Where there is no room, lines run on either side of it.
  for (const [from, to] of pairs.filter(([from, to]) => to - from < LEAST_GAP && isGap(from, to))) {
    starts.add(from)
    ends.add(to)
  }
  for (const [from, to] of pairs) {
    if (to - from < LEAST_GAP || !isGap(from, to)) continue
    const tracks = Math.min(MOST_TRACKS, 1 + Math.max(0, Math.floor((to - from - 2 * BEND_ROOM) / TRACK)))
    for (let track = 0; track < tracks; track++) add((from + to) / 2 + (track - (tracks - 1) / 2) * TRACK)
  }
  if (sorted.length > 0)
    for (let track = 0; track < OUTER_TRACKS; track++) {
      add(sorted[0]! - BEND_ROOM - track * TRACK)
      add(sorted.at(-1)! + BEND_ROOM + track * TRACK)
    }
  return Float64Array.from(lines).sort()
}

/** The first line that isn't below `value`. */
function firstFrom(lines: Float64Array, value: number): number {
  let [low, high] = [0, lines.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (lines[middle]! < value) low = middle + 1
    else high = middle
  }
  return low
}

/** Where a door's way begins on the grid. */
interface Entry {
  vertex: number
  /** 0 where it runs on level, 1 upright. */
  axis: 0 | 1
  cost: number
  door: Door
}

interface Arrival {
  door: Door
  /** The last vertex, and how the line came there. */
  state: number
}

export class Ways {
  private readonly xs: Float64Array
  private readonly ys: Float64Array
  private readonly columns: number
  private readonly boxes: readonly Area[]
  private readonly groups: readonly Area[]
  /** Of the stretch from a vertex to the next one, level and upright. */
  private readonly blocked: readonly [Uint8Array, Uint8Array]
  /** The line on each stretch, counted from 1. */
  private readonly taken: readonly [Int32Array, Int32Array]
  private readonly ends: Ends[] = []
  /** The innermost group around each vertex, counted from 1. */
  private readonly around: Int32Array
  private readonly costs: Float64Array
  private readonly before: Int32Array
  private readonly done: Uint8Array
  private readonly heap = new Heap()
  /** How long it may still look. */
  private steps = MOST_STEPS

  /** `doors` are all that will be asked for. Groups hold those that come after them. */
  constructor(
    boxes: readonly Area[],
    groups: readonly Area[],
    doors: readonly Pick<Door, 'x' | 'y' | 'dx'>[],
    titles: readonly Area[] = [],
  ) {
    const xs = linesAcross(
      boxes.map(([left, , right]) => [left, right]),
      groups.flatMap(([left, , right]) => [left, right]),
      doors.flatMap(({ x, dx }) => (dx === 0 ? [x] : [])),
    )
    const ys = linesAcross(
      boxes.map(([, top, , bottom]) => [top, bottom]),
      groups.flatMap(([, top, , bottom]) => [top, bottom]),
      doors.flatMap(({ y, dx }) => (dx === 0 ? [] : [y])),
    )
    this.xs = xs
    this.ys = ys
    this.columns = xs.length
    this.boxes = boxes
    this.groups = groups
    const count = xs.length * ys.length
    this.blocked = [new Uint8Array(count), new Uint8Array(count)]
    this.taken = [new Int32Array(count), new Int32Array(count)]
    this.around = new Int32Array(count)
    this.costs = new Float64Array(2 * count)
    this.before = new Int32Array(2 * count)
    this.done = new Uint8Array(2 * count)
    for (const box of boxes) {
      this.mark(box, CLOSE, IS_CLOSE)
      this.mark(box, 2, IS_BLOCKED)
    }
    for (const title of titles) this.mark(title, 2, IS_TITLE)
    groups.forEach(([left, top, right, bottom], group) => {
      const [firstX, lastX] = [firstFrom(xs, left), firstFrom(xs, right)]
      for (let y = firstFrom(ys, top); y < ys.length && ys[y]! < bottom; y++)
        this.around.fill(group + 1, y * this.columns + firstX, y * this.columns + lastX)
    })
  }

  /** All stretches that run through an area, or along it within some room. */
  private mark([left, top, right, bottom]: Area, room: number, value: number): void {
    const { xs, ys, columns } = this
    const [level, upright] = this.blocked
    const [firstX, endX] = [firstFrom(xs, left - room), firstFrom(xs, right + room)]
    const [firstY, endY] = [firstFrom(ys, top - room), firstFrom(ys, bottom + room)]
    const [fromX, toX] = [Math.max(0, firstFrom(xs, left) - 1), firstFrom(xs, right)]
    const [fromY, toY] = [Math.max(0, firstFrom(ys, top) - 1), firstFrom(ys, bottom)]
    for (let y = firstY; y < endY; y++)
      for (let at = y * columns + fromX; at < y * columns + toX; at++) level[at]! |= value
    for (let y = fromY; y < toY; y++)
      for (let at = y * columns + firstX; at < y * columns + endX; at++) upright[at]! |= value
  }

  /** Keeps later lines off this one, and says whether it runs on another. Steep slants are left out. */
  take(points: readonly number[], ends: Ends): boolean {
    this.ends.push(ends)
    const id = this.ends.length
    let isShared = false
    for (let at = 0; at + 3 < points.length; at += 2) {
      const [w, h] = [Math.abs(points[at]! - points[at + 2]!), Math.abs(points[at + 1]! - points[at + 3]!)]
      if (Math.min(w, h) > SLANT * Math.max(w, h)) continue
      const isLevel = h < w
      const axis = isLevel ? 0 : 1
      const sides = [points[at + 1 - axis]!, points[at + 3 - axis]!]
      const [start, end] = [points[at + axis]!, points[at + 2 + axis]!]
      const [along, beside] = isLevel ? [this.xs, this.ys] : [this.ys, this.xs]
      const [step, jump] = isLevel ? [1, this.columns] : [this.columns, 1]
      const taken = this.taken[axis]
      const [low, high] = [Math.min(start, end), Math.max(start, end)]
      const first = Math.max(0, firstFrom(along, low + 0.01) - 1)
      const [nearest, farthest] = [Math.min(...sides) - NEAR + 0.01, Math.max(...sides) + NEAR]
      for (let line = firstFrom(beside, nearest); beside[line]! < farthest; line++)
        for (let place = first; place < along.length && along[place]! < high - 0.01; place++) {
          const stretch = place * step + line * jump
          if (taken[stretch] === id) continue
          if (taken[stretch] !== FREE) isShared = true
          taken[stretch] = taken[stretch] === FREE ? id : SHARED
        }
    }
    return isShared
  }

  /** x and y in turn, from door to door. Nothing where boxes leave no way at all. */
  find(from: readonly Door[], to: readonly Door[], ends: Ends): number[] | undefined {
    const own = this.groupsAround([...from, ...to])
    const starts = from.flatMap(door => this.entry(door, ends, own))
    const targets = to.flatMap(door => this.entry(door, ends, own))
    if (starts.length === 0 || targets.length === 0) return undefined
    const last = this.search(starts, targets, own, ends)
    if (!last) return undefined
    const { xs, ys } = this
    const points = [last.door.x, last.door.y]
    let { state } = last
    for (;;) {
      const vertex = state >> 1
      points.unshift(xs[vertex % this.columns]!, ys[Math.floor(vertex / this.columns)]!)
      const previous = this.before[state]!
      if (previous < 0) {
        const { door } = starts[-previous - 1]!
        points.unshift(door.x, door.y)
        return withoutStraightPoints(points)
      }
      state = previous
    }
  }

  /** Groups that hold an end of the line. */
  private groupsAround(doors: readonly Door[]): Uint8Array {
    const own = new Uint8Array(this.groups.length + 1)
    own[0] = 1
    this.groups.forEach(([left, top, right, bottom], group) => {
      if (doors.some(({ x, y }) => x > left + 1 && x < right - 1 && y > top + 1 && y < bottom - 1))
        own[group + 1] = 1
    })
    return own
  }

  /** The first place where a line may turn behind its arrow. */
  private entry(door: Door, ends: Ends, own: Uint8Array): Entry[] {
    const { xs, ys } = this
    const { x, y, dx, dy, cost = 0 } = door
    const axis = dx === 0 ? 1 : 0
    const [along, beside, at, across, way] = axis === 0 ? [xs, ys, x, y, dx] : [ys, xs, y, x, dy]
    const [step, jump] = axis === 0 ? [1, this.columns] : [this.columns, 1]
    const line = firstFrom(beside, across - 0.001) * jump
    let ahead = way > 0 ? firstFrom(along, at + LEAST_GAP / 2) : firstFrom(along, at - LEAST_GAP / 2) - 1
    if (ahead < 0 || ahead >= along.length) return []
    if (this.isShutIn(door, axis === 0 ? along[ahead]! : x, axis === 0 ? y : along[ahead]!)) return []
    const stretchBefore = (place: number) => line + (way > 0 ? place - 1 : place) * step
    const sharing = (place: number) =>
      place > 0 ? this.sharingCost(this.taken[axis][stretchBefore(place)]!, ends) : 0
    let price = cost + sharing(ahead)
    while (Math.abs(along[ahead]! - at) < ARROW_ROOM) {
      const next = ahead + way
      if (next < 0 || next >= along.length || this.blocked[axis][stretchBefore(next)]! & IS_BLOCKED) break
      if (!own[this.around[line + next * step]!]) break
      ahead = next
      price += sharing(ahead)
    }
    const room = Math.abs(along[ahead]! - at)
    if (room < ARROW_ROOM) price += NARROW
    return [{ vertex: line + ahead * step, axis, cost: price + room, door }]
  }

  /** Whether another box than its own stands between a door and the first place to turn. */
  private isShutIn({ x, y }: Door, toX: number, toY: number): boolean {
    const [left, right] = [Math.min(x, toX), Math.max(x, toX)]
    const [top, bottom] = [Math.min(y, toY), Math.max(y, toY)]
    const meets = ([x0, y0, x1, y1]: Area, fromX: number, fromY: number, endX: number, endY: number) =>
      fromX < x1 - 1 && endX > x0 + 1 && fromY < y1 - 1 && endY > y0 + 1
    return this.boxes.some(box => meets(box, left, top, right, bottom) && !meets(box, x, y, x, y))
  }

  /** The next vertex towards the box. */
  private boxSide({ vertex, door: { dx, dy } }: Entry): number {
    return vertex - dx - dy * this.columns
  }

  private sharingCost(other: number, { from, to }: Ends): number {
    if (other === FREE) return 0
    const known = other === SHARED ? undefined : this.ends[other - 1]!
    return known && mayJoin(known, { from, to }) ? JOINED : FORCED
  }

  /** Plain loops: this is where the time goes. */
  private search(
    starts: readonly Entry[],
    targets: readonly Entry[],
    own: Uint8Array,
    ends: Ends,
  ): Arrival | undefined {
    const { columns, costs, before, done, heap, around, blocked, taken } = this
    const { xs, ys } = this
    const rows = ys.length
    const sharing = this.ends.map(other => (mayJoin(other, ends) ? JOINED : FORCED))
    costs.fill(Number.POSITIVE_INFINITY)
    done.fill(0)
    heap.clear()
    let minX = Number.POSITIVE_INFINITY
    let minY = Number.POSITIVE_INFINITY
    let maxX = Number.NEGATIVE_INFINITY
    let maxY = Number.NEGATIVE_INFINITY
    for (const { vertex } of targets) {
      const x = xs[vertex % columns]!
      const y = ys[Math.floor(vertex / columns)]!
      minX = Math.min(minX, x)
      minY = Math.min(minY, y)
      maxX = Math.max(maxX, x)
      maxY = Math.max(maxY, y)
    }
    const reach = (vertex: number, x: number, y: number, axis: number, cost: number, previous: number) => {
      const state = 2 * vertex + axis
      if (cost >= costs[state]! || done[state] === 1) return
      costs[state] = cost
      before[state] = previous
      // What is left at least. To count more than that ends the search sooner, on a way that is hardly longer.
      const [atX, atY] = [xs[x]!, ys[y]!]
      const left = atX < minX ? minX - atX : atX > maxX ? atX - maxX : 0
      const up = atY < minY ? minY - atY : atY > maxY ? atY - maxY : 0
      const turns = (left > 0 && (up > 0 || axis === 1)) || (up > 0 && axis === 0)
      heap.push(state, cost + EAGER * (left + up + (turns ? BEND : 0)))
    }
    starts.forEach(({ vertex, axis, cost }, index) => {
      reach(vertex, vertex % columns, Math.floor(vertex / columns), axis, cost, -index - 1)
    })
    let found: Arrival | undefined
    let least = Number.POSITIVE_INFINITY
    while (heap.size > 0 && heap.least < least && this.steps > 0) {
      this.steps--
      const state = heap.pop()
      if (done[state] === 1) continue
      done[state] = 1
      const vertex = state >> 1
      const axis = state & 1
      const cost = costs[state]!
      const previous = before[state]!
      // Ways don't turn back on themselves.
      const behind = previous < 0 ? this.boxSide(starts[-previous - 1]!) : previous >> 1
      for (const target of targets) {
        if (target.vertex !== vertex || behind === this.boxSide(target)) continue
        const whole = cost + target.cost + (target.axis === axis ? 0 : BEND)
        if (whole >= least) continue
        least = whole
        found = { door: target.door, state }
      }
      const x = vertex % columns
      const y = (vertex - x) / columns
      const turn = taken[0][vertex] !== FREE || taken[1][vertex] !== FREE ? BEND + TOUCH : BEND
      for (let way = 0; way < 4; way++) {
        const next = way & 1
        const sign = way < 2 ? -1 : 1
        const toX = next === 0 ? x + sign : x
        const toY = next === 0 ? y : y + sign
        if (toX < 0 || toY < 0 || toX >= columns || toY >= rows) continue
        const neighbour = toY * columns + toX
        const stretch = sign > 0 ? vertex : neighbour
        const room = next === 0 ? blocked[0][stretch]! : blocked[1][stretch]!
        if (neighbour === behind || room & IS_BLOCKED) continue
        let price = next === 0 ? sign * (xs[toX]! - xs[x]!) : sign * (ys[toY]! - ys[y]!)
        if (room !== 0) price *= CLOSE_COST
        if (room & IS_TITLE) price += TITLE
        if (next !== axis) price += turn
        const other = next === 0 ? taken[0][stretch]! : taken[1][stretch]!
        if (other !== FREE) price += other === SHARED ? FORCED : sharing[other - 1]!
        const isCrossed =
          next === 0
            ? taken[1][neighbour] !== FREE && toY > 0 && taken[1][neighbour - columns] !== FREE
            : taken[0][neighbour] !== FREE && toX > 0 && taken[0][neighbour - 1] !== FREE
        if (isCrossed) price += CROSSING
        const group = around[neighbour]!
        if (group !== around[vertex] && !own[group]) price += FORCED
        reach(neighbour, toX, toY, next, cost + price, state)
      }
    }
    return found
  }
}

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

function withoutStraightPoints(points: readonly number[]): number[] {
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

/** The states with the least costs first. */
class Heap {
  size = 0
  private readonly states: number[] = []
  private readonly costs: number[] = []

  get least(): number {
    return this.costs[0]!
  }

  clear(): void {
    this.size = 0
  }

  push(state: number, cost: number): void {
    const { states, costs } = this
    let at = this.size++
    while (at > 0) {
      const parent = (at - 1) >> 1
      if (costs[parent]! <= cost) break
      states[at] = states[parent]!
      costs[at] = costs[parent]!
      at = parent
    }
    states[at] = state
    costs[at] = cost
  }

  pop(): number {
    const { states, costs } = this
    const top = states[0]!
    const [state, cost] = [states[--this.size]!, costs[this.size]!]
    let at = 0
    for (;;) {
      let child = 2 * at + 1
      if (child >= this.size) break
      if (child + 1 < this.size && costs[child + 1]! < costs[child]!) child++
      if (costs[child]! >= cost) break
      states[at] = states[child]!
      costs[at] = costs[child]!
      at = child
    }
    states[at] = state
    costs[at] = cost
    return top
  }
}
