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

/** What a line joins, by any numbers. Lines with the same start, or the same end, may part or join on their way. */
export interface Ends {
  from: number
  to: number
}

export interface Way {
  /** x and y in turn, from door to door. */
  points: number[]
  /** It found no way of its own: it runs on another line, or through a group. */
  isForced: boolean
}

/** Between lines, and from a box to the first bend behind an arrow. */
export const TRACK = 8
export const BEND_ROOM = 14
/** Lines nearer than this look like one. */
const NEAR = 6
const OUTER_TRACKS = 6
const MOST_TRACKS = 5
const LEAST_GAP = 5

const BEND = 24
const CROSSING = 40
const TOUCH = 150
const JOINED = 30
/** Before a line runs on another one, or through a group, it goes a very long way. */
const FORCED = 100_000

/** Nearer to a box, each step counts twice. */
const CLOSE = 10
const IS_BLOCKED = 1
const IS_CLOSE = 2

const FREE = 0
const SHARED = -1

/** The coordinates at which lines may run along one axis: amid the gaps between sides, beyond them all, and at doors. */
function linesAcross(sides: readonly number[], doors: readonly number[]): Float64Array {
  const sorted = [...new Set(sides)].sort((a, b) => a - b)
  const lines = new Set(doors)
  const isNew = (at: number) => doors.every(door => Math.abs(door - at) >= 3)
  const known = new Set<number>()
  const add = (at: number) => {
    if (!known.has(at) && isNew(at)) lines.add(at)
    known.add(at)
  }
  for (let at = 1; at < sorted.length; at++) {
    const [from, to] = [sorted[at - 1]!, sorted[at]!]
    if (to - from < LEAST_GAP) continue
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

export class Ways {
  private readonly lines: readonly [xs: Float64Array, ys: Float64Array]
  private readonly columns: number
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
  private readonly heap = new Heap()

  /** `doors` are all that will be asked for. Groups hold those that come after them. */
  constructor(
    boxes: readonly Area[],
    groups: readonly Area[],
    doors: readonly Pick<Door, 'x' | 'y' | 'dx'>[],
  ) {
    const sides = [...boxes, ...groups]
    const xs = linesAcross(
      sides.flatMap(([left, , right]) => [left, right]),
      doors.flatMap(({ x, dx }) => (dx === 0 ? [x] : [])),
    )
    const ys = linesAcross(
      sides.flatMap(([, top, , bottom]) => [top, bottom]),
      doors.flatMap(({ y, dx }) => (dx === 0 ? [] : [y])),
    )
    this.lines = [xs, ys]
    this.columns = xs.length
    this.groups = groups
    const count = xs.length * ys.length
    this.blocked = [new Uint8Array(count), new Uint8Array(count)]
    this.taken = [new Int32Array(count), new Int32Array(count)]
    this.around = new Int32Array(count)
    this.costs = new Float64Array(2 * count)
    this.before = new Int32Array(2 * count)
    for (const box of boxes) this.block(box)
    groups.forEach(([left, top, right, bottom], group) => {
      const [firstX, lastX] = [firstFrom(xs, left), firstFrom(xs, right)]
      for (let y = firstFrom(ys, top); y < ys.length && ys[y]! < bottom; y++)
        this.around.fill(group + 1, y * this.columns + firstX, y * this.columns + lastX)
    })
  }

  /** Lines may not run along a box either, and better keep some room. */
  private block([left, top, right, bottom]: Area): void {
    const [xs, ys] = this.lines
    const { columns } = this
    const [level, upright] = this.blocked
    const stretches = (lines: Float64Array, low: number, high: number) =>
      [Math.max(0, firstFrom(lines, low) - 1), firstFrom(lines, high)] as const
    const mark = (room: number, value: number) => {
      const [firstX, endX] = [firstFrom(xs, left - room), firstFrom(xs, right + room)]
      const [firstY, endY] = [firstFrom(ys, top - room), firstFrom(ys, bottom + room)]
      const [fromX, toX] = stretches(xs, left, right)
      const [fromY, toY] = stretches(ys, top, bottom)
      for (let y = firstY; y < endY; y++)
        for (let at = y * columns + fromX; at < y * columns + toX; at++) level[at]! |= value
      for (let y = fromY; y < toY; y++)
        for (let at = y * columns + firstX; at < y * columns + endX; at++) upright[at]! |= value
    }
    mark(CLOSE, IS_CLOSE)
    mark(2, IS_BLOCKED)
  }

  /** Keeps later lines off this one. Slanted stretches are left out. */
  take(points: readonly number[], ends: Ends): void {
    this.ends.push(ends)
    const id = this.ends.length
    for (let at = 0; at + 3 < points.length; at += 2) {
      const isLevel = Math.abs(points[at + 1]! - points[at + 3]!) < 0.01
      if (!isLevel && Math.abs(points[at]! - points[at + 2]!) >= 0.01) continue
      const axis = isLevel ? 0 : 1
      const across = points[at + 1 - axis]!
      const [start, end] = [points[at + axis]!, points[at + 2 + axis]!]
      const [along, beside] = isLevel ? this.lines : [this.lines[1], this.lines[0]]
      const [step, jump] = isLevel ? [1, this.columns] : [this.columns, 1]
      const taken = this.taken[axis]
      const [low, high] = [Math.min(start, end), Math.max(start, end)]
      const first = Math.max(0, firstFrom(along, low + 0.01) - 1)
      for (let line = firstFrom(beside, across - NEAR + 0.01); beside[line]! < across + NEAR; line++)
        for (let place = first; place < along.length && along[place]! < high - 0.01; place++) {
          const stretch = place * step + line * jump
          taken[stretch] = taken[stretch] === FREE || taken[stretch] === id ? id : SHARED
        }
    }
  }

  /** Nothing where boxes leave no way at all. */
  find(from: readonly Door[], to: readonly Door[], ends: Ends): Way | undefined {
    const starts = from.flatMap(door => this.entry(door, ends))
    const targets = to.flatMap(door => this.entry(door, ends))
    if (starts.length === 0 || targets.length === 0) return undefined
    const own = this.groupsAround([...from, ...to])
    const last = this.search(starts, targets, own, ends)
    if (!last) return undefined
    const [xs, ys] = this.lines
    const points = [last.door.x, last.door.y]
    let state = 2 * last.vertex + last.axis
    const isForced = this.costs[state]! + last.cost >= FORCED
    for (;;) {
      const vertex = state >> 1
      points.unshift(xs[vertex % this.columns]!, ys[Math.floor(vertex / this.columns)]!)
      const previous = this.before[state]!
      if (previous < 0) {
        const { door } = starts[-previous - 1]!
        points.unshift(door.x, door.y)
        return { points: withoutStraightPoints(points), isForced }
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

  private entry(door: Door, ends: Ends): Entry[] {
    const [xs, ys] = this.lines
    const { x, y, dx, dy, cost = 0 } = door
    const axis = dx === 0 ? 1 : 0
    const [along, beside, at, across, way] = axis === 0 ? [xs, ys, x, y, dx] : [ys, xs, y, x, dy]
    const line = firstFrom(beside, across - 0.001)
    const ahead = way > 0 ? firstFrom(along, at + 2.5) : firstFrom(along, at - 2.5) - 1
    if (ahead < 0 || ahead >= along.length) return []
    const vertex = axis === 0 ? line * this.columns + ahead : ahead * this.columns + line
    const behind = vertex - (way > 0 ? (axis === 0 ? 1 : this.columns) : 0)
    const room = Math.abs(along[ahead]! - at)
    const other = behind < 0 ? FREE : this.taken[axis][behind]!
    return [{ vertex, axis, cost: cost + room + this.sharingCost(other, ends), door }]
  }

  private sharingCost(other: number, { from, to }: Ends): number {
    if (other === FREE) return 0
    const known = other === SHARED ? undefined : this.ends[other - 1]!
    return known && (known.from === from || known.to === to) ? JOINED : FORCED
  }

  private search(
    starts: readonly Entry[],
    targets: readonly Entry[],
    own: Uint8Array,
    ends: Ends,
  ): Entry | undefined {
    const { columns, costs, before, heap, around, blocked, taken } = this
    const [xs, ys] = this.lines
    const rows = ys.length
    costs.fill(Number.POSITIVE_INFINITY)
    heap.clear()
    /** As far as any way still has to go. */
    let [minX, minY, maxX, maxY] = [Infinity, Infinity, -Infinity, -Infinity]
    for (const { vertex } of targets) {
      const [x, y] = [xs[vertex % columns]!, ys[Math.floor(vertex / columns)]!]
      ;[minX, minY, maxX, maxY] = [Math.min(minX, x), Math.min(minY, y), Math.max(maxX, x), Math.max(maxY, y)]
    }
    const reach = (state: number, cost: number, previous: number) => {
      if (cost >= costs[state]!) return
      costs[state] = cost
      before[state] = previous
      const [x, y] = [xs[(state >> 1) % columns]!, ys[Math.floor((state >> 1) / columns)]!]
      heap.push(state, cost + Math.max(0, minX - x, x - maxX) + Math.max(0, minY - y, y - maxY))
    }
    starts.forEach(({ vertex, axis, cost }, index) => {
      reach(2 * vertex + axis, cost, -index - 1)
    })
    const isForeign = (stretch: number, axis: 0 | 1) => taken[axis][stretch] !== FREE
    let found: Entry | undefined
    let least = Number.POSITIVE_INFINITY
    while (heap.size > 0 && heap.least < least) {
      const state = heap.pop()
      const [vertex, axis] = [state >> 1, (state & 1) as 0 | 1]
      const cost = costs[state]!
      for (const target of targets) {
        if (target.vertex !== vertex) continue
        const whole = cost + target.cost + (target.axis === axis ? 0 : BEND)
        if (whole >= least) continue
        least = whole
        found = target
        if (target.axis !== axis) {
          // The way turns here, so the last stretch is noted as one of its own.
          const turned = 2 * vertex + target.axis
          if (cost + BEND < costs[turned]!) {
            costs[turned] = cost + BEND
            before[turned] = state
          }
        }
      }
      const [x, y] = [vertex % columns, Math.floor(vertex / columns)]
      for (const next of [0, 1] as const) {
        const step = next === 0 ? 1 : columns
        const [place, count, line] = next === 0 ? [x, columns, xs] : [y, rows, ys]
        const across = next === 0 ? 1 : 0
        const acrossStep = next === 0 ? columns : 1
        for (const way of [-1, 1]) {
          const to = place + way
          if (to < 0 || to >= count) continue
          const stretch = way > 0 ? vertex : vertex - step
          if (blocked[next][stretch]! & IS_BLOCKED) continue
          const neighbour = vertex + way * step
          const length = Math.abs(line[to]! - line[place]!)
          let price =
            (blocked[next][stretch] ? 2 * length : length) + this.sharingCost(taken[next][stretch]!, ends)
          if (next !== axis) {
            price += BEND
            if (isForeign(vertex, next) || isForeign(vertex, axis)) price += TOUCH
          }
          if (
            taken[across][neighbour] !== FREE &&
            neighbour >= acrossStep &&
            taken[across][neighbour - acrossStep] !== FREE
          )
            price += CROSSING
          if (around[vertex] !== around[neighbour] && !own[around[neighbour]!]) price += FORCED
          reach(2 * neighbour + next, cost + price, state)
        }
      }
    }
    return found
  }
}

/** Whether two lines share a stretch that makes them look like one. */
export function runTogether(a: readonly number[], b: readonly number[]): boolean {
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
