// Stretches a drawing where a label has no room: what lies beyond a place moves on, and lines with it.
import type { Area } from '../layout/ways.ts'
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
    const cuts: Cut[] = []
    for (const label of lost) {
      const cut = cutFor(label, ground, solid(), cuts)
      if (cut) cuts.push(cut)
    }
    const moved = labels.map(label => (lost.includes(label) ? undefined : movedLabel(cuts, label)))
    if (cuts.length > 0) ground = stretch(cuts)
    settled = new Set(labels.filter((label, index) => moved[index] && Object.assign(label, moved[index])))
    if (cuts.length === 0) break
  }
  placeLabels(labels, ground, { settled })
}

/** The least that helps. `others` are made in any case. */
function cutFor(
  label: PlacedLabel,
  ground: LabelGround,
  solid: readonly Area[],
  others: readonly Cut[],
): Cut | undefined {
  const cuts = label.spots
    ? cutsBeside(label, ground)
    : [...[0, 1].flatMap(axis => cutsAlong(label, axis as Axis, ground)), ...cutsThroughSlants(label)]
  // Where there is room already, another label has taken it.
  for (const cut of cuts) if (cut.by <= MARGIN + ASIDE) cut.by += cut.axis === 0 ? label.w : label.h
  cuts.sort((a, b) => a.by - b.by)
  return (
    cuts.find(cut => mayCut(cut, ground, ground.boxes, others)) ??
    cuts.find(cut => mayCut(cut, ground, solid, others))
  )
}

/** Where points are by now, whose x and y come in turn. */
export const movedAll = (cuts: readonly Cut[], points: readonly number[]) =>
  points.map((place, index) =>
    cuts.reduce((moved, { axis, at, by }) => (axis === index % 2 && at < place ? moved + by : moved), place),
  )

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
  const [gap] = ground.gapsAlong(0, x - w / 2, x + w / 2, y - h / 2, y + h / 2, line)
  if (gap?.[0] !== x - w / 2) return []
  return [{ axis: 0, at: gap[1] - ASIDE, by: w + MARGIN - (gap[1] - gap[0]) }]
}

/** Between the lines that cross its own, and between those that run beside it. */
function cutsAlong({ line, w, h }: PlacedLabel, axis: Axis, ground: LabelGround): Cut[] {
  const across = axis === 0 ? 1 : 0
  const [length, breadth] = axis === 0 ? [w, h] : [h, w]
  const within = length + MARGIN
  const reach = BESIDE + breadth + ALONE
  const cuts: Cut[] = []
  for (let at = 0; at + 3 < line.length; at += 2) {
    const place = line[at + across]!
    if (place !== line[at + 2 + across]) continue
    const [a, b] = [line[at + axis]!, line[at + 2 + axis]!]
    const [low, high] = [Math.min(a, b), Math.max(a, b)]
    const gapsWithin = (room: number) => ground.gapsAlong(axis, low, high, place - room, place + room, line)
    for (const [from, to] of gapsWithin(breadth / 2)) {
      const ends = Number(from === low) + Number(to === high)
      const by = within + ends * END_ROOM + ASIDE - (to - from)
      for (const at of [(from + to) / 2, from + ASIDE, to - ASIDE]) cuts.push({ axis, at, by })
    }
    // Where nothing crosses the line, it is only too near to others.
    for (const [from, to] of gapsWithin(ASIDE))
      for (let start = from; start + within <= to; start += within) {
        const beside = ground.gapsAlong(across, place - reach, place + reach, start, start + within, line)
        const gap = beside.find(([before, after]) => before <= place && after >= place)
        if (!gap) continue
        const rooms = [place - gap[0], gap[1] - place]
        // It stands on its line, or beside it.
        for (const side of [0, 1]) {
          const needed = rooms[1 - side]! < breadth / 2 ? reach : breadth / 2
          const at = side === 0 ? place - ASIDE : place + ASIDE
          cuts.push({ axis: across, at, by: needed + ASIDE - rooms[side]! })
        }
      }
  }
  return cuts.filter(({ by }) => by > 0)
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

/** Through no box, nor where a line that leans would come to run through one. */
function mayCut(
  cut: Cut,
  { boxes, slants }: LabelGround,
  solid: readonly Area[],
  others: readonly Cut[],
): boolean {
  const { axis, at: place } = cut
  const isCut = (a: number, b: number) => a < place !== b < place
  if (solid.some(box => isCut(box[axis]!, box[axis + 2]!))) return false
  const crosses = (leg: readonly number[], [left, top, right, bottom]: readonly number[]) =>
    polylineCrossesBox(leg, left! + TOUCH, top! + TOUCH, right! - TOUCH, bottom! - TOUCH)
  const cuts = [...others, cut]
  return slants.every(({ line, at }) => {
    if (!isCut(line[at + axis]!, line[at + 2 + axis]!)) return true
    const leg = line.slice(at, at + 4)
    const moved = movedAll(cuts, leg)
    const isBeside = (box: Area) =>
      [0, 1].some(axis => {
        const [a, b] = [leg[axis]!, leg[axis + 2]!]
        return box[axis + 2]! <= Math.min(a, b) || box[axis]! >= Math.max(a, b)
      })
    return boxes.every(box => isBeside(box) || !crosses(moved, movedAll(cuts, box)) || crosses(leg, box))
  })
}
