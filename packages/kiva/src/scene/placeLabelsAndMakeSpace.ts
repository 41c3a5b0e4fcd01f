// Stretches a drawing where a label has no room: what lies beyond a place moves on, and lines with it.
import { memoizePerBox, type Rect } from '../layout/routes.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'
import type { AxisIndex, LabelObstacles } from './labelObstacles.ts'
import {
  LABEL_MARGIN_ALONG_LINE,
  LABEL_TO_LINE_END_GAP,
  LABEL_TO_LINE_GAP,
  LABEL_TO_OTHER_LINES_GAP,
  type PlacedLabel,
  placeLabels,
} from './placeLabels.ts'

/** All that lies beyond `at` moves by so much. */
export interface AddedSpace {
  axis: AxisIndex
  at: number
  by: number
}

/** From a cut to the line that it runs beside. */
const CUT_OFFSET = 0.5
/** As near as labels stand to their lines. */
const LABEL_LINE_GAP = 4
/** A line may touch a box. */
const BORDER_TOLERANCE = 1
/** Where lines lean, so many cuts are tried for a label: if the smallest don't help, hardly any does. */
const MAX_TRIES = 8
/** What is moved can come in the way of others. */
const MAX_ROUNDS = 2

/**
 * Places labels, and makes room for those that find none. `stretch` moves what was drawn, and says where labels begin to
 * look again. Boxes grow only where nothing else helps, and `solid` ones never.
 */
export function placeLabelsAndMakeSpace<Label extends PlacedLabel>(
  labels: readonly Label[],
  obstacles: LabelObstacles,
  getSolidBoxes: () => readonly Rect[],
  stretch: (cuts: readonly AddedSpace[]) => LabelObstacles,
): void {
  let settled: ReadonlySet<Label> | undefined
  for (let round = 0; round < MAX_ROUNDS; round++) {
    const unplaced = placeLabels(labels, obstacles, { settled, canStretch: true })
    if (unplaced.length === 0) return
    const search = new CutSearch(obstacles, getSolidBoxes())
    for (const label of unplaced) search.addCutFor(label)
    const { cuts } = search
    const moved = labels.map(label => (unplaced.includes(label) ? undefined : applyCutsToLabel(cuts, label)))
    if (cuts.length > 0) obstacles = stretch(cuts)
    settled = new Set(labels.filter((label, index) => moved[index] && Object.assign(label, moved[index])))
    if (cuts.length === 0) break
  }
  placeLabels(labels, obstacles, { settled })
}

/** Where boxes stand along an axis. What has no gap is one. */
function mergedIntervals(axis: AxisIndex, boxes: readonly Rect[]): readonly Interval[] {
  const intervals: [from: number, to: number][] = []
  const sides = boxes.map(box => [box[axis], box[axis + 2]!] as const).sort((a, b) => a[0] - b[0])
  for (const [from, to] of sides) {
    const last = intervals.at(-1)
    if (last && from <= last[1]) last[1] = Math.max(last[1], to)
    else intervals.push([from, to])
  }
  return intervals
}

type Interval = readonly [from: number, to: number]
type Diagonal = LabelObstacles['diagonals'][number]

class CutSearch {
  readonly cuts: AddedSpace[] = []
  private readonly obstacles: LabelObstacles
  /** Of all boxes, and of those that may not grow. Most searches ask for one axis. */
  private readonly intervalsOf: readonly ((axis: AxisIndex) => readonly Interval[])[]
  private readonly boxesNear: (slant: Diagonal) => readonly Rect[]

  constructor(obstacles: LabelObstacles, solidBoxes: readonly Rect[]) {
    this.obstacles = obstacles
    this.intervalsOf = [obstacles.boxes, solidBoxes].map(boxes =>
      memoizePerBox((axis: AxisIndex) => mergedIntervals(axis, boxes)),
    )
    this.boxesNear = memoizePerBox((slant: Diagonal) => boxesNearDiagonal(slant, obstacles))
  }

