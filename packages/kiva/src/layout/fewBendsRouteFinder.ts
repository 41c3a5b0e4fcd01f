// Finds routes with few bends: along one row and two columns, or along one column and two rows. Nearly all lines have
// such a route, and it is found quickly.
import {
  BEND_COST,
  LAST_RESORT_ROUTE_COST,
  type PortCandidate,
  type PortExitPoint,
  type RouteGrid,
} from './routeGrid.ts'
import { removeCollinearPoints } from './routes.ts'

/**
 * Multiplies the minimum cost of a route, so that fewer pairs of ports are tried. Real routes usually cost more than
 * the minimum.
 */
const BOUND_FACTOR = 1.6
/** Routes that are better by less than this are ignored. */
const MIN_SAVING = 8
/** Number of sides of a box. Only the cheapest port on each side is tried. */
const SIDES_PER_BOX = 4
const HORIZONTAL_FIRST = [0, 1] as const
const VERTICAL_FIRST = [1, 0] as const

/**
 * The costs of running straight on from a port, along its row or column. They are calculated only as far as they are
 * needed.
 */
interface StraightRun {
  /** 0 horizontal, 1 vertical. In `LayoutLink.route`, it is the other way around. */
  axis: 0 | 1
  /** Index in `costs` at which the costs of this run begin. */
  first: number
  /** The first vertex of the row or column. */
  base: number
  /**
   * The costs between the positions `low` and `high` are known. `isLowOpen` and `isHighOpen` say whether the run may
   * continue beyond them.
   */
  low: number
  high: number
  isLowOpen: boolean
  isHighOpen: boolean
}

export class FewBendsRouteFinder {
  private readonly grid: RouteGrid
  /**
   * The runs of all start ports, then those of all end ports. Each port has a horizontal and a vertical run, which are
   * created when needed.
   */
  private readonly runs: (StraightRun | undefined)[] = []
  /** The costs of all runs. Reused for each line. */
  private readonly costs: Float64Array
  private usedCosts = 0
  /**
   * For each column and row, where the last route along it was blocked. The next route is usually blocked at the same
   * point.
   */
  private readonly blockedAt: readonly [Int32Array, Int32Array]
  /** The minimum cost of a route from each start port to each end port. */
  private readonly minPairCosts = new Float64Array(SIDES_PER_BOX * SIDES_PER_BOX)
  private maxExtraCost = LAST_RESORT_ROUTE_COST
  private bestCost = Number.POSITIVE_INFINITY

  constructor(grid: RouteGrid) {
    this.grid = grid
    // Room for a horizontal and a vertical run from each port, at both ends of the line.
    this.costs = new Float64Array(2 * SIDES_PER_BOX * (grid.xs.length + grid.ys.length))
    this.blockedAt = [new Int32Array(grid.xs.length), new Int32Array(grid.ys.length)]
  }

  private straightRunFromPort(exit: PortExitPoint, portIndex: number, axis: 0 | 1): StraightRun {
    const cached = this.runs[2 * portIndex + axis]
    if (cached) return cached
    const { xs, ys, columns } = this.grid
    const { column, row, port } = exit
    const at = axis === 0 ? column : row
    const base = axis === 0 ? row * columns : column
    const first = this.usedCosts
    this.usedCosts += axis === 0 ? xs.length : ys.length
    this.costs[first + at] = 0
    const ahead = axis === exit.axis ? port.dx + port.dy : 0
    const run = { axis, first, base, low: at, high: at, isLowOpen: ahead <= 0, isHighOpen: ahead >= 0 }
    this.runs[2 * portIndex + axis] = run
    return run
  }

  /** Returns the cost of going straight to a position, which is infinite if something is in the way. */
  private straightRunCost(run: StraightRun, columnOrRow: number): number {
    if (columnOrRow > run.high) {
      if (!run.isHighOpen) return Number.POSITIVE_INFINITY
      run.high = this.extendStraightRun(run, run.high, columnOrRow, 1)
      run.isHighOpen = run.high === columnOrRow
    } else if (columnOrRow < run.low) {
      if (!run.isLowOpen) return Number.POSITIVE_INFINITY
      run.low = this.extendStraightRun(run, run.low, columnOrRow, -1)
      run.isLowOpen = run.low === columnOrRow
    }
    return columnOrRow > run.high || columnOrRow < run.low
      ? Number.POSITIVE_INFINITY
      : this.costs[run.first + columnOrRow]!
  }

