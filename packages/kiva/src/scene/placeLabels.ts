// Finds the labels of links their places: each on its own line, off all boxes, all other lines and each other.
import type { Rect } from '../layout/routes.ts'
import type { AxisIndex, LabelObstacles, Polyline } from './labelObstacles.ts'

interface Spot {
  x: number
  y: number
}

/** `x` and `y` are its middle: at first where it would like to stand. */
export interface PlacedLabel extends Spot {
  w: number
  h: number
  /** The very one that is among all lines. */
  line: Polyline
  /** Where else it may stand, if that isn't along its line. */
  spots?: readonly Spot[]
  /** Breaks its text into shorter lines. */
  narrow?(): void
}

/** So much of its line runs beside a label that is longer. */
const MIN_SHARED_LENGTH = 8
/** Between a line and a label that doesn't stand on it, and between that and all others. */
export const LABEL_TO_LINE_GAP = 2
export const LABEL_TO_OTHER_LINES_GAP = 4
/** Of a label and what stands before and behind it on its line. */
export const LABEL_MARGIN_ALONG_LINE = 2
/** From a label to both ends of a line, and to its bends. */
export const LABEL_TO_LINE_END_GAP = 6
const MAX_SPOTS = 8
/** So many labels step aside for one, each for the one before it. */
const MAX_PUSHES = 1

interface PlacementOptions<Label> {
  /** Those that are known to stand well. */
  settled?: ReadonlySet<Label>
  /** Whether the drawing makes room for those that find no place. Else they cover what matters least. */
  canStretch?: boolean
}

/** Moves labels that can't stay where they are, and returns those that find no place. */
export function placeLabels<Label extends PlacedLabel>(
  labels: readonly Label[],
  obstacles: LabelObstacles,
  { settled, canStretch = false }: PlacementOptions<Label> = {},
): Label[] {
  const labelSpots = new LabelSpots(labels)
  const remaining: number[] = []
  if (settled)
    for (const [index, label] of labels.entries()) if (settled.has(label)) labelSpots.setSpot(index, label)
  labels.forEach((label, index) => {
    if (settled?.has(label)) return
    if (
      obstacles.isAreaFree(areaAt(label, label), label.line) &&
      labelSpots.findOverlapping(index, label).length === 0
    )
      labelSpots.setSpot(index, label)
    else remaining.push(index)
  })
  if (remaining.length === 0) return []

  const searchOf = new Map<number, SpotSearch>()
  /** Others step aside for it, if they can. */
  const placeLabel = (index: number, maxPushes: number, pushChain: readonly number[]): boolean => {
    const search = searchOf.get(index) ?? new SpotSearch(labels[index]!, obstacles, LABEL_TO_OTHER_LINES_GAP)
    searchOf.set(index, search)
    const blocked: [spot: Spot, by: number][] = []
    for (let at = 0; at < MAX_SPOTS; at++) {
      const spot = search.nthSpot(at)
      if (!spot) break
      const blockers = labelSpots.findOverlapping(index, spot)
      if (blockers.length === 0) {
        labelSpots.setSpot(index, spot)
        return true
      }
      if (blockers.length === 1) blocked.push([spot, blockers[0]!])
    }
    if (maxPushes === 0) return false
    return blocked.some(([spot, other]) => {
      if (pushChain.includes(other)) return false
      const before = labelSpots.spots[other]!
      labelSpots.clearSpot(other)
      labelSpots.setSpot(index, spot)
      if (placeLabel(other, maxPushes - 1, [...pushChain, index])) return true
      labelSpots.clearSpot(index)
      labelSpots.setSpot(other, before)
      return false
    })
  }
  const placeNarrowed = (index: number) => {
    const label = labels[index]!
    if (!label.narrow) return false
    label.narrow()
    searchOf.delete(index)
    return placeLabel(index, MAX_PUSHES, [])
  }
  const unplaced = remaining.filter(index => !placeLabel(index, MAX_PUSHES, []) && !placeNarrowed(index))
  if (!canStretch)
    for (const index of unplaced)
      labelSpots.setSpot(index, findLeastBadSpot(index, labels[index]!, obstacles, labelSpots))
  labels.forEach((label, index) => {
    const spot = labelSpots.spots[index]
    if (!spot) return
    label.x = spot.x
    label.y = spot.y
  })
  return unplaced.map(index => labels[index]!)
}

