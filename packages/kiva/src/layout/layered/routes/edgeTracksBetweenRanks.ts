// Finds edges that would hide each other where they run sideways between two ranks. Assigns separate heights (levels)
// to them, and makes the gap between the ranks high enough.

import { groupIndicesByOwner } from '../compactLists.ts'
import type { RankVerticalBounds } from '../rankGaps.ts'
import {
  edgeRunsNeedSeparateLevels,
  edgeRunsOverlap,
  edgeRunsShareEnd,
  forEachNearbyPair,
  runsTouch,
} from './compareRunsBetweenRanks.ts'
import { createCurveProximityCheck } from './edgeCurves.ts'
import type { EdgeRuns, RankGapSizes } from './edgeRunsBetweenRanks.ts'
import { assignTrackLevels, MAX_PAIRWISE_COMPARED_EDGE_RUNS } from './edgeTrackLevels.ts'

/** A run that travels sideways by less than this is a vertical line. */
const MIN_TRAVEL = 0.5
/**
 * Height of a gap in which curves run in opposite directions, as a fraction of the longest distance that a curve
 * travels sideways.
 */
const GAP_PER_TRAVEL = 0.5
const MAX_GAP_FACTOR = 3
/** Curves that travel further than this can't be told apart where they cross, however high the gap is. */
const MAX_CROSSING_TRAVEL = 500

interface LevelSpacing {
  /**
   * `margin` is the free space above the first level and below the last one. `min` and `max` limit the distance between
   * two levels.
   */
  margin: number
  min: number
  max: number
}
const STEP_SPACING: LevelSpacing = { margin: 18, min: 10, max: 14 }
const CURVE_SPACING: LevelSpacing = { margin: 28, min: 12, max: 12 }

/** Assigns levels to the runs, and sets how much space each gap needs. */
export function assignEdgeTracks(runs: EdgeRuns, gaps: RankGapSizes, isCurved: boolean): void {
  const owners = runs.rank.map((rank, run) =>
    Math.abs(runs.from[run]! - runs.to[run]!) < MIN_TRAVEL ? -1 : rank,
  )
  const { start, items } = groupIndicesByOwner(gaps.nextRank.length, owners)
  for (let rank = 0; rank < gaps.nextRank.length; rank++) {
    const list = Array.from(items.subarray(start[rank], start[rank + 1]))
    if (list.length === 0) continue
    if (isCurved) assignCurvedTracks(runs, gaps, rank, list)
    else gaps.tracks[rank] = assignTrackLevels(runs, list, false)
  }
}

/** Curves keep their shape, unless several of them are so close that they look like one. */
function assignCurvedTracks(runs: EdgeRuns, gaps: RankGapSizes, rank: number, list: readonly number[]): void {
  if (list.length > MAX_PAIRWISE_COMPARED_EDGE_RUNS) return
  const crowded = findCrowdedRuns(runs, list, gaps.height[rank]!)
  if (crowded.size === 0) return
  const { from, to, wide, levels } = runs
  const adjacentRuns = new Set<number>()
  let opposed = 0
  let parallel = 0
  forEachNearbyPair(runs, list, (first, second) => {
    const a = list[first]!
    const b = list[second]!
    if (crowded.has(a) && crowded.has(b)) {
      if (!edgeRunsOverlap(runs, a, b)) return
      if (from[a]! < to[a]! !== from[b]! < to[b]!) opposed++
      else if (!edgeRunsShareEnd(runs, a, b)) parallel++
    } else if ((crowded.has(a) || crowded.has(b)) && runsTouch(runs, a, b)) {
      adjacentRuns.add(a)
      adjacentRuns.add(b)
    }
  })
  const isFlat = list.some(run => Math.abs(from[run]! - to[run]!) > MAX_CROSSING_TRAVEL)
  // Most of these curves cross each other. They need no levels, but a higher gap, in which they cross at steeper
  // angles.
  if (parallel < opposed && !isFlat) {
    for (const run of list) {
      gaps.requestedHeight[rank] = Math.max(
        gaps.requestedHeight[rank]!,
        GAP_PER_TRAVEL * Math.abs(from[run]! - to[run]!),
      )
    }
    return
  }
  const tracked = list.filter(run => crowded.has(run) || (adjacentRuns.has(run) && !wide[run]))
  assignTrackLevels(runs, tracked, true)
  for (const run of tracked) gaps.tracks[rank] = Math.max(gaps.tracks[rank]!, levels[run]!)
}

function findCrowdedRuns(runs: EdgeRuns, list: readonly number[], height: number): Set<number> {
  const { from, to, wide, track, levels } = runs
  const wideRuns = list.filter(run => wide[run])
  assignTrackLevels(runs, wideRuns, true)
  const crowded = new Set(wideRuns.filter(run => levels[run]! > 1))
  for (const run of wideRuns) {
    track[run] = -1
    levels[run] = 0
  }
  const curvesNear = createCurveProximityCheck(runs, height)
  forEachNearbyPair(runs, list, (first, second) => {
    const a = list[first]!
    const b = list[second]!
    if (crowded.has(a) && crowded.has(b)) return
    if (
      from[a]! < to[a]! !== from[b]! < to[b]! ||
      !edgeRunsNeedSeparateLevels(runs, a, b) ||
      !curvesNear(a, b)
    )
      return
    crowded.add(a)
    crowded.add(b)
  })
  return crowded
}

/** Makes the gaps high enough for the assigned levels. */
export function enlargeRankGapsForTracks(
  gaps: Float64Array,
  runGaps: RankGapSizes,
  rankSep: number,
  curved: boolean,
): void {
  const { margin, min } = curved ? CURVE_SPACING : STEP_SPACING
  for (let rank = 0; rank < gaps.length; rank++) {
    const tracks = runGaps.tracks[rank]!
    const requiredHeight =
      tracks > 0
        ? 2 * margin + (tracks - 1) * min
        : Math.min(MAX_GAP_FACTOR * rankSep, runGaps.requestedHeight[rank]!)
    gaps[rank]! += Math.max(0, requiredHeight - runGaps.height[rank]!)
  }
}

/** Returns the y at which a run travels on one of its levels. */
export function trackY(
  runs: EdgeRuns,
  gaps: RankGapSizes,
  bands: RankVerticalBounds,
  run: number,
  level: number,
  curved: boolean,
): number {
  const { margin, max } = curved ? CURVE_SPACING : STEP_SPACING
  const rank = runs.rank[run]!
  const top = bands.bottom[rank]!
  const bottom = bands.top[gaps.nextRank[rank]!]!
  const count = curved ? runs.levels[run]! : gaps.tracks[rank]!
  const spacing = count > 1 ? Math.min(max, (bottom - top - 2 * margin) / (count - 1)) : 0
  return (top + bottom) / 2 + (level - (count - 1) / 2) * spacing
}
