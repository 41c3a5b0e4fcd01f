// Finds routes with any number of bends, by an A* search. Searching is slow, so the number of steps is limited for each
// drawing.
import { BEND_COST, LAST_RESORT_ROUTE_COST, type PortCandidate, type RouteGrid } from './routeGrid.ts'
import { type BoxPort, removeCollinearPoints } from './routes.ts'

/**
 * Maximum number of search steps for all lines of a drawing together, and for a single line. More steps rarely find a
 * route.
 */
const MAX_STEPS = 8000
const MAX_STEPS_PER_LINE = 1500
/** Maximum number of additional steps, for all lines of a drawing that would otherwise run through a box. */
const MAX_LAST_RESORT_STEPS = 20_000
/**
 * Factors for the estimated cost of the rest of a route. With a factor above 1, the search ends sooner, and the routes
 * are hardly longer.
 */
const ESTIMATE_WEIGHT = 3
const LAST_RESORT_ESTIMATE_WEIGHT = 20

export class AStarRouteFinder {
  private readonly grid: RouteGrid
  /**
   * A state is a vertex and the axis on which the line reaches it: 0 horizontally, 1 vertically. The arrays contain,
   * for each state, its lowest cost so far, the state before it, and whether it is finished. If a line starts at a
   * state, the previous one is `-1 - index` of the start port.
   */
  private readonly costs: Float64Array
  private readonly previousStates: Int32Array
  private readonly done: Uint8Array
  private readonly heap = new StatePriorityQueue()
  private stepsLeft = MAX_STEPS
  private lastResortStepsLeft = MAX_LAST_RESORT_STEPS

  constructor(grid: RouteGrid) {
    this.grid = grid
    const states = 2 * grid.xs.length * grid.ys.length
    this.costs = new Float64Array(states)
    this.previousStates = new Int32Array(states)
    this.done = new Uint8Array(states)
  }

  findRoute(
    startPorts: readonly PortCandidate[],
    targetPorts: readonly PortCandidate[],
  ): number[] | undefined {
    const maxSteps = Math.min(this.stepsLeft, MAX_STEPS_PER_LINE)
    const { route, steps } = this.search(startPorts, targetPorts, maxSteps, ESTIMATE_WEIGHT)
    this.stepsLeft -= steps
    return route
  }

  /** Finds a route for a line when all other methods have failed. */
  findAsLastResort(
    starts: readonly PortCandidate[],
    targets: readonly PortCandidate[],
  ): number[] | undefined {
    const { route, steps } = this.search(
      starts,
      targets,
      this.lastResortStepsLeft,
      LAST_RESORT_ESTIMATE_WEIGHT,
    )
    this.lastResortStepsLeft -= steps
    return route
  }