  /**
   * Calculates the costs of a run up to `to`. Returns the last position that it reached, which is earlier if the run is
   * blocked or too expensive.
   */
  private extendStraightRun(
    { axis, first, base }: StraightRun,
    from: number,
    to: number,
    direction: number,
  ): number {
    const { grid, costs, maxExtraCost, bestCost } = this
    const along = axis === 0 ? grid.xs : grid.ys
    const jump = axis === 0 ? 1 : grid.columns
    const marks = grid.marks[axis]
    const line = axis === 0 ? base / grid.columns : base
    let cost = costs[first + from]!
    for (let index = from; index !== to; index += direction) {
      const length = direction * (along[index + direction]! - along[index]!)
      const vertex = base + index * jump
      let step = length
      if (marks[direction > 0 ? vertex : vertex - jump] !== 0) {
        step = grid.stepCost(vertex, vertex + direction * jump, axis, line, length)
        if (step >= length + maxExtraCost) return index
      }
      cost += step
      if (cost >= bestCost) return index
      costs[first + index + direction] = cost
    }
    return to
  }

  /**
   * Finds a cheap route with few bends. Steps that cost at least `maxExtraCost` more than their length aren't allowed.
   */
  find(
    starts: readonly PortCandidate[],
    targets: readonly PortCandidate[],
    maxExtraCost: number,
  ): number[] | undefined {
    const { xs, ys } = this.grid
    this.runs.length = 0
    this.usedCosts = 0
    this.maxExtraCost = maxExtraCost
    this.bestCost = Number.POSITIVE_INFINITY
    for (const positions of this.blockedAt) positions.fill(-1)
    const { minPairCosts } = this
    let count = 0
    for (const { exit: a, cost: leaving } of starts) {
      const { port: from, axis } = a
      const x = xs[a.column]!
      const y = ys[a.row]!
      for (const { exit: b, cost: entering } of targets) {
        const { port: to } = b
        const w = xs[b.column]! - x
        const h = ys[b.row]! - y
        const isBehind = w * from.dx + h * from.dy < 0 || w * to.dx + h * to.dy > 0
        const bends = axis !== b.axis ? (isBehind ? 3 : 1) : (w === 0 || h === 0) && !isBehind ? 0 : 2
        minPairCosts[count++] = leaving + entering + Math.abs(w) + Math.abs(h) + bends * BEND_COST
      }
    }
    // If very expensive steps are allowed, it is enough to try the five pairs of ports with the lowest minimum costs.
    let pairsLeft = maxExtraCost > LAST_RESORT_ROUTE_COST ? Math.min(5, count) : count
    let from = starts[0]!.exit
    let to = targets[0]!.exit
    let connectingLine = 0
    let areRunsHorizontal = true
    for (; pairsLeft > 0; pairsLeft--) {
      let nearest = 0
      for (let pair = 1; pair < count; pair++)
        if (minPairCosts[pair]! < minPairCosts[nearest]!) nearest = pair
      const minCost = minPairCosts[nearest]!
      if (BOUND_FACTOR * minCost >= this.bestCost) break
      minPairCosts[nearest] = Number.POSITIVE_INFINITY
      const target = nearest % targets.length
      const start = (nearest - target) / targets.length
      const { exit: a, cost: leaving } = starts[start]!
      const { exit: b, cost: entering } = targets[target]!
      const portCosts = leaving + entering + MIN_SAVING
      for (const axis of a.axis === 0 ? HORIZONTAL_FIRST : VERTICAL_FIRST) {
        // Starting in the other direction needs two more bends.
        if (BOUND_FACTOR * (axis === a.axis ? minCost : minCost + 2 * BEND_COST) >= this.bestCost) break
        const away = this.straightRunFromPort(a, start, axis)
        const back = this.straightRunFromPort(b, SIDES_PER_BOX + target, axis)
        const along = axis === 0 ? xs : ys
        const first = axis === 0 ? a.column : a.row
        const last = axis === 0 ? b.column : b.row
        const across = Math.abs(axis === 0 ? ys[a.row]! - ys[b.row]! : xs[a.column]! - xs[b.column]!)
        /** Tries a route along one row or column. Returns whether the next one could still be better. */
        const tryLine = (line: number) => {
          const ends = portCosts + this.straightRunCost(away, line) + this.straightRunCost(back, line)
          if (ends + across >= this.bestCost) return false
          const cost = ends + this.connectionCost(a, b, axis, line, this.bestCost - ends)
          if (cost >= this.bestCost) return true
          this.bestCost = cost - MIN_SAVING
          from = a
          to = b
          connectingLine = line
          areRunsHorizontal = axis === 0
          return true
        }
        const low = Math.min(first, last)
        const high = Math.max(first, last)
        // First try the rows or columns between both ends, as far as the two runs can get towards each other.
        this.straightRunCost(away, last)
        this.straightRunCost(back, first)
        const end = Math.min(high, away.high, back.high)
        for (let line = Math.max(low, away.low, back.low); line <= end; line++) tryLine(line)
        for (let line = low - 1; line >= 0 && tryLine(line); line--);
        for (let line = high + 1; line < along.length && tryLine(line); line++);
      }
    }
    if (this.bestCost === Number.POSITIVE_INFINITY) return undefined
    const [x1, y1, x2, y2] = [xs[from.column]!, ys[from.row]!, xs[to.column]!, ys[to.row]!]
    const between = areRunsHorizontal
      ? [xs[connectingLine]!, y1, xs[connectingLine]!, y2]
      : [x1, ys[connectingLine]!, x2, ys[connectingLine]!]
    return removeCollinearPoints([from.port.x, from.port.y, x1, y1, ...between, x2, y2, to.port.x, to.port.y])
  }