  /** The least that helps. */
  addCutFor(label: PlacedLabel): void {
    const { obstacles } = this
    const cuts = label.spots
      ? cutsBeside(label, obstacles)
      : [
          ...[0, 1].flatMap(axis => cutsAlong(label, axis as AxisIndex, obstacles)),
          ...cutsThroughDiagonals(label),
        ]
    // Where there is room already, another label has taken it.
    for (const cut of cuts)
      if (cut.by <= LABEL_MARGIN_ALONG_LINE + CUT_OFFSET) cut.by += cut.axis === 0 ? label.w : label.h
    cuts.sort((a, b) => a.by - b.by)
    const found =
      this.findSmallestCut(cuts, this.intervalsOf[0]!) ?? this.findSmallestCut(cuts, this.intervalsOf[1]!)
    if (found) this.cuts.push(found)
  }

  /** The first that runs through none of these spans and keeps the lines that lean off boxes. */
  private findSmallestCut(
    cuts: readonly AddedSpace[],
    intervalsOf: (axis: AxisIndex) => readonly Interval[],
  ): AddedSpace | undefined {
    let tries = 0
    for (const cut of cuts) {
      if (intervalsOf(cut.axis).some(([from, to]) => isBetween(cut.at, from, to))) continue
      if (this.keepsDiagonalsClear(cut)) return cut
      if (++tries === MAX_TRIES) break
    }
    return undefined
  }

  private keepsDiagonalsClear(cut: AddedSpace): boolean {
    const { axis, at: position } = cut
    const cuts = [...this.cuts, cut]
    return this.obstacles.diagonals.every(slant => {
      const { line, at } = slant
      if (!isBetween(position, line[at + axis]!, line[at + 2 + axis]!)) return true
      const nearbyBoxes = this.boxesNear(slant)
      if (nearbyBoxes.length === 0) return true
      const movedLine = shiftPointsByAddedSpace(cuts, line.slice(at, at + 4))
      return !nearbyBoxes.some(box => crossesBox(movedLine, shiftPointsByAddedSpace(cuts, box)))
    })
  }
}

const isBetween = (at: number, from: number, to: number) => from < at !== to < at

const crossesBox = (line: readonly number[], [left, top, right, bottom]: readonly number[]) =>
  polylineCrossesBox(
    line,
    left! + BORDER_TOLERANCE,
    top! + BORDER_TOLERANCE,
    right! - BORDER_TOLERANCE,
    bottom! - BORDER_TOLERANCE,
  )

/** Those that it might run through once they have moved. */
function boxesNearDiagonal({ line, at }: Diagonal, obstacles: LabelObstacles): Rect[] {
  const segment = line.slice(at, at + 4)
  const [x, y, toX, toY] = segment as [number, number, number, number]
  const near = obstacles.boxesIn(Math.min(x, toX), Math.min(y, toY), Math.max(x, toX), Math.max(y, toY))
  return near.filter(box => !crossesBox(segment, box))
}

/** Where points are by now, whose x and y come in turn. */
export function shiftPointsByAddedSpace(
  addedSpaces: readonly AddedSpace[],
  points: readonly number[],
): number[] {
  const all: number[] = []
  for (let index = 0; index < points.length; index++) {
    const place = points[index]!
    let moved = place
    for (let at = 0; at < addedSpaces.length; at++) {
      const cut = addedSpaces[at]!
      if (cut.at < place && cut.axis === index % 2) moved += cut.by
    }
    all.push(moved)
  }
  return all
}

/** Where a label is by now, unless a cut runs between it and its line. */
function applyCutsToLabel(
  cuts: readonly AddedSpace[],
  { x, y, w, h }: PlacedLabel,
): { x: number; y: number } | undefined {
  const isCut = ({ axis, at }: AddedSpace) =>
    Math.abs(at - (axis === 0 ? x : y)) < (axis === 0 ? w : h) / 2 + LABEL_LINE_GAP
  if (cuts.some(isCut)) return undefined
  const [movedX, movedY] = shiftPointsByAddedSpace(cuts, [x, y])
  return { x: movedX!, y: movedY! }
}

