// Stretches a drawing where a label has no room: what lies beyond a place moves on, and lines with it.
import { type Area, shared } from '../layout/ways.ts'
import { polylineCrossesBox } from '../svg/polyline.ts'
import type { Axis, LabelGround } from './labelGround.ts'
import { ALONE, BESIDE, END_ROOM, MARGIN, type PlacedLabel, placeLabels } from './placeLabels.ts'

/** All that lies beyond `at` moves by so much. */
export interface Cut {
  axis: Axis
  at: number
  by: number
}

/** From a cut to the line that it runs beside. */
const ASIDE = 0.5
/** As near as labels stand to their lines. */
const NEAR_LINE = 4
/** A line may touch a box. */
const TOUCH = 1
/** Where lines lean, so many cuts are tried for a label: if the smallest don't help, hardly any does. */
const MOST_TRIES = 8
/** What is moved can come in the way of others. */
const MOST_ROUNDS = 2

/**
 * Places labels, and makes room for those that find none. `stretch` moves what was drawn, and says where labels begin to
 * look again. Boxes grow only where nothing else helps, and `solid` ones never.
 */
export function placeWithRoom<Label extends PlacedLabel>(
  labels: readonly Label[],
  ground: LabelGround,
  solid: () => readonly Area[],
  stretch: (cuts: readonly Cut[]) => LabelGround,
): void {
  let settled: ReadonlySet<Label> | undefined
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const lost = placeLabels(labels, ground, { settled, mayGrow: true })
    if (lost.length === 0) return
    const room = new CutSearch(ground, solid())
    for (const label of lost) room.makeFor(label)
    const { cuts } = room
    const moved = labels.map(label => (lost.includes(label) ? undefined : movedLabel(cuts, label)))
    if (cuts.length > 0) ground = stretch(cuts)
    settled = new Set(labels.filter((label, index) => moved[index] && Object.assign(label, moved[index])))
    if (cuts.length === 0) break
  }
  placeLabels(labels, ground, { settled })
}

/** Where boxes stand along an axis. What has no gap is one. */
function spansAlong(axis: Axis, boxes: readonly Area[]): readonly Gap[] {
  const spans: [from: number, to: number][] = []
  const sides = boxes.map(box => [box[axis], box[axis + 2]!] as const).sort((a, b) => a[0] - b[0])
  for (const [from, to] of sides) {
    const last = spans.at(-1)
    if (last && from <= last[1]) last[1] = Math.max(last[1], to)
    else spans.push([from, to])
  }
  return spans
}

type Gap = readonly [from: number, to: number]
type Slant = LabelGround['slants'][number]

class CutSearch {
  readonly cuts: Cut[] = []
  private readonly ground: LabelGround
  /** Of all boxes, and of those that may not grow. Most searches ask for one axis. */
  private readonly spans: readonly ((axis: Axis) => readonly Gap[])[]
  private readonly besideOf: (slant: Slant) => readonly Area[]

  constructor(ground: LabelGround, solid: readonly Area[]) {
    this.ground = ground
    this.spans = [ground.boxes, solid].map(boxes => shared((axis: Axis) => spansAlong(axis, boxes)))
    this.besideOf = shared((slant: Slant) => boxesBeside(slant, ground))
  }

  /** The least that helps. */
  makeFor(label: PlacedLabel): void {
    const { ground } = this
    const cuts = label.spots
      ? cutsBeside(label, ground)
      : [...[0, 1].flatMap(axis => cutsAlong(label, axis as Axis, ground)), ...cutsThroughSlants(label)]
    // Where there is room already, another label has taken it.
    for (const cut of cuts) if (cut.by <= MARGIN + ASIDE) cut.by += cut.axis === 0 ? label.w : label.h
    cuts.sort((a, b) => a.by - b.by)
    const found = this.leastOf(cuts, this.spans[0]!) ?? this.leastOf(cuts, this.spans[1]!)
    if (found) this.cuts.push(found)
  }

  /** The first that runs through none of these spans and keeps the lines that lean off boxes. */
  private leastOf(cuts: readonly Cut[], spans: (axis: Axis) => readonly Gap[]): Cut | undefined {
    let tries = 0
    for (const cut of cuts) {
      if (spans(cut.axis).some(([from, to]) => isCut(cut.at, from, to))) continue
      if (this.keepsSlants(cut)) return cut
      if (++tries === MOST_TRIES) break
    }
    return undefined
  }

  private keepsSlants(cut: Cut): boolean {
    const { axis, at: place } = cut
    const cuts = [...this.cuts, cut]
    return this.ground.slants.every(slant => {
      const { line, at } = slant
      if (!isCut(place, line[at + axis]!, line[at + 2 + axis]!)) return true
      const beside = this.besideOf(slant)
      if (beside.length === 0) return true
      const moved = movedAll(cuts, line.slice(at, at + 4))
      return !beside.some(box => crosses(moved, movedAll(cuts, box)))
    })
  }
}

const isCut = (at: number, from: number, to: number) => from < at !== to < at