/** As near to another line as to its own, or else on it. */
function findLeastBadSpot(
  index: number,
  label: PlacedLabel,
  obstacles: LabelObstacles,
  labelSpots: LabelSpots,
): Spot {
  for (const coversLines of [false, true]) {
    const search = new SpotSearch(label, obstacles, 0, coversLines)
    for (let at = 0; at < MAX_SPOTS; at++) {
      const spot = search.nthSpot(at)
      if (!spot) break
      if (labelSpots.findOverlapping(index, spot).length === 0) return spot
    }
  }
  return label
}

const areaAt = ({ x, y }: Spot, { w, h }: PlacedLabel): Rect => [x - w / 2, y - h / 2, x + w / 2, y + h / 2]

/** Where the labels stand by now. */
class LabelSpots {
  readonly spots: (Spot | undefined)[] = []
  private readonly labels: readonly PlacedLabel[]
  /** Indexes by height, in rows in which the highest label has room, even if it gets narrower. */
  private readonly rows = new Map<number, number[]>()
  private readonly rowHeight: number

  constructor(labels: readonly PlacedLabel[]) {
    this.labels = labels
    this.rowHeight = 3 * labels.reduce((highest, { h }) => Math.max(highest, h), 1)
  }

  private rowAt({ y }: Spot): number {
    return Math.floor(y / this.rowHeight)
  }

  setSpot(index: number, { x, y }: Spot): void {
    this.clearSpot(index)
    const spot = { x, y }
    this.spots[index] = spot
    const row = this.rowAt(spot)
    const known = this.rows.get(row)
    if (known) known.push(index)
    else this.rows.set(row, [index])
  }

  clearSpot(index: number): void {
    const spot = this.spots[index]
    if (!spot) return
    const row = this.rows.get(this.rowAt(spot))!
    row.splice(row.indexOf(index), 1)
    this.spots[index] = undefined
  }

  findOverlapping(index: number, spot: Spot): number[] {
    const { labels, spots } = this
    const { w, h } = labels[index]!
    const found: number[] = []
    const row = this.rowAt(spot)
    for (let near = row - 1; near <= row + 1; near++) {
      const rowIndexes = this.rows.get(near)
      if (!rowIndexes) continue
      for (let at = 0; at < rowIndexes.length; at++) {
        const other = rowIndexes[at]!
        const { x, y } = spots[other]!
        const isNextTo = Math.abs(x - spot.x) >= (w + labels[other]!.w) / 2
        if (!isNextTo && Math.abs(y - spot.y) < (h + labels[other]!.h) / 2 && other !== index)
          found.push(other)
      }
    }
    return found
  }
}

interface Segment {
  /** Along which it runs. */
  axis: AxisIndex
  /** On the other one. */
  position: number
  from: number
  to: number
}

/** On the line, and on both sides of it. */
const SIDES = [0, 1, -1]

/** Where a label may stand. */
class SpotSearch {
  private readonly label: PlacedLabel
  /** Nothing if it may cover any. */
  private readonly ownLine: Polyline | undefined
  private readonly obstacles: LabelObstacles
  /** What a label beside its line keeps from others. */
  private readonly clearance: number
  private readonly segments: readonly Segment[]
  private readonly foundSpots: Spot[] = []
  /** Off its stretches, once these are done. */
  private furtherSpots: readonly Spot[] | undefined
  /** How many stretches were looked at, once for each way. */
  private triedCount = 0

  constructor(label: PlacedLabel, obstacles: LabelObstacles, clearance: number, coversLines = false) {
    this.label = label
    this.ownLine = coversLines ? undefined : label.line
    this.obstacles = obstacles
    this.clearance = clearance
    this.segments = label.spots ? [] : segmentsOf(label.line)
  }

  /** The best ones first. It looks no further than it is asked. */
  nthSpot(index: number): Spot | undefined {
    const { foundSpots, segments, label, obstacles } = this
    const last = segments.length * SIDES.length
    while (foundSpots.length <= index) {
      const step = this.triedCount++
      if (step < last)
        this.addSpotsAlong(segments[step % segments.length]!, SIDES[Math.floor(step / segments.length)]!)
      else {
        this.furtherSpots ??= label.spots ?? diagonalSpots(label)
        const spot = this.furtherSpots[step - last]
        if (!spot) break
        if (obstacles.isAreaFree(areaAt(spot, label), this.ownLine)) foundSpots.push(spot)
      }
    }
    return foundSpots[index]
  }

