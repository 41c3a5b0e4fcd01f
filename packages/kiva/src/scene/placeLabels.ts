// Finds the labels of links their places: each on its own line, off all boxes, all other lines and each other.
import type { Area } from '../layout/ways.ts'
import type { Axis, LabelGround, Line } from './labelGround.ts'

interface Spot {
  x: number
  y: number
}

/** `x` and `y` are its middle: at first where it would like to stand. */
export interface PlacedLabel extends Spot {
  w: number
  h: number
  /** The very one that is among all lines. */
  line: Line
  /** Where else it may stand, if that isn't along its line. */
  spots?: readonly Spot[]
  /** Breaks its text into shorter lines. */
  narrow?(): void
}

/** So much of its line runs beside a label that is longer. */
const LEAST_BESIDE = 8
/** Between a line and a label that doesn't stand on it, and between that and all others. */
export const BESIDE = 2
export const ALONE = 4
/** Of a label and what stands before and behind it on its line. */
export const MARGIN = 2
/** From a label to both ends of a line, and to its bends. */
export const END_ROOM = 6
const MOST_SPOTS = 8
/** So many labels step aside for one, each for the one before it. */
const MOST_PUSHED = 1

interface Placing<Label> {
  /** Those that are known to stand well. */
  settled?: ReadonlySet<Label>
  /** Whether the drawing makes room for those that find no place. Else they cover what matters least. */
  mayGrow?: boolean
}

/** Moves labels that can't stay where they are, and returns those that find no place. */
export function placeLabels<Label extends PlacedLabel>(
  labels: readonly Label[],
  ground: LabelGround,
  { settled, mayGrow = false }: Placing<Label> = {},
): Label[] {
  const taken = new TakenSpots(labels)
  const others: number[] = []
  if (settled) for (const [index, label] of labels.entries()) if (settled.has(label)) taken.put(index, label)
  labels.forEach((label, index) => {
    if (settled?.has(label)) return
    if (ground.isFree(areaAt(label, label), label.line) && taken.inTheWay(index, label).length === 0)
      taken.put(index, label)
    else others.push(index)
  })
  if (others.length === 0) return []

  const searchOf = new Map<number, SpotSearch>()
  /** Others step aside for it, if they can. */
  const put = (index: number, mostPushed: number, pushing: readonly number[]): boolean => {
    const search = searchOf.get(index) ?? new SpotSearch(labels[index]!, ground, ALONE)
    searchOf.set(index, search)
    const blocked: [spot: Spot, by: number][] = []
    for (let at = 0; at < MOST_SPOTS; at++) {
      const spot = search.at(at)
      if (!spot) break
      const blockers = taken.inTheWay(index, spot)
      if (blockers.length === 0) {
        taken.put(index, spot)
        return true
      }
      if (blockers.length === 1) blocked.push([spot, blockers[0]!])
    }
    if (mostPushed === 0) return false
    return blocked.some(([spot, other]) => {
      if (pushing.includes(other)) return false
      const before = taken.spots[other]!
      taken.remove(other)
      taken.put(index, spot)
      if (put(other, mostPushed - 1, [...pushing, index])) return true
      taken.remove(index)
      taken.put(other, before)
      return false
    })
  }
  const putNarrow = (index: number) => {
    const label = labels[index]!
    if (!label.narrow) return false
    label.narrow()
    searchOf.delete(index)
    return put(index, MOST_PUSHED, [])
  }
  const lost = others.filter(index => !put(index, MOST_PUSHED, []) && !putNarrow(index))
  if (!mayGrow) for (const index of lost) taken.put(index, leastBad(index, labels[index]!, ground, taken))
  labels.forEach((label, index) => {
    const spot = taken.spots[index]
    if (!spot) return
    label.x = spot.x
    label.y = spot.y
  })
  return lost.map(index => labels[index]!)
}

/** As near to another line as to its own, or else on it. */
function leastBad(index: number, label: PlacedLabel, ground: LabelGround, taken: TakenSpots): Spot {
  for (const coversLines of [false, true]) {
    const search = new SpotSearch(label, ground, 0, coversLines)
    for (let at = 0; at < MOST_SPOTS; at++) {
      const spot = search.at(at)
      if (!spot) break
      if (taken.inTheWay(index, spot).length === 0) return spot
    }
  }
  return label
}