const crosses = (leg: readonly number[], [left, top, right, bottom]: readonly number[]) =>
  polylineCrossesBox(leg, left! + TOUCH, top! + TOUCH, right! - TOUCH, bottom! - TOUCH)

/** Those that it might run through once they have moved. */
function boxesBeside({ line, at }: Slant, ground: LabelGround): Area[] {
  const leg = line.slice(at, at + 4)
  const [x, y, toX, toY] = leg as [number, number, number, number]
  const near = ground.boxesIn(Math.min(x, toX), Math.min(y, toY), Math.max(x, toX), Math.max(y, toY))
  return near.filter(box => !crosses(leg, box))
}

/** Where points are by now, whose x and y come in turn. */
export function movedAll(cuts: readonly Cut[], points: readonly number[]): number[] {
  const all: number[] = []
  for (let index = 0; index < points.length; index++) {
    const place = points[index]!
    let moved = place
    for (let at = 0; at < cuts.length; at++) {
      const cut = cuts[at]!
      if (cut.at < place && cut.axis === index % 2) moved += cut.by
    }
    all.push(moved)
  }
  return all
}

/** Where a label is by now, unless a cut runs between it and its line. */
function movedLabel(cuts: readonly Cut[], { x, y, w, h }: PlacedLabel): { x: number; y: number } | undefined {
  const isCut = ({ axis, at }: Cut) =>
    Math.abs(at - (axis === 0 ? x : y)) < (axis === 0 ? w : h) / 2 + NEAR_LINE
  if (cuts.some(isCut)) return undefined
  const [movedX, movedY] = movedAll(cuts, [x, y])
  return { x: movedX!, y: movedY! }
}

/** Between a loop with its label and what stands to their right. */
function cutsBeside({ x, y, w, h, line }: PlacedLabel, ground: LabelGround): Cut[] {
  const [from, to] = ground.gapsAlong(0, x - w / 2, x + w / 2, y - h / 2, y + h / 2, line)
  if (from !== x - w / 2) return []
  return [{ axis: 0, at: to! - ASIDE, by: w + MARGIN - (to! - from) }]
}

/** Between the lines that cross its own, and between those that run beside it. */
function cutsAlong({ line, w, h }: PlacedLabel, axis: Axis, ground: LabelGround): Cut[] {
  const across = axis === 0 ? 1 : 0
  const length = axis === 0 ? w : h
  const breadth = axis === 0 ? h : w
  const within = length + MARGIN
  const reach = BESIDE + breadth + ALONE
  const cuts: Cut[] = []
  const add = (axis: Axis, at: number, by: number) => {
    if (by > 0) cuts.push({ axis, at, by })
  }
  for (let at = 0; at + 3 < line.length; at += 2) {
    const place = line[at + across]!
    if (place !== line[at + 2 + across]) continue
    const low = Math.min(line[at + axis]!, line[at + 2 + axis]!)
    const high = Math.max(line[at + axis]!, line[at + 2 + axis]!)
    const gapsWithin = (room: number) => ground.gapsAlong(axis, low, high, place - room, place + room, line)
    const crossed = gapsWithin(breadth / 2)
    for (let gap = 0; gap < crossed.length; gap += 2) {
      const from = crossed[gap]!
      const to = crossed[gap + 1]!
      const ends = Number(from === low) + Number(to === high)
      const by = within + ends * END_ROOM + ASIDE - (to - from)
      add(axis, (from + to) / 2, by)
      add(axis, from + ASIDE, by)
      add(axis, to - ASIDE, by)
    }
    // Where nothing crosses the line, it is only too near to others.
    const clear = gapsWithin(ASIDE)
    for (let gap = 0; gap < clear.length; gap += 2)
      for (let start = clear[gap]!; start + within <= clear[gap + 1]!; start += within) {
        const beside = ground.gapsAlong(across, place - reach, place + reach, start, start + within, line)
        let own = 0
        while (own < beside.length && (beside[own]! > place || beside[own + 1]! < place)) own += 2
        if (own === beside.length) continue
        const before = place - beside[own]!
        const after = beside[own + 1]! - place
        // It stands on its line, or beside it.
        const missingBefore = (after < breadth / 2 ? reach : breadth / 2) + ASIDE - before
        const missingAfter = (before < breadth / 2 ? reach : breadth / 2) + ASIDE - after
        // What is in the way may move on alone, where the line can't without its boxes.
        add(across, place - ASIDE, missingBefore)
        add(across, place - before + ASIDE, missingBefore)
        add(across, place + ASIDE, missingAfter)
        add(across, place + after - ASIDE, missingAfter)
      }
  }
  return cuts
}

/** Both halves of a line that leans get away from each other, and from what crosses them. */
function cutsThroughSlants({ line, w, h }: PlacedLabel): Cut[] {
  const cuts: Cut[] = []
  for (let at = 0; at + 3 < line.length; at += 2)
    for (const axis of [0, 1] as const) {
      if (line[at] === line[at + 2] || line[at + 1] === line[at + 3]) continue
      cuts.push({ axis, at: (line[at + axis]! + line[at + 2 + axis]!) / 2, by: axis === 0 ? w : h })
    }
  return cuts
}