  private search(
    starts: readonly PortCandidate[],
    targets: readonly PortCandidate[],
    maxSteps: number,
    estimateWeight: number,
  ): { route?: number[]; steps: number } {
    const { grid, costs, previousStates, done, heap } = this
    const { columns, xs, ys } = grid
    const rows = ys.length
    // If lines may share gaps between boxes, the first search never enters a group that contains neither end of the
    // line. There usually is a way around such groups.
    const maxExtraCost =
      grid.shouldSpread && estimateWeight === ESTIMATE_WEIGHT
        ? LAST_RESORT_ROUTE_COST
        : Number.POSITIVE_INFINITY
    costs.fill(Number.POSITIVE_INFINITY)
    done.fill(0)
    heap.clear()
    let minX = Number.POSITIVE_INFINITY
    let minY = Number.POSITIVE_INFINITY
    let maxX = Number.NEGATIVE_INFINITY
    let maxY = Number.NEGATIVE_INFINITY
    for (const { exit } of targets) {
      const [x, y] = [xs[exit.column]!, ys[exit.row]!]
      minX = Math.min(minX, x)
      minY = Math.min(minY, y)
      maxX = Math.max(maxX, x)
      maxY = Math.max(maxY, y)
    }
    const reach = (vertex: number, x: number, y: number, axis: number, cost: number, previous: number) => {
      const state = 2 * vertex + axis
      if (cost >= costs[state]! || done[state] === 1) return
      costs[state] = cost
      previousStates[state] = previous
      // Estimate the minimum remaining cost.
      const [atX, atY] = [xs[x]!, ys[y]!]
      const distanceX = atX < minX ? minX - atX : atX > maxX ? atX - maxX : 0
      const distanceY = atY < minY ? minY - atY : atY > maxY ? atY - maxY : 0
      const needsBend = (distanceX > 0 && (distanceY > 0 || axis === 1)) || (distanceY > 0 && axis === 0)
      heap.push(state, cost + estimateWeight * (distanceX + distanceY + (needsBend ? BEND_COST : 0)))
    }
    starts.forEach(({ exit: { vertex, column, row, axis }, cost }, index) => {
      reach(vertex, column, row, axis, cost, -index - 1)
    })
    let found: { port: BoxPort; state: number } | undefined
    let lowestCost = Number.POSITIVE_INFINITY
    let steps = 0
    while (heap.size > 0 && heap.lowestStateCost < lowestCost && steps < maxSteps) {
      steps++
      const state = heap.popCheapestStateIndex()
      if (done[state] === 1) continue
      done[state] = 1
      const vertex = state >> 1
      const axis = state & 1
      const cost = costs[state]!
      const previous = previousStates[state]!
      // `behind` is the vertex from which the route comes. The route must not turn back to it.
      const behind = previous < 0 ? grid.nextVertexTowardsBox(starts[-previous - 1]!.exit) : previous >> 1
      for (let at = 0; at < targets.length; at++) {
        const { exit, cost: entering } = targets[at]!
        if (exit.vertex !== vertex || behind === grid.nextVertexTowardsBox(exit)) continue
        const totalCost = cost + entering + (exit.axis === axis ? 0 : BEND_COST)
        if (totalCost >= lowestCost) continue
        lowestCost = totalCost
        found = { port: exit.port, state }
      }
      const x = vertex % columns
      const y = (vertex - x) / columns
      const bendCost = grid.bendCost(vertex)
      for (let direction = 0; direction < 4; direction++) {
        const stepAxis = direction & 1
        const sign = direction < 2 ? -1 : 1
        const toX = stepAxis === 0 ? x + sign : x
        const toY = stepAxis === 0 ? y : y + sign
        if (toX < 0 || toY < 0 || toX >= columns || toY >= rows) continue
        const neighbor = toY * columns + toX
        if (neighbor === behind) continue
        const length = stepAxis === 0 ? sign * (xs[toX]! - xs[x]!) : sign * (ys[toY]! - ys[y]!)
        const isPlain = grid.marks[stepAxis]![sign < 0 ? neighbor : vertex] === 0
        const step = isPlain
          ? length
          : grid.stepCost(vertex, neighbor, stepAxis, stepAxis === 0 ? y : x, length)
        if (step >= length + maxExtraCost) continue
        reach(neighbor, toX, toY, stepAxis, cost + step + (stepAxis === axis ? 0 : bendCost), state)
      }
    }
    if (!found) return { steps }
    const points = [found.port.x, found.port.y]
    for (let { state } = found; ; ) {
      const vertex = state >> 1
      points.unshift(xs[vertex % columns]!, ys[Math.floor(vertex / columns)]!)
      const previous = previousStates[state]!
      if (previous < 0) {
        const { port } = starts[-previous - 1]!.exit
        points.unshift(port.x, port.y)
        return { route: removeCollinearPoints(points), steps }
      }
      state = previous
    }
  }
}

/** Priority queue that returns the states with the lowest costs first. */
class StatePriorityQueue {
  size = 0
  private readonly states: number[] = []
  private readonly costs: number[] = []

  get lowestStateCost(): number {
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

  popCheapestStateIndex(): number {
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
