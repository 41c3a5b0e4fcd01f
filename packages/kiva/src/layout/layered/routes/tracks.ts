// Gives runs that would hide one another levels of their own, and gaps the room for them.

import type { Bands } from '../gaps.ts'
import { listByOwner } from '../lists.ts'
import type { EdgeRuns, RunGaps } from './edgeRuns.ts'
import { compareCurves } from './runCurves.ts'
import { forNearRuns, runsConflict, runsOverlap, runsTouch, shareEnd } from './runRelations.ts'
import { assignTrackLevels, PAIRWISE_RUNS } from './trackLevels.ts'

/** Runs that travel less are upright lines. */
const UPRIGHT = 0.5
/** What a gap asks for when curves run against each other, as a part of the longest way in it. */
const REQUEST = 0.5
const HIGHEST_REQUEST = 3
/** A curve that travels further can't be told from one that it crosses, however high the gap. */
const FLAT = 500

interface Spacing {
  /** Free room above the first level and below the last. */
  margin: number
  least: number
  most: number
}
const STEPS: Spacing = { margin: 18, least: 10, most: 14 }
const CURVES: Spacing = { margin: 28, least: 12, most: 12 }

/** Writes the levels of the runs, and what the gaps must hold. */
export function assignEdgeTracks(runs: EdgeRuns, gaps: RunGaps, curved: boolean): void {
  const owners = runs.rank.map((rank, run) =>
    Math.abs(runs.from[run]! - runs.to[run]!) < UPRIGHT ? -1 : rank,
  )
  const { start, items } = listByOwner(gaps.next.length, owners)
  for (let rank = 0; rank < gaps.next.length; rank++) {
    const list = Array.from(items.subarray(start[rank], start[rank + 1]))
    if (list.length === 0) continue
    if (curved) assignCurvedTracks(runs, gaps, rank, list)
    else gaps.tracks[rank] = assignTrackLevels(runs, list, false)
  }
}

/** Curves keep their shape, unless several would run so close that they read as one. */
function assignCurvedTracks(runs: EdgeRuns, gaps: RunGaps, rank: number, list: readonly number[]): void {
  if (list.length > PAIRWISE_RUNS) return
  const crowded = findCrowdedRuns(runs, list, gaps.height[rank]!)
  if (crowded.size === 0) return
  const { from, to, wide, levels } = runs
  const beside = new Set<number>()
  let opposed = 0
  let parallel = 0
  forNearRuns(runs, list, (first, second) => {
    const a = list[first]!
    const b = list[second]!
    if (crowded.has(a) && crowded.has(b)) {
      if (!runsOverlap(runs, a, b)) return
      if (from[a]! < to[a]! !== from[b]! < to[b]!) opposed++
      else if (!shareEnd(runs, a, b)) parallel++
    } else if ((crowded.has(a) || crowded.has(b)) && runsTouch(runs, a, b)) {
      beside.add(a)
      beside.add(b)
    }
  })
  const isFlat = list.some(run => Math.abs(from[run]! - to[run]!) > FLAT)
  if (parallel < opposed && !isFlat) {
    for (const run of list) {
      gaps.request[rank] = Math.max(gaps.request[rank]!, REQUEST * Math.abs(from[run]! - to[run]!))
    }
    return
  }
  const tracked = list.filter(run => crowded.has(run) || (beside.has(run) && !wide[run]))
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
  const curvesNear = compareCurves(runs, height)
  forNearRuns(runs, list, (first, second) => {
    const a = list[first]!
    const b = list[second]!
    if (crowded.has(a) && crowded.has(b)) return
    if (from[a]! < to[a]! !== from[b]! < to[b]! || !runsConflict(runs, a, b) || !curvesNear(a, b)) return
    crowded.add(a)
    crowded.add(b)
  })
  return crowded
}

/** Makes the gaps high enough for what was assigned. */
export function growGaps(gaps: Float64Array, runGaps: RunGaps, rankSep: number, curved: boolean): void {
  const { margin, least } = curved ? CURVES : STEPS
  for (let rank = 0; rank < gaps.length; rank++) {
    const tracks = runGaps.tracks[rank]!
    const wanted =
      tracks > 0
        ? 2 * margin + (tracks - 1) * least
        : Math.min(HIGHEST_REQUEST * rankSep, runGaps.request[rank]!)
    gaps[rank]! += Math.max(0, wanted - runGaps.height[rank]!)
  }
}

/** The height at which a run travels on one of its levels. */
export function trackY(
  runs: EdgeRuns,
  gaps: RunGaps,
  bands: Bands,
  run: number,
  level: number,
  curved: boolean,
): number {
  const { margin, most } = curved ? CURVES : STEPS
  const rank = runs.rank[run]!
  const top = bands.bottom[rank]!
  const bottom = bands.top[gaps.next[rank]!]!
  const count = curved ? runs.levels[run]! : gaps.tracks[rank]!
  const spacing = count > 1 ? Math.min(most, (bottom - top - 2 * margin) / (count - 1)) : 0
  return (top + bottom) / 2 + (level - (count - 1) / 2) * spacing
}
