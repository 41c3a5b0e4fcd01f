// Compares the positions of two runs in the same gap. A run is the part of an edge between two ranks.
import type { EdgeRuns } from './edgeRunsBetweenRanks.ts'

const TOLERANCE = 0.5
/** Runs that are further apart than this aren't compared. */
const MAX_DISTANCE = 2

export function leftXOfEdgeRun({ from, to }: EdgeRuns, runIndex: number): number {
  return Math.min(from[runIndex]!, to[runIndex]!)
}

export function rightXOfEdgeRun({ from, to }: EdgeRuns, runIndex: number): number {
  return Math.max(from[runIndex]!, to[runIndex]!)
}

export function edgeRunsOverlap(runs: EdgeRuns, firstIndex: number, secondIndex: number): boolean {
  return (
    leftXOfEdgeRun(runs, firstIndex) < rightXOfEdgeRun(runs, secondIndex) - TOLERANCE &&
    leftXOfEdgeRun(runs, secondIndex) < rightXOfEdgeRun(runs, firstIndex) - TOLERANCE
  )
}

export function edgeRunsShareEnd({ from, to }: EdgeRuns, firstIndex: number, secondIndex: number): boolean {
  return (
    Math.abs(from[firstIndex]! - from[secondIndex]!) < TOLERANCE ||
    Math.abs(to[firstIndex]! - to[secondIndex]!) < TOLERANCE
  )
}

/** Whether two runs need different heights (levels) to travel sideways, because they overlap and don't share an end. */
export function edgeRunsNeedSeparateLevels(runs: EdgeRuns, firstIndex: number, secondIndex: number): boolean {
  return edgeRunsOverlap(runs, firstIndex, secondIndex) && !edgeRunsShareEnd(runs, firstIndex, secondIndex)
}

export function runsTouch(runs: EdgeRuns, firstIndex: number, secondIndex: number): boolean {
  return (
    leftXOfEdgeRun(runs, firstIndex) <= rightXOfEdgeRun(runs, secondIndex) + TOLERANCE &&
    leftXOfEdgeRun(runs, secondIndex) <= rightXOfEdgeRun(runs, firstIndex) + TOLERANCE
  )
}

/** Returns how often two runs cross if `upperIndex` travels sideways above `lowerIndex`. */
export function countEdgeRunCrossings(runs: EdgeRuns, upperIndex: number, lowerIndex: number): number {
  return (
    +isWithin(runs, runs.to[upperIndex]!, lowerIndex) + +isWithin(runs, runs.from[lowerIndex]!, upperIndex)
  )
}

function isWithin(runs: EdgeRuns, x: number, runIndex: number): boolean {
  return x >= leftXOfEdgeRun(runs, runIndex) - TOLERANCE && x <= rightXOfEdgeRun(runs, runIndex) + TOLERANCE
}

/**
 * Calls `onPair` for each two runs that are close to each other. Passes their indices in `list`, the smaller one first.
 */
export function forEachNearbyPair(
  runs: EdgeRuns,
  list: readonly number[],
  onPair: (first: number, second: number) => void,
): void {
  const sorted = list.map((_, index) => index)
  sorted.sort((a, b) => leftXOfEdgeRun(runs, list[a]!) - leftXOfEdgeRun(runs, list[b]!) || a - b)
  for (let at = 0; at < sorted.length; at++) {
    const index = sorted[at]!
    const reach = rightXOfEdgeRun(runs, list[index]!) + MAX_DISTANCE
    for (let next = at + 1; next < sorted.length; next++) {
      const other = sorted[next]!
      if (leftXOfEdgeRun(runs, list[other]!) > reach) break
      onPair(Math.min(index, other), Math.max(index, other))
    }
  }
}
