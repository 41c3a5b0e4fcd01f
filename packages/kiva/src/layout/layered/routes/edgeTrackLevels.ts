// Assigns levels, which are heights at which edges run sideways between two ranks. Edges that would otherwise lie on
// top of each other get different levels. A run is the part of an edge between two ranks.

import {
  countEdgeRunCrossings,
  edgeRunsNeedSeparateLevels,
  forEachNearbyPair,
  leftXOfEdgeRun,
  rightXOfEdgeRun,
  runsTouch,
} from './compareRunsBetweenRanks.ts'
import type { EdgeRuns } from './edgeRunsBetweenRanks.ts'

/** Maximum number of runs that are compared pair by pair. */
export const MAX_PAIRWISE_COMPARED_EDGE_RUNS = 400

/**
 * Sets the level of each run (`track`), and the number of levels in its group of touching runs (`levels`). Returns how
 * many levels the gap between the ranks needs. For curves, each group begins at level 0.
 */
export function assignTrackLevels(runs: EdgeRuns, runIndices: readonly number[], isCurved: boolean): number {
  const width = (run: number) => rightXOfEdgeRun(runs, run) - leftXOfEdgeRun(runs, run)
  const sorted = Array.from(runIndices).sort(
    (a, b) => width(b) - width(a) || leftXOfEdgeRun(runs, a) - leftXOfEdgeRun(runs, b) || a - b,
  )
  const runGroups =
    sorted.length <= MAX_PAIRWISE_COMPARED_EDGE_RUNS
      ? assignPairwise(runs, sorted)
      : assignFirstFree(runs, sorted)
  let highest = -1
  for (const runGroup of runGroups) {
    let low = Number.POSITIVE_INFINITY
    let high = -1
    for (const run of runGroup) {
      low = Math.min(low, runs.track[run]!)
      high = Math.max(high, runs.track[run]!)
    }
    highest = Math.max(highest, high)
    for (const run of runGroup) {
      runs.levels[run] = high - low + 1
      if (isCurved) runs.track[run]! -= low
    }
  }
  return highest + 1
}

/**
 * Places one run above another if they cross less often that way. Returns groups of runs that touch, directly or
 * through other runs.
 */
function assignPairwise(runs: EdgeRuns, sorted: readonly number[]): number[][] {
  const conflicts: number[][] = sorted.map(() => [])
  const runsAbove: number[][] = sorted.map(() => [])
  const runsBelow: number[][] = sorted.map(() => [])
  const parents = sorted.map((_, index) => index)
  const leaderOf = (index: number): number => {
    let leader = index
    while (parents[leader] !== leader) {
      parents[leader] = parents[parents[leader]!]!
      leader = parents[leader]!
    }
    return leader
  }
  forEachNearbyPair(runs, sorted, (first, second) => {
    const a = sorted[first]!
    const b = sorted[second]!
    if (edgeRunsNeedSeparateLevels(runs, a, b)) {
      conflicts[first]!.push(second)
      conflicts[second]!.push(first)
    }
    if (!runsTouch(runs, a, b)) return
    parents[leaderOf(second)] = leaderOf(first)
    const preference = countEdgeRunCrossings(runs, a, b) - countEdgeRunCrossings(runs, b, a)
    if (preference === 0) return
    const [upper, lower] = preference < 0 ? [first, second] : [second, first]
    runsAbove[lower]!.push(upper)
    runsBelow[upper]!.push(lower)
  })

  const unplacedAbove = runsAbove.map(uppers => uppers.length)
  const placed = new Uint8Array(sorted.length)
  for (let count = 0; count < sorted.length; count++) {
    let next = -1
    for (let index = 0; index < sorted.length; index++) {
      if (!placed[index] && (next < 0 || unplacedAbove[index]! < unplacedAbove[next]!)) next = index
      if (next >= 0 && unplacedAbove[next] === 0) break
    }
    let level = 0
    for (const upper of runsAbove[next]!) {
      if (placed[upper]) level = Math.max(level, runs.track[sorted[upper]!]! + 1)
    }
    const usedLevels = new Set<number>()
    for (const other of conflicts[next]!) if (placed[other]) usedLevels.add(runs.track[sorted[other]!]!)
    while (usedLevels.has(level)) level++
    runs.track[sorted[next]!] = level
    placed[next] = 1
    for (const lower of runsBelow[next]!) unplacedAbove[lower]!--
  }

  const runGroups = new Map<number, number[]>()
  for (let index = 0; index < sorted.length; index++) {
    const run = sorted[index]!
    const leader = leaderOf(index)
    const members = runGroups.get(leader)
    if (members) members.push(run)
    else runGroups.set(leader, [run])
  }
  return [...runGroups.values()]
}

/** Places each run at the first level where it fits. Each run is a group of its own. */
function assignFirstFree(runs: EdgeRuns, sorted: readonly number[]): number[][] {
  const levels: number[][] = []
  for (const run of sorted) {
    const free = levels.findIndex(level => !level.some(other => edgeRunsNeedSeparateLevels(runs, run, other)))
    if (free < 0) levels.push([run])
    else levels[free]!.push(run)
    runs.track[run] = free < 0 ? levels.length - 1 : free
  }
  return sorted.map(run => [run])
}