/** Between a loop with its label and what stands to their right. */
function cutsBeside({ x, y, w, h, line }: PlacedLabel, obstacles: LabelObstacles): AddedSpace[] {
  const [from, to] = obstacles.freeGapsAlong(0, x - w / 2, x + w / 2, y - h / 2, y + h / 2, line)
  if (from !== x - w / 2) return []
  return [{ axis: 0, at: to! - CUT_OFFSET, by: w + LABEL_MARGIN_ALONG_LINE - (to! - from) }]
}

/** Between the lines that cross its own, and between those that run beside it. */
function cutsAlong({ line, w, h }: PlacedLabel, axis: AxisIndex, obstacles: LabelObstacles): AddedSpace[] {
  const across = axis === 0 ? 1 : 0
  const length = axis === 0 ? w : h
  const breadth = axis === 0 ? h : w
  const neededLength = length + LABEL_MARGIN_ALONG_LINE
  const reach = LABEL_TO_LINE_GAP + breadth + LABEL_TO_OTHER_LINES_GAP
  const cuts: AddedSpace[] = []
  const add = (axis: AxisIndex, at: number, by: number) => {
    if (by > 0) cuts.push({ axis, at, by })
  }
  for (let at = 0; at + 3 < line.length; at += 2) {
    const position = line[at + across]!
    if (position !== line[at + 2 + across]) continue
    const low = Math.min(line[at + axis]!, line[at + 2 + axis]!)
    const high = Math.max(line[at + axis]!, line[at + 2 + axis]!)
    const gapsWithin = (room: number) =>
      obstacles.freeGapsAlong(axis, low, high, position - room, position + room, line)
    const crossed = gapsWithin(breadth / 2)
    for (let gap = 0; gap < crossed.length; gap += 2) {
      const from = crossed[gap]!
      const to = crossed[gap + 1]!
      const ends = Number(from === low) + Number(to === high)
      const by = neededLength + ends * LABEL_TO_LINE_END_GAP + CUT_OFFSET - (to - from)
      add(axis, (from + to) / 2, by)
      add(axis, from + CUT_OFFSET, by)
      add(axis, to - CUT_OFFSET, by)
    }
    // Where nothing crosses the line, it is only too near to others.
    const clear = gapsWithin(CUT_OFFSET)
    for (let gap = 0; gap < clear.length; gap += 2)
      for (let start = clear[gap]!; start + neededLength <= clear[gap + 1]!; start += neededLength) {
        const acrossGaps = obstacles.freeGapsAlong(
          across,
          position - reach,
          position + reach,
          start,
          start + neededLength,
          line,
        )
        let ownGap = 0
        while (
          ownGap < acrossGaps.length &&
          (acrossGaps[ownGap]! > position || acrossGaps[ownGap + 1]! < position)
        )
          ownGap += 2
        if (ownGap === acrossGaps.length) continue
        const before = position - acrossGaps[ownGap]!
        const after = acrossGaps[ownGap + 1]! - position
        // It stands on its line, or beside it.
        const missingBefore = (after < breadth / 2 ? reach : breadth / 2) + CUT_OFFSET - before
        const missingAfter = (before < breadth / 2 ? reach : breadth / 2) + CUT_OFFSET - after
        // What is in the way may move on alone, where the line can't without its boxes.
        add(across, position - CUT_OFFSET, missingBefore)
        add(across, position - before + CUT_OFFSET, missingBefore)
        add(across, position + CUT_OFFSET, missingAfter)
        add(across, position + after - CUT_OFFSET, missingAfter)
      }
  }
  return cuts
}

/** Both halves of a line that leans get away from each other, and from what crosses them. */
function cutsThroughDiagonals({ line, w, h }: PlacedLabel): AddedSpace[] {
  const cuts: AddedSpace[] = []
  for (let at = 0; at + 3 < line.length; at += 2)
    for (const axis of [0, 1] as const) {
      if (line[at] === line[at + 2] || line[at + 1] === line[at + 3]) continue
      cuts.push({ axis, at: (line[at + axis]! + line[at + 2 + axis]!) / 2, by: axis === 0 ? w : h })
    }
  return cuts
}
