// Finds lines a way with few bends: along one row and two columns, or the other way around. Nearly all lines have one, in
// diagrams of any size, and it takes no search.
import { BEND, type Entry, FORCED, type Opening, type WayGrid } from './wayGrid.ts'
import { withoutStraightPoints } from './ways.ts'

/** To count what is left as more than it is ends the look at doors sooner: hardly a way crosses no other line. */
const EAGER = 1.6
/** A way that is hardly better isn't looked for. */
const HARDLY = 8
const LEVEL_FIRST = [0, 1] as const
const UPRIGHT_FIRST = [1, 0] as const

interface End extends Entry {
  /** What it costs to go straight on to each place of its row, and of its column. */
  runs: [level: Float64Array | undefined, upright: Float64Array | undefined]
}

export class PlainWays {
  private readonly grid: WayGrid
  /** Used anew for each line. */
  private readonly runs: Float64Array[] = []
  private usedRuns = 0
  /** Of each column and row, where the last way along it ended, since the next one mostly ends there, too. */
  private readonly ended: readonly [Int32Array, Int32Array]

  constructor(grid: WayGrid) {
    this.grid = grid
    this.ended = [new Int32Array(grid.xs.length), new Int32Array(grid.ys.length)]
  }

  /** What it costs to go straight on from a door to each place of its row or column, as far as nothing is in the way. */
  private runFrom({ opening, runs }: End, axis: 0 | 1, enough: number, most: number): Float64Array {
    const known = runs[axis]
    if (known) return known
    const { grid } = this
    const { vertex, column, row, door } = opening
    const [along, jump, at] = axis === 0 ? [grid.xs, 1, column] : [grid.ys, grid.columns, row]
    const costs = this.runs[this.usedRuns] ?? new Float64Array(Math.max(grid.xs.length, grid.ys.length))
    this.runs[this.usedRuns++] = costs
    costs.fill(Number.POSITIVE_INFINITY)
    runs[axis] = costs
    costs[at] = 0
    for (let way = -1; way <= 1; way += 2) {
      if (axis === opening.axis && way !== door.dx + door.dy) continue
      let cost = 0
      let from = vertex
      for (let place = at + way; place >= 0 && place < along.length; place += way) {
        const length = way * (along[place]! - along[place - way]!)
        const next = from + way * jump
        const step = grid.stepCost(from, next, axis, length)
        if (step >= length + most || cost >= enough) break
        cost += step
        costs[place] = cost
        from = next
      }
    }
    return costs
  }

  /** No step may cost `most` more than its length. */
  find(leaving: readonly Entry[], entering: readonly Entry[], most: number): number[] | undefined {
    const { xs, ys } = this.grid
    const [starts, targets] = [leaving, entering].map(entries =>
      entries.map((entry): End => ({ ...entry, runs: [undefined, undefined] })),
    ) as [End[], End[]]
    this.usedRuns = 0
    for (const places of this.ended) places.fill(-1)
    const pairs: { start: End; target: End; least: number }[] = []
    for (const start of starts) {
      for (const target of targets) {
        const [a, b] = [start.opening, target.opening]
        const [w, h] = [xs[b.column]! - xs[a.column]!, ys[b.row]! - ys[a.row]!]
        const [leaves, enters] = [w * a.door.dx + h * a.door.dy, -w * b.door.dx - h * b.door.dy]
        const isBehind = leaves < 0 || enters < 0
        const bends = a.axis !== b.axis ? (isBehind ? 3 : 1) : (w === 0 || h === 0) && !isBehind ? 0 : 2
        const least = start.cost + target.cost + Math.abs(w) + Math.abs(h) + bends * BEND
        pairs.push({ start, target, least })
      }
    }
    pairs.sort((a, b) => a.least - b.least)
    // Where it costs that much anyway, the nearest doors do.
    if (most > FORCED) pairs.length = Math.min(pairs.length, 5)
    let least = Number.POSITIVE_INFINITY
    let [from, to, middle, isLevel] = [starts[0]!.opening, targets[0]!.opening, 0, true]
    for (const { start, target, least: atLeast } of pairs) {
      const [a, b] = [start.opening, target.opening]
      const doors = start.cost + target.cost + HARDLY
      for (const axis of a.axis === 0 ? LEVEL_FIRST : UPRIGHT_FIRST) {
        // The other way around takes two more bends.
        if (EAGER * (axis === a.axis ? atLeast : atLeast + 2 * BEND) >= least) break
        const away = this.runFrom(start, axis, least, most)
        const back = this.runFrom(target, axis, least, most)
        const nearest = axis === 0 ? Math.min(a.column, b.column) : Math.min(a.row, b.row)
        const count = axis === 0 ? xs.length : ys.length
        const across = Math.abs(axis === 0 ? ys[a.row]! - ys[b.row]! : xs[a.column]! - xs[b.column]!)
        for (let step = 0; step < count; step++) {
          const line = nearest + step < count ? nearest + step : count - 1 - step
          const ends = doors + away[line]! + back[line]!
          if (ends + across >= least) continue
          const cost = ends + this.crossOver(a, b, axis, line, least - ends, most)
          if (cost >= least) continue
          least = cost - HARDLY
          from = a
          to = b
          middle = line
          isLevel = axis === 0
        }
      }
    }
    if (least === Number.POSITIVE_INFINITY) return undefined
    const [x1, y1, x2, y2] = [xs[from.column]!, ys[from.row]!, xs[to.column]!, ys[to.row]!]
    const between = isLevel ? [xs[middle]!, y1, xs[middle]!, y2] : [x1, ys[middle]!, x2, ys[middle]!]
    return withoutStraightPoints([from.door.x, from.door.y, x1, y1, ...between, x2, y2, to.door.x, to.door.y])
  }

  /** Of the stretch between two that run along `axis`, and of all bends. */
  private crossOver(
    from: Opening,
    to: Opening,
    axis: 0 | 1,
    line: number,
    enough: number,
    most: number,
  ): number {
    const { grid } = this
    const [start, end] = axis === 0 ? [from.row, to.row] : [from.column, to.column]
    const ended = this.ended[axis]
    const before = ended[line]!
    if (before >= Math.min(start, end) && before < Math.max(start, end)) return Number.POSITIVE_INFINITY
    const way = Math.sign(end - start)
    const isLeaving = line !== (axis === 0 ? from.column : from.row)
    const isEntering = line !== (axis === 0 ? to.column : to.row)
    const other = axis === 0 ? 1 : 0
    const along = axis === 0 ? grid.ys : grid.xs
    const jump = axis === 0 ? grid.columns : 1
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
      const step = grid.stepCost(vertex, vertex + way * jump, other, length)
      if (step >= length + most) {
        ended[line] = way > 0 ? place : place - 1
        return Number.POSITIVE_INFINITY
      }
      cost += step - length
      vertex += way * jump
    }
    return cost
  }
}