const areaAt = ({ x, y }: Spot, { w, h }: PlacedLabel): Area => [x - w / 2, y - h / 2, x + w / 2, y + h / 2]

/** Where the labels stand by now. */
class TakenSpots {
  readonly spots: (Spot | undefined)[] = []
  private readonly labels: readonly PlacedLabel[]
  /** Indexes by height, in rows in which the highest label has room, even if it gets narrower. */
  private readonly rows = new Map<number, number[]>()
  private readonly rowHeight: number

  constructor(labels: readonly PlacedLabel[]) {
    this.labels = labels
    this.rowHeight = 3 * labels.reduce((most, { h }) => Math.max(most, h), 1)
  }

  private rowAt({ y }: Spot): number {
    return Math.floor(y / this.rowHeight)
  }

  put(index: number, { x, y }: Spot): void {
    this.remove(index)
    const spot = { x, y }
    this.spots[index] = spot
    const row = this.rowAt(spot)
    const known = this.rows.get(row)
    if (known) known.push(index)
    else this.rows.set(row, [index])
  }

  remove(index: number): void {
    const spot = this.spots[index]
    if (!spot) return
    const row = this.rows.get(this.rowAt(spot))!
    row.splice(row.indexOf(index), 1)
    this.spots[index] = undefined
  }

  inTheWay(index: number, spot: Spot): number[] {
    const { labels, spots } = this
    const { w, h } = labels[index]!
    const found: number[] = []
    const row = this.rowAt(spot)
    for (let near = row - 1; near <= row + 1; near++) {
      const taken = this.rows.get(near)
      if (!taken) continue
      for (let at = 0; at < taken.length; at++) {
        const other = taken[at]!
        const { x, y } = spots[other]!
        const isBeside = Math.abs(x - spot.x) >= (w + labels[other]!.w) / 2
        if (!isBeside && Math.abs(y - spot.y) < (h + labels[other]!.h) / 2 && other !== index)
          found.push(other)
      }
    }
    return found
  }
}

interface Stretch {
  /** Along which it runs. */
  axis: Axis
  /** On the other one. */
  place: number
  from: number
  to: number
}

/** On the line, and on both sides of it. */
const WAYS = [0, 1, -1]

/** Where a label may stand. */
class SpotSearch {
  private readonly label: PlacedLabel
  /** Nothing if it may cover any. */
  private readonly own: Line | undefined
  private readonly ground: LabelGround
  /** What a label beside its line keeps from others. */
  private readonly alone: number
  private readonly stretches: readonly Stretch[]
  private readonly found: Spot[] = []
  /** Off its stretches, once these are done. */
  private others: readonly Spot[] | undefined
  /** How many stretches were looked at, once for each way. */
  private done = 0

  constructor(label: PlacedLabel, ground: LabelGround, alone: number, coversLines = false) {
    this.label = label
    this.own = coversLines ? undefined : label.line
    this.ground = ground
    this.alone = alone
    this.stretches = label.spots ? [] : stretchesOf(label.line)
  }

  /** The best ones first. It looks no further than it is asked. */
  at(index: number): Spot | undefined {
    const { found, stretches, label, ground } = this
    const last = stretches.length * WAYS.length
    while (found.length <= index) {
      const step = this.done++
      if (step < last)
        this.addAlong(stretches[step % stretches.length]!, WAYS[Math.floor(step / stretches.length)]!)
      else {
        this.others ??= label.spots ?? leaningSpots(label)
        const spot = this.others[step - last]
        if (!spot) break
        if (ground.isFree(areaAt(spot, label), this.own)) found.push(spot)
      }
    }
    return found[index]
  }

