// Makes room for labels that don't fit: the drawing is cut along a line, everything beyond the cut moves away, and the
// lines across it get longer.
import { memoizePerBox, type Rect } from '../layout/routes.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'
import type { AxisIndex, LabelObstacles } from './labelObstacles.ts'
import {
  LABEL_MARGIN_ALONG_LINE,
  LABEL_TO_LINE_END_GAP,
  LABEL_TO_LINE_GAP,
  LINK_LABEL_CLEARANCE,
  type PlacedLabel,
  placeLabels,
} from './placeLabels.ts'

/** A cut through the drawing at `at`. Everything beyond it moves by `by`. */
export interface CutThroughDiagram {
  axis: AxisIndex
  at: number
  by: number
}

/** Distance between a cut and the line that it runs along. */
const CUT_OFFSET = 0.5
/** Labels are at most this far from their lines. A closer cut could run between a label and its line. */
const MIN_CUT_TO_LABEL_DISTANCE = 4
/** A line may touch the border of a box. */
const BORDER_TOLERANCE = 1
/**
 * Maximum number of cuts that are tried for a label if all of them would push diagonal lines onto boxes. Larger cuts
 * hardly ever help.
 */
const MAX_TRIES = 8
/** A second round is needed, because cuts can move lines and boxes onto labels that had a free position. */
const MAX_ROUNDS = 2

/**
 * Places labels, and cuts the drawing to make room for those that don't fit. `stretch` applies the cuts, resets the
 * labels to their new preferred positions, and returns the new obstacles. Boxes are cut only if nothing else helps, and
 * solid boxes never.
 */
