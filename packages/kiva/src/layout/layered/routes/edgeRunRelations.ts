// Compares the positions of two runs in the same gap. A run is the part of an edge between two ranks.
import type { EdgeRuns } from './edgeRuns.ts'

const TOLERANCE = 0.5
/** Runs that are further apart than this aren't compared. */
const MAX_DISTANCE = 2

export function leftXOfRun({ from, to }: EdgeRuns, run: number): number {
  return Math.min(from[run]!, to[run]!)
}

export function rightXOfRun({ from, to }: EdgeRuns, run: number): number {
  return Math.max(from[run]!, to[run]!)
}

export function runsOverlap(runs: EdgeRuns, firstRun: number, secondRun: number): boolean {
  return (
    leftXOfRun(runs, firstRun) < rightXOfRun(runs, secondRun) - TOLERANCE &&
    leftXOfRun(runs, secondRun) < rightXOfRun(runs, firstRun) - TOLERANCE
  )
}

export function runsShareEnd({ from, to }: EdgeRuns, firstRun: number, secondRun: number): boolean {
  return (
    Math.abs(from[firstRun]! - from[secondRun]!) < TOLERANCE ||
    Math.abs(to[firstRun]! - to[secondRun]!) < TOLERANCE
  )
}

/** Whether two runs need different heights (levels) to travel sideways, because they overlap and don't share an end. */
export function runsNeedSeparateTrackLevels(runs: EdgeRuns, firstRun: number, secondRun: number): boolean {
  return runsOverlap(runs, firstRun, secondRun) && !runsShareEnd(runs, firstRun, secondRun)
}

export function runsTouch(runs: EdgeRuns, firstRun: number, secondRun: number): boolean {
  return (
    leftXOfRun(runs, firstRun) <= rightXOfRun(runs, secondRun) + TOLERANCE &&
    leftXOfRun(runs, secondRun) <= rightXOfRun(runs, firstRun) + TOLERANCE
  )
}

/** Returns how often two runs cross if `upperRun` travels sideways above `lowerRun`. */
export function countCrossingsIfAbove(runs: EdgeRuns, upperRun: number, lowerRun: number): number {
  return +isWithin(runs, runs.to[upperRun]!, lowerRun) + +isWithin(runs, runs.from[lowerRun]!, upperRun)
}

function isWithin(runs: EdgeRuns, x: number, run: number): boolean {
  return x >= leftXOfRun(runs, run) - TOLERANCE && x <= rightXOfRun(runs, run) + TOLERANCE
}

/**
 * Calls `onPair` for each two runs that are close to each other. Passes their indices in `list`, the smaller one first.
 */
export function forEachNearbyPair(
  runs: EdgeRuns,
  list: readonly number[],
  onPair: (first: number, second: number) => void,
): void {
  const sorted = list.map((_, place) => place)
  sorted.sort((a, b) => leftXOfRun(runs, list[a]!) - leftXOfRun(runs, list[b]!) || a - b)
  for (let at = 0; at < sorted.length; at++) {
    const place = sorted[at]!
    const reach = rightXOfRun(runs, list[place]!) + MAX_DISTANCE
    for (let next = at + 1; next < sorted.length; next++) {
      const other = sorted[next]!
      if (leftXOfRun(runs, list[other]!) > reach) break
      onPair(Math.min(place, other), Math.max(place, other))
    }
  }
}
