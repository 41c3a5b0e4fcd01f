// How two runs of the same gap lie to each other.
import type { EdgeRuns } from './edgeRuns.ts'

const TOLERANCE = 0.5
/** Only runs that come this near are compared. */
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

/** Two runs that may not travel at the same level. */
export function runsNeedSeparateLevels(runs: EdgeRuns, firstRun: number, secondRun: number): boolean {
  return runsOverlap(runs, firstRun, secondRun) && !runsShareEnd(runs, firstRun, secondRun)
}

export function runsTouch(runs: EdgeRuns, firstRun: number, secondRun: number): boolean {
  return (
    leftXOfRun(runs, firstRun) <= rightXOfRun(runs, secondRun) + TOLERANCE &&
    leftXOfRun(runs, secondRun) <= rightXOfRun(runs, firstRun) + TOLERANCE
  )
}

/** How often two runs cross when `a` travels above `b`. */
export function countCrossingsIfAbove(runs: EdgeRuns, upperRun: number, lowerRun: number): number {
  return +isWithin(runs, runs.to[upperRun]!, lowerRun) + +isWithin(runs, runs.from[lowerRun]!, upperRun)
}

function isWithin(runs: EdgeRuns, x: number, run: number): boolean {
  return x >= leftXOfRun(runs, run) - TOLERANCE && x <= rightXOfRun(runs, run) + TOLERANCE
}

/** Calls `onPair` with each pair of places in `list` whose runs lie near each other, the smaller place first. */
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
