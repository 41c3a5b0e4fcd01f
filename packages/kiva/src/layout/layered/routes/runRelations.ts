// How two runs of the same gap lie to each other.
import type { EdgeRuns } from './edgeRuns.ts'

const TOLERANCE = 0.5
/** Only runs that come this near are compared. */
const REACH = 2

export function runLeft({ from, to }: EdgeRuns, run: number): number {
  return Math.min(from[run]!, to[run]!)
}

export function runRight({ from, to }: EdgeRuns, run: number): number {
  return Math.max(from[run]!, to[run]!)
}

export function runsOverlap(runs: EdgeRuns, a: number, b: number): boolean {
  return runLeft(runs, a) < runRight(runs, b) - TOLERANCE && runLeft(runs, b) < runRight(runs, a) - TOLERANCE
}

export function shareEnd({ from, to }: EdgeRuns, a: number, b: number): boolean {
  return Math.abs(from[a]! - from[b]!) < TOLERANCE || Math.abs(to[a]! - to[b]!) < TOLERANCE
}

/** Two runs that may not travel at the same level. */
export function runsConflict(runs: EdgeRuns, a: number, b: number): boolean {
  return runsOverlap(runs, a, b) && !shareEnd(runs, a, b)
}

export function runsTouch(runs: EdgeRuns, a: number, b: number): boolean {
  return (
    runLeft(runs, a) <= runRight(runs, b) + TOLERANCE && runLeft(runs, b) <= runRight(runs, a) + TOLERANCE
  )
}

/** How often two runs cross when `a` travels above `b`. */
export function crossingsAbove(runs: EdgeRuns, a: number, b: number): number {
  return +isWithin(runs, runs.to[a]!, b) + +isWithin(runs, runs.from[b]!, a)
}

function isWithin(runs: EdgeRuns, x: number, run: number): boolean {
  return x >= runLeft(runs, run) - TOLERANCE && x <= runRight(runs, run) + TOLERANCE
}

/** Calls `see` with each pair of places in `list` whose runs lie near each other, the smaller place first. */
export function forNearRuns(
  runs: EdgeRuns,
  list: readonly number[],
  see: (first: number, second: number) => void,
): void {
  const sorted = list.map((_, place) => place)
  sorted.sort((a, b) => runLeft(runs, list[a]!) - runLeft(runs, list[b]!) || a - b)
  for (let at = 0; at < sorted.length; at++) {
    const place = sorted[at]!
    const reach = runRight(runs, list[place]!) + REACH
    for (let next = at + 1; next < sorted.length; next++) {
      const other = sorted[next]!
      if (runLeft(runs, list[other]!) > reach) break
      see(Math.min(place, other), Math.max(place, other))
    }
  }
}
