/*
 * Checks which levels runs get and how high their gap becomes, for curves and for steps. A helper
 * turns plain spans into the runs of one gap, assigns levels, then enlarges the gap. Table rows
 * hold the spans, the expected levels and the final height. The last test exceeds the 400 runs up
 * to which pairs are compared.
 */
import { expect, it } from 'vitest'
import type { EdgeRuns, RankGapSizes } from './edgeRunsBetweenRanks.ts'
import { assignEdgeTracks, enlargeRankGapsForTracks } from './edgeTracksBetweenRanks.ts'

/** Assigns levels to runs in a single gap that is 50 pixels high. */
function assign(spans: readonly (readonly [from: number, to: number])[], curved = true) {
  const count = spans.length
  // `wide` must match the gap: 100 is twice its height of 50.
  const runs: EdgeRuns = {
    start: Int32Array.of(0, count),
    from: Float64Array.from(spans, span => span[0]),
    to: Float64Array.from(spans, span => span[1]),
    rank: new Int32Array(count),
    lower: new Int32Array(count).fill(-1),
    wide: Uint8Array.from(spans, ([from, to]) => +(Math.abs(from - to) > 100)),
    track: new Int32Array(count).fill(-1),
    levels: new Int32Array(count),
  }
  const runGaps: RankGapSizes = {
    nextRank: Int32Array.of(1),
    height: Float64Array.of(50),
    tracks: new Int32Array(1),
    requestedHeight: new Float64Array(1),
  }
  // Starts equal to `runGaps.height`, so the result is the larger of 50 and the required height.
  const gaps = Float64Array.of(50)
  assignEdgeTracks(runs, runGaps, curved)
  // Must come second, because it reads the `tracks` and `requestedHeight` that the assignment
  // fills in.
  enlargeRankGapsForTracks(gaps, runGaps, 50, curved)
  return { track: Array.from(runs.track), height: gaps[0] }
}

// Level -1 means that a curve keeps its shape. Two levels need 2 * 28 + 12 = 68. Opposed curves
// get no levels, but half their longest travel as height: 240 / 2 = 120, below the cap of 3 * 50.
it.each<[name: string, spans: [from: number, to: number][], track: number[], height: number]>([
  ['one wide curve', [[0, 200]], [-1], 50],
  [
    'two that would look like one line',
    [
      [0, 200],
      [20, 220],
    ],
    [1, 0],
    68,
  ],
  [
    'two in opposite directions',
    [
      [0, 240],
      [260, 20],
    ],
    [-1, -1],
    120,
  ],
  [
    'two from the same point to both sides',
    [
      [0, 200],
      [0, -200],
    ],
    [-1, -1],
    50,
  ],
  ['a vertical line', [[10, 10.4]], [-1], 50],
])('curves: %s', (_name, spans, track, height) => {
  expect(assign(spans)).toEqual({ track, height })
})

// Four levels need 2 * 18 + 3 * 10 = 66, while two need only 46 and fit into 50. Shifted runs that
// go right cross less if the later one is above, hence the descending levels.
it.each<[name: string, spans: [from: number, to: number][], track: number[], height: number]>([
  [
    'two runs next to each other',
    [
      [0, 40],
      [60, 90],
    ],
    [0, 0],
    50,
  ],
  [
    'two runs from the same point to both sides',
    [
      [0, 40],
      [0, -90],
    ],
    [0, 0],
    50,
  ],
  [
    'two runs that would cross twice in the opposite order',
    [
      [0, 100],
      [20, 80],
    ],
    [0, 1],
    50,
  ],
  [
    'a separate level for each overlapping run',
    [
      [0, 100],
      [10, 110],
      [20, 120],
      [30, 130],
    ],
    [3, 2, 1, 0],
    66,
  ],
])('steps: %s', (_name, spans, track, height) => {
  expect(assign(spans, false)).toEqual({ track, height })
})

it("hundreds of runs are placed without comparing each pair, and still don't overlap", () => {
  // Each run overlaps the next two, by 15 and 5, but the third starts 5 after its end, so three
  // levels suffice.
  const spans = Array.from({ length: 500 }, (_, at): [number, number] => [at * 10, at * 10 + 25])
  expect(new Set(assign(spans, false).track)).toEqual(new Set([0, 1, 2]))
  // Curves in such a crowded gap return early and keep -1.
  expect(new Set(assign(spans).track)).toEqual(new Set([-1]))
})