export function placeLabelsAndMakeSpace<Label extends PlacedLabel>(
  labels: readonly Label[],
  obstacles: LabelObstacles,
  getSolidBoxes: () => readonly Rect[],
  stretch: (cuts: readonly CutThroughDiagram[]) => LabelObstacles,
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

/** Returns the intervals that boxes occupy on an axis. Boxes without a gap between them share one interval. */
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
  readonly cuts: CutThroughDiagram[] = []
  private readonly obstacles: LabelObstacles
  /**
   * The intervals of all boxes, and those of boxes that may not grow. Computed for each axis when needed, because most
   * searches use only one.
   */
  private readonly intervalsOf: readonly ((axis: AxisIndex) => readonly Interval[])[]
  private readonly boxesNear: (slant: Diagonal) => readonly Rect[]

  constructor(obstacles: LabelObstacles, solidBoxes: readonly Rect[]) {
    this.obstacles = obstacles
    this.intervalsOf = [obstacles.boxes, solidBoxes].map(boxes =>
      memoizePerBox((axis: AxisIndex) => mergedIntervals(axis, boxes)),
    )
    this.boxesNear = memoizePerBox((slant: Diagonal) => boxesNearDiagonal(slant, obstacles))
  }

  /** Adds the smallest cut that makes enough room for the label. */
  addCutFor(label: PlacedLabel): void {
    const { obstacles } = this
    const cuts = label.spots
      ? cutsRightOfLabel(label, obstacles)
      : [
          ...[0, 1].flatMap(axis => cutsAlong(label, axis as AxisIndex, obstacles)),
          ...cutsThroughDiagonals(label),
        ]
    // If a tiny cut is enough, there was room for this label, but another one has taken it. Make room for both.
    for (const cut of cuts)
      if (cut.by <= LABEL_MARGIN_ALONG_LINE + CUT_OFFSET) cut.by += cut.axis === 0 ? label.w : label.h
    cuts.sort((a, b) => a.by - b.by)
    const smallestCut =
      this.findSmallestCut(cuts, this.intervalsOf[0]!) ?? this.findSmallestCut(cuts, this.intervalsOf[1]!)
    if (smallestCut) this.cuts.push(smallestCut)
  }

  /** Returns the first cut that runs through none of these intervals and doesn't push diagonal lines onto boxes. */
  private findSmallestCut(
    cuts: readonly CutThroughDiagram[],
    intervalsOf: (axis: AxisIndex) => readonly Interval[],
  ): CutThroughDiagram | undefined {
    let tries = 0
    for (const cut of cuts) {
      if (intervalsOf(cut.axis).some(([from, to]) => isBetween(cut.at, from, to))) continue
      if (this.keepsDiagonalsClear(cut)) return cut
      if (++tries === MAX_TRIES) break
    }
    return undefined
  }

  private keepsDiagonalsClear(cut: CutThroughDiagram): boolean {
    const { axis, at: position } = cut
    const cuts = [...this.cuts, cut]
    return this.obstacles.diagonals.every(slant => {
      const { line, at } = slant
      if (!isBetween(position, line[at + axis]!, line[at + 2 + axis]!)) return true
      const nearbyBoxes = this.boxesNear(slant)
      if (nearbyBoxes.length === 0) return true
      const movedLine = movePointsPastCuts(cuts, line.slice(at, at + 4))
      return !nearbyBoxes.some(box => crossesBox(movedLine, movePointsPastCuts(cuts, box)))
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

/** Returns the boxes that a diagonal segment doesn't cross yet, but might cross after a cut. */
function boxesNearDiagonal({ line, at }: Diagonal, obstacles: LabelObstacles): Rect[] {
  const segment = line.slice(at, at + 4)
  const [x, y, toX, toY] = segment as [number, number, number, number]
  const near = obstacles.boxesOverlapping(
    Math.min(x, toX),
    Math.min(y, toY),
    Math.max(x, toX),
    Math.max(y, toY),
  )
  return near.filter(box => !crossesBox(segment, box))
}

/** Returns the positions of points after the cuts. The points are given as x and y in turn. */
export function movePointsPastCuts(cuts: readonly CutThroughDiagram[], points: readonly number[]): number[] {
  const all: number[] = []
  for (let index = 0; index < points.length; index++) {
    const coordinate = points[index]!
    let moved = coordinate
    for (let at = 0; at < cuts.length; at++) {
      const cut = cuts[at]!
      if (cut.at < coordinate && cut.axis === index % 2) moved += cut.by
    }
    all.push(moved)
  }
  return all
}

/** Returns the position of a label after the cuts, or undefined if a cut might run between the label and its line. */
function applyCutsToLabel(
  cuts: readonly CutThroughDiagram[],
  { x, y, w, h }: PlacedLabel,
): { x: number; y: number } | undefined {
  const isCut = ({ axis, at }: CutThroughDiagram) =>
    Math.abs(at - (axis === 0 ? x : y)) < (axis === 0 ? w : h) / 2 + MIN_CUT_TO_LABEL_DISTANCE
  if (cuts.some(isCut)) return undefined
  const [movedX, movedY] = movePointsPastCuts(cuts, [x, y])
  return { x: movedX!, y: movedY! }
}

/** Returns a cut between the label of a loop and the next obstacle to its right. */
function cutsRightOfLabel({ x, y, w, h, line }: PlacedLabel, obstacles: LabelObstacles): CutThroughDiagram[] {
  const [from, to] = obstacles.freeGapsAlong(0, x - w / 2, x + w / 2, y - h / 2, y + h / 2, line)
  if (from !== x - w / 2) return []
  return [{ axis: 0, at: to! - CUT_OFFSET, by: w + LABEL_MARGIN_ALONG_LINE - (to! - from) }]
}

/** Returns cuts that make room for the label on its line, and cuts that make room next to the line. */
function cutsAlong(
  { line, w, h }: PlacedLabel,
  axis: AxisIndex,
  obstacles: LabelObstacles,
): CutThroughDiagram[] {
  const across = axis === 0 ? 1 : 0
  const length = axis === 0 ? w : h
  const breadth = axis === 0 ? h : w
  const neededLength = length + LABEL_MARGIN_ALONG_LINE
  const reach = LABEL_TO_LINE_GAP + breadth + LINK_LABEL_CLEARANCE
  const cuts: CutThroughDiagram[] = []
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
    /** Where nothing crosses the line. */
    const clear = gapsWithin(CUT_OFFSET)
    const crossed = gapsWithin(breadth / 2)
    for (let gap = 0; gap < crossed.length; gap += 2) {
      const from = crossed[gap]!
      const to = crossed[gap + 1]!
      // These are the ends of the line, and the points at which other lines cross it.
      const ends = Number(clear.includes(from)) + Number(clear.includes(to))
      const by = neededLength + ends * LABEL_TO_LINE_END_GAP + CUT_OFFSET - (to - from)
      add(axis, (from + to) / 2, by)
      add(axis, from + CUT_OFFSET, by)
      add(axis, to - CUT_OFFSET, by)
    }
    // Where nothing crosses the line, the label has enough length, but too little space next to the line.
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
        // A label on its line needs half of its size on each side. A label next to its line needs more space, but only
        // on one side.
        const missingBefore = (after < breadth / 2 ? reach : breadth / 2) + CUT_OFFSET - before
        const missingAfter = (before < breadth / 2 ? reach : breadth / 2) + CUT_OFFSET - after
        // Try a cut next to the line and one next to the obstacle, because sometimes only the obstacle can move.
        add(across, position - CUT_OFFSET, missingBefore)
        add(across, position - before + CUT_OFFSET, missingBefore)
        add(across, position + CUT_OFFSET, missingAfter)
        add(across, position + after - CUT_OFFSET, missingAfter)
      }
  }
  return cuts
}

/**
 * Returns cuts through the middle of diagonal segments. They move both halves away from each other and from the lines
 * that cross them.
 */
function cutsThroughDiagonals({ line, w, h }: PlacedLabel): CutThroughDiagram[] {
  const cuts: CutThroughDiagram[] = []
  for (let at = 0; at + 3 < line.length; at += 2)
    for (const axis of [0, 1] as const) {
      if (line[at] === line[at + 2] || line[at + 1] === line[at + 3]) continue
      cuts.push({ axis, at: (line[at + axis]! + line[at + 2 + axis]!) / 2, by: axis === 0 ? w : h })
    }
  return cuts
}
