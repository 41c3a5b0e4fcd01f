// Finds lines a way with few bends: along one row and two columns, or the other way around. Nearly all lines have one, in
// diagrams of any size, and it takes no search.
import { BEND, type Entry, FORCED, type Opening, type WayGrid } from './wayGrid.ts'
import { withoutStraightPoints } from './ways.ts'

/** To count what is left as more than it is ends the look at doors sooner: hardly a way crosses no other line. */
const EAGER = 1.6
/** A way that is hardly better isn't looked for. */
const HARDLY = 8
/** A box has a door on each. */
const SIDES = 4
const LEVEL_FIRST = [0, 1] as const
const UPRIGHT_FIRST = [1, 0] as const

/** What it costs to go straight on from a door along its row or column, as far as anybody has asked. */
interface Run {
  axis: 0 | 1
  /** Where its costs begin. */
  first: number
  /** The vertex at place 0. */
  base: number
  low: number
  high: number
  isLowOpen: boolean
  isHighOpen: boolean
}

export class PlainWays {
  private readonly grid: WayGrid
  /** Of the doors at the start and then of those at the end, each on level and upright, as far as they were asked for. */
  private readonly runs: (Run | undefined)[] = []
  /** Used anew for each line. */
  private readonly costs: Float64Array
  private usedCosts = 0
  /** Of each column and row, where the last way along it ended, since the next one mostly ends there, too. */
  private readonly ended: readonly [Int32Array, Int32Array]
  /** Of each door at the start with each one at the end, what a way costs at least. */
  private readonly pairs = new Float64Array(SIDES * SIDES)
  private most = FORCED
  private least = Number.POSITIVE_INFINITY

  constructor(grid: WayGrid) {
    this.grid = grid
    // Each door may be left, or entered, on level and upright.
    this.costs = new Float64Array(2 * SIDES * (grid.xs.length + grid.ys.length))
    this.ended = [new Int32Array(grid.xs.length), new Int32Array(grid.ys.length)]
  }

  private runFrom(opening: Opening, end: number, axis: 0 | 1): Run {
    const known = this.runs[2 * end + axis]
    if (known) return known
    const { xs, ys, columns } = this.grid
    const { column, row, door } = opening
    const at = axis === 0 ? column : row
    const base = axis === 0 ? row * columns : column
    const first = this.usedCosts
    this.usedCosts += axis === 0 ? xs.length : ys.length
    this.costs[first + at] = 0
    const ahead = axis === opening.axis ? door.dx + door.dy : 0
    const run = { axis, first, base, low: at, high: at, isLowOpen: ahead <= 0, isHighOpen: ahead >= 0 }
    this.runs[2 * end + axis] = run
    return run
  }

  /** Infinite where something is in the way. */
  private costTo(run: Run, place: number): number {
    if (place > run.high) {
      if (!run.isHighOpen) return Number.POSITIVE_INFINITY
      run.high = this.goOn(run, run.high, place, 1)
      run.isHighOpen = run.high === place
    } else if (place < run.low) {
      if (!run.isLowOpen) return Number.POSITIVE_INFINITY
      run.low = this.goOn(run, run.low, place, -1)
      run.isLowOpen = run.low === place
    }
    return place > run.high || place < run.low ? Number.POSITIVE_INFINITY : this.costs[run.first + place]!
  }

  /** Returns how far it came. */
  private goOn({ axis, first, base }: Run, from: number, to: number, way: number): number {
    const { grid, costs, most, least } = this
    const along = axis === 0 ? grid.xs : grid.ys
    const jump = axis === 0 ? 1 : grid.columns
    const marks = grid.marks[axis]
    const line = axis === 0 ? base / grid.columns : base
    let cost = costs[first + from]!
    for (let place = from; place !== to; place += way) {
      const length = way * (along[place + way]! - along[place]!)
      const vertex = base + place * jump
      let step = length
      if (marks[way > 0 ? vertex : vertex - jump] !== 0) {
        step = grid.stepCost(vertex, vertex + way * jump, axis, line, length)
        if (step >= length + most) return place
      }
      cost += step
      if (cost >= least) return place
      costs[first + place + way] = cost
    }
    return to
  }