  private addAlong({ axis, place, from, to }: Stretch, way: number): void {
    const { label, ground, alone, found } = this
    const isBeside = way !== 0
    const length = axis === 0 ? label.w : label.h
    const breadth = axis === 0 ? label.h : label.w
    const middle = place + way * (breadth / 2 + BESIDE)
    // Beside a line, a label may be longer.
    const beyond = isBeside ? length / 2 - LEAST_BESIDE : -END_ROOM
    const start = from - beyond
    const end = to + beyond
    if (end - start < length + MARGIN) return
    const half = breadth / 2 + (isBeside ? alone : 0)
    const gaps = ground.gapsAlong(axis, start, end, middle - half, middle + half, this.own)
    if (gaps.length === 0) return
    const places = placesIn(gaps, length + MARGIN, (from + to) / 2)
    for (let index = 0; index < places.length; index++) {
      const at = places[index]!
      found.push(axis === 0 ? { x: at, y: middle } : { x: middle, y: at })
    }
  }
}

/** Level ones first: they show more of themselves beside a label. */
function stretchesOf(line: Line): Stretch[] {
  const stretches: Stretch[] = []
  for (let at = 0; at + 3 < line.length; at += 2) {
    const axis = line[at + 1] === line[at + 3] ? 0 : 1
    const place = line[at + 1 - axis]!
    if (place !== line[at + 3 - axis]) continue
    const a = line[at + axis]!
    const b = line[at + 2 + axis]!
    stretches.push({ axis, place, from: Math.min(a, b), to: Math.max(a, b) })
  }
  return stretches.sort((a, b) => a.axis - b.axis || b.to - b.from - (a.to - a.from))
}

/** The middles of something so long: the nearest to a place in each gap, and then others there. */
function placesIn(gaps: readonly number[], length: number, wanted: number): number[] {
  const places: number[] = []
  const more: number[] = []
  for (let gap = 0; gap < gaps.length; gap += 2) {
    const first = gaps[gap]! + length / 2
    const last = gaps[gap + 1]! - length / 2
    if (last < first) continue
    const nearest = Math.max(first, Math.min(last, wanted))
    places.push(nearest)
    if (nearest - length > first) more.push(nearest - length)
    if (nearest + length < last) more.push(nearest + length)
    if (nearest > first) more.push(first)
    if (nearest < last) more.push(last)
  }
  if (places.length > 1) places.sort((a, b) => Math.abs(a - wanted) - Math.abs(b - wanted))
  return more.length > 0 ? places.concat(more) : places
}

const SHARES = [0.5, 0.45, 0.55, 0.4, 0.6, 0.35, 0.65, 0.3, 0.7, 0.25, 0.75, 0.2, 0.8, 0.15, 0.85]

/** On stretches that are neither level nor upright, and beside them. */
function leaningSpots({ w, h, line }: PlacedLabel): Spot[] {
  const [on, beside]: [Spot[], Spot[]] = [[], []]
  for (let at = 0; at + 3 < line.length; at += 2) {
    const [x, y] = [line[at]!, line[at + 1]!]
    const [dx, dy] = [line[at + 2]! - x, line[at + 3]! - y]
    if (dx === 0 || dy === 0) continue
    // One of its corners is next to the line, however long it is.
    const [awayX, awayY] = [-Math.sign(dy) * (w / 2 + BESIDE), Math.sign(dx) * (h / 2 + BESIDE)]
    /** What the label hides on each side of its middle. */
    const hidden = Math.min(w / Math.abs(dx), h / Math.abs(dy)) / 2
    for (const share of SHARES) {
      const middle = { x: x + dx * share, y: y + dy * share }
      if (Math.min(share, 1 - share) > hidden) on.push(middle)
      for (const side of [1, -1]) beside.push({ x: middle.x + side * awayX, y: middle.y + side * awayY })
    }
  }
  return [...on, ...beside]
}

/** Of its longest stretch. */
export function middleOf(line: Line): Spot {
  const lengthAt = (at: number) =>
    Math.abs(line[at + 2]! - line[at]!) + Math.abs(line[at + 3]! - line[at + 1]!)
  let longest = 0
  for (let at = 2; at + 3 < line.length; at += 2) if (lengthAt(at) > lengthAt(longest)) longest = at
  return { x: (line[longest]! + line[longest + 2]!) / 2, y: (line[longest + 1]! + line[longest + 3]!) / 2 }
}