  private addSpotsAlong({ axis, position, from, to }: Segment, side: number): void {
    const { label, obstacles, clearance, foundSpots } = this
    const isNextToLine = side !== 0
    const length = axis === 0 ? label.w : label.h
    const breadth = axis === 0 ? label.h : label.w
    const middle = position + side * (breadth / 2 + LABEL_TO_LINE_GAP)
    // Beside a line, a label may be longer.
    const beyond = isNextToLine ? length / 2 - MIN_SHARED_LENGTH : -LABEL_TO_LINE_END_GAP
    const start = from - beyond
    const end = to + beyond
    if (end - start < length + LABEL_MARGIN_ALONG_LINE) return
    const halfBreadth = breadth / 2 + (isNextToLine ? clearance : 0)
    const gaps = obstacles.freeGapsAlong(
      axis,
      start,
      end,
      middle - halfBreadth,
      middle + halfBreadth,
      this.ownLine,
    )
    if (gaps.length === 0) return
    const positions = positionsInGaps(gaps, length + LABEL_MARGIN_ALONG_LINE, (from + to) / 2)
    for (let index = 0; index < positions.length; index++) {
      const at = positions[index]!
      foundSpots.push(axis === 0 ? { x: at, y: middle } : { x: middle, y: at })
    }
  }
}

/** Level ones first: they show more of themselves beside a label. */
function segmentsOf(line: Polyline): Segment[] {
  const segments: Segment[] = []
  for (let at = 0; at + 3 < line.length; at += 2) {
    const axis = line[at + 1] === line[at + 3] ? 0 : 1
    const position = line[at + 1 - axis]!
    if (position !== line[at + 3 - axis]) continue
    const a = line[at + axis]!
    const b = line[at + 2 + axis]!
    segments.push({ axis, position, from: Math.min(a, b), to: Math.max(a, b) })
  }
  return segments.sort((a, b) => a.axis - b.axis || b.to - b.from - (a.to - a.from))
}

/** The middles of something so long: the nearest to a place in each gap, and then others there. */
function positionsInGaps(gaps: readonly number[], length: number, preferred: number): number[] {
  const positions: number[] = []
  const others: number[] = []
  for (let gap = 0; gap < gaps.length; gap += 2) {
    const first = gaps[gap]! + length / 2
    const last = gaps[gap + 1]! - length / 2
    if (last < first) continue
    const nearest = Math.max(first, Math.min(last, preferred))
    positions.push(nearest)
    if (nearest - length > first) others.push(nearest - length)
    if (nearest + length < last) others.push(nearest + length)
    if (nearest > first) others.push(first)
    if (nearest < last) others.push(last)
  }
  if (positions.length > 1) positions.sort((a, b) => Math.abs(a - preferred) - Math.abs(b - preferred))
  return others.length > 0 ? positions.concat(others) : positions
}

const FRACTIONS = [0.5, 0.45, 0.55, 0.4, 0.6, 0.35, 0.65, 0.3, 0.7, 0.25, 0.75, 0.2, 0.8, 0.15, 0.85]

/** On stretches that are neither level nor upright, and beside them. */
function diagonalSpots({ w, h, line }: PlacedLabel): Spot[] {
  const [onLine, nextToLine]: [Spot[], Spot[]] = [[], []]
  for (let at = 0; at + 3 < line.length; at += 2) {
    const [x, y] = [line[at]!, line[at + 1]!]
    const [dx, dy] = [line[at + 2]! - x, line[at + 3]! - y]
    if (dx === 0 || dy === 0) continue
    // One of its corners is next to the line, however long it is.
    const [awayX, awayY] = [
      -Math.sign(dy) * (w / 2 + LABEL_TO_LINE_GAP),
      Math.sign(dx) * (h / 2 + LABEL_TO_LINE_GAP),
    ]
    /** What the label hides on each side of its middle. */
    const hidden = Math.min(w / Math.abs(dx), h / Math.abs(dy)) / 2
    for (const fraction of FRACTIONS) {
      const middle = { x: x + dx * fraction, y: y + dy * fraction }
      if (Math.min(fraction, 1 - fraction) > hidden) onLine.push(middle)
      for (const side of [1, -1]) nextToLine.push({ x: middle.x + side * awayX, y: middle.y + side * awayY })
    }
  }
  return [...onLine, ...nextToLine]
}

/** Of its longest stretch. */
export function middleOfLongestSegment(line: Polyline): Spot {
  const lengthAt = (at: number) =>
    Math.abs(line[at + 2]! - line[at]!) + Math.abs(line[at + 3]! - line[at + 1]!)
  let longest = 0
  for (let at = 2; at + 3 < line.length; at += 2) if (lengthAt(at) > lengthAt(longest)) longest = at
  return { x: (line[longest]! + line[longest + 2]!) / 2, y: (line[longest + 1]! + line[longest + 3]!) / 2 }
}