  /** No step may cost `most` more than its length. */
  find(starts: readonly Entry[], targets: readonly Entry[], most: number): number[] | undefined {
    const { xs, ys } = this.grid
    this.runs.length = 0
    this.usedCosts = 0
    this.most = most
    this.least = Number.POSITIVE_INFINITY
    for (const places of this.ended) places.fill(-1)
    const { pairs } = this
    let count = 0
    for (const { opening: a, cost: leaving } of starts) {
      const { door: from, axis } = a
      const x = xs[a.column]!
      const y = ys[a.row]!
      for (const { opening: b, cost: entering } of targets) {
        const { door: to } = b
        const w = xs[b.column]! - x
        const h = ys[b.row]! - y
        const isBehind = w * from.dx + h * from.dy < 0 || w * to.dx + h * to.dy > 0
        const bends = axis !== b.axis ? (isBehind ? 3 : 1) : (w === 0 || h === 0) && !isBehind ? 0 : 2
        pairs[count++] = leaving + entering + Math.abs(w) + Math.abs(h) + bends * BEND
      }
    }
    // Where it costs that much anyway, the nearest doors do.
    let left = most > FORCED ? Math.min(5, count) : count
    let from = starts[0]!.opening
    let to = targets[0]!.opening
    let middle = 0
    let isLevel = true
    for (; left > 0; left--) {
      let nearest = 0
      for (let pair = 1; pair < count; pair++) if (pairs[pair]! < pairs[nearest]!) nearest = pair
      const atLeast = pairs[nearest]!
      if (EAGER * atLeast >= this.least) break
      pairs[nearest] = Number.POSITIVE_INFINITY
      const target = nearest % targets.length
      const start = (nearest - target) / targets.length
      const { opening: a, cost: leaving } = starts[start]!
      const { opening: b, cost: entering } = targets[target]!
      const doors = leaving + entering + HARDLY
      for (const axis of a.axis === 0 ? LEVEL_FIRST : UPRIGHT_FIRST) {
        // The other way around takes two more bends.
        if (EAGER * (axis === a.axis ? atLeast : atLeast + 2 * BEND) >= this.least) break
        const away = this.runFrom(a, start, axis)
        const back = this.runFrom(b, SIDES + target, axis)
        const along = axis === 0 ? xs : ys
        const first = axis === 0 ? a.column : a.row
        const last = axis === 0 ? b.column : b.row
        const across = Math.abs(axis === 0 ? ys[a.row]! - ys[b.row]! : xs[a.column]! - xs[b.column]!)
        /** Whether the next line may do, too. */
        const look = (line: number) => {
          const ends = doors + this.costTo(away, line) + this.costTo(back, line)
          if (ends + across >= this.least) return false
          const cost = ends + this.crossOver(a, b, axis, line, this.least - ends)
          if (cost >= this.least) return true
          this.least = cost - HARDLY
          from = a
          to = b
          middle = line
          isLevel = axis === 0
          return true
        }
        const low = Math.min(first, last)
        const high = Math.max(first, last)
        // Between the ends first: as far as both come towards each other.
        this.costTo(away, last)
        this.costTo(back, first)
        const end = Math.min(high, away.high, back.high)
        for (let line = Math.max(low, away.low, back.low); line <= end; line++) look(line)
        for (let line = low - 1; line >= 0 && look(line); line--);
        for (let line = high + 1; line < along.length && look(line); line++);
      }
    }
    if (this.least === Number.POSITIVE_INFINITY) return undefined
    const [x1, y1, x2, y2] = [xs[from.column]!, ys[from.row]!, xs[to.column]!, ys[to.row]!]
    const between = isLevel ? [xs[middle]!, y1, xs[middle]!, y2] : [x1, ys[middle]!, x2, ys[middle]!]
    return withoutStraightPoints([from.door.x, from.door.y, x1, y1, ...between, x2, y2, to.door.x, to.door.y])
  }

  /** Of the stretch between two that run along `axis`, and of all bends. */
  private crossOver(from: Opening, to: Opening, axis: 0 | 1, line: number, enough: number): number {
    const { grid } = this
    const start = axis === 0 ? from.row : from.column
    const end = axis === 0 ? to.row : to.column
    const ended = this.ended[axis]
    const before = ended[line]!
    if (before >= Math.min(start, end) && before < Math.max(start, end)) return Number.POSITIVE_INFINITY
    const way = Math.sign(end - start)
    const isLeaving = line !== (axis === 0 ? from.column : from.row)
    const isEntering = line !== (axis === 0 ? to.column : to.row)
    const other = axis === 0 ? 1 : 0
    const along = axis === 0 ? grid.ys : grid.xs
    const jump = axis === 0 ? grid.columns : 1
    const marks = grid.marks[other]
    let vertex = axis === 0 ? start * grid.columns + line : line * grid.columns + start
    const last = vertex + (end - start) * jump
    let cost = way === 0 ? 0 : Math.abs(along[end]! - along[start]!)
    // Ways don't turn back on themselves.
    if (way === 0) {
      if (!isLeaving && !isEntering) return Number.POSITIVE_INFINITY
      if (from.axis !== axis) cost += grid.bendCost(from.vertex)
      if (to.axis !== axis) cost += grid.bendCost(to.vertex)
      return cost
    }
    if (isLeaving) cost += grid.bendCost(vertex) + (from.axis === axis ? 0 : grid.bendCost(from.vertex))
    else if (from.axis !== other) cost += grid.bendCost(vertex)
    else if (way !== from.door.dx + from.door.dy) return Number.POSITIVE_INFINITY
    if (isEntering) cost += grid.bendCost(last) + (to.axis === axis ? 0 : grid.bendCost(to.vertex))
    else if (to.axis !== other) cost += grid.bendCost(last)
    else if (way !== -to.door.dx - to.door.dy) return Number.POSITIVE_INFINITY
    for (let place = start; place !== end && cost < enough; place += way) {
      const length = way * (along[place + way]! - along[place]!)
      if (marks[way > 0 ? vertex : vertex - jump] !== 0) {
        const step = grid.stepCost(vertex, vertex + way * jump, other, line, length)
        if (step >= length + this.most) {
          ended[line] = way > 0 ? place : place - 1
          return Number.POSITIVE_INFINITY
        }
        cost += step - length
      }
      vertex += way * jump
    }
    return cost
  }
}