  /** Returns the cost of the stretch that connects the runs from both ports, including all bends. */
  private connectionCost(
    from: PortExitPoint,
    to: PortExitPoint,
    axis: 0 | 1,
    line: number,
    maxCost: number,
  ): number {
    const { grid } = this
    const start = axis === 0 ? from.row : from.column
    const end = axis === 0 ? to.row : to.column
    const blocked = this.blockedAt[axis]
    const lastBlockedAt = blocked[line]!
    if (lastBlockedAt >= Math.min(start, end) && lastBlockedAt < Math.max(start, end))
      return Number.POSITIVE_INFINITY
    const direction = Math.sign(end - start)
    const isLeaving = line !== (axis === 0 ? from.column : from.row)
    const isEntering = line !== (axis === 0 ? to.column : to.row)
    const otherAxis = axis === 0 ? 1 : 0
    const along = axis === 0 ? grid.ys : grid.xs
    const jump = axis === 0 ? grid.columns : 1
    const marks = grid.marks[otherAxis]
    let vertex = axis === 0 ? start * grid.columns + line : line * grid.columns + start
    const last = vertex + (end - start) * jump
    let cost = direction === 0 ? 0 : Math.abs(along[end]! - along[start]!)
    // Routes don't turn back on themselves.
    if (direction === 0) {
      if (!isLeaving && !isEntering) return Number.POSITIVE_INFINITY
      if (from.axis !== axis) cost += grid.bendCost(from.vertex)
      if (to.axis !== axis) cost += grid.bendCost(to.vertex)
      return cost
    }
    if (isLeaving) cost += grid.bendCost(vertex) + (from.axis === axis ? 0 : grid.bendCost(from.vertex))
    else if (from.axis !== otherAxis) cost += grid.bendCost(vertex)
    else if (direction !== from.port.dx + from.port.dy) return Number.POSITIVE_INFINITY
    if (isEntering) cost += grid.bendCost(last) + (to.axis === axis ? 0 : grid.bendCost(to.vertex))
    else if (to.axis !== otherAxis) cost += grid.bendCost(last)
    else if (direction !== -to.port.dx - to.port.dy) return Number.POSITIVE_INFINITY
    for (let index = start; index !== end && cost < maxCost; index += direction) {
      const length = direction * (along[index + direction]! - along[index]!)
      if (marks[direction > 0 ? vertex : vertex - jump] !== 0) {
        const step = grid.stepCost(vertex, vertex + direction * jump, otherAxis, line, length)
        if (step >= length + this.maxExtraCost) {
          blocked[line] = direction > 0 ? index : index - 1
          return Number.POSITIVE_INFINITY
        }
        cost += step - length
      }
      vertex += direction * jump
    }
    return cost
  }
}
