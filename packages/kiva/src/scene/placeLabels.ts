// Places the labels of links: each on its own line, and away from boxes, other lines and other labels.
import type { Rect } from '../layout/routes.ts'
import type { AxisIndex, FlatXyPolyline, LabelObstacles } from './labelObstacles.ts'

interface Spot {
  x: number
  y: number
}

/**
 * `x` and `y` are the center of the label: its preferred position before `placeLabels`, its final position afterwards.
 */
export interface PlacedLabel extends Spot {
  w: number
  h: number
  /** The label's own line. It must be the same array as in the `LabelObstacles`, not a copy. */
  line: FlatXyPolyline
  /** All positions that the label may have, if it can't be moved along its line. */
  spots?: readonly Spot[]
  /** Breaks the text into shorter lines, and updates the size of the label. */
  narrow?(): void
}

/**
 * A label next to its line may extend beyond the segment there, but its center must be at least this far from both ends
 * of the segment.
 */
const MIN_SHARED_LENGTH = 8
/** Distance between a line and a label next to it, and distance between such a label and everything else. */
export const LABEL_TO_LINE_GAP = 2
export const LINK_LABEL_CLEARANCE = 4
/** Free space along the line that a label needs in addition to its own length. */
export const LABEL_MARGIN_ALONG_LINE = 2
/**
 * Distance between a label on its line and the ends and bends of that line, and the lines that cross it. A crossing
 * right next to a label would look like a branch.
 */
export const LABEL_TO_LINE_END_GAP = 6
const MAX_SPOTS = 8
/** To place a label, this many others may be moved in a chain, each of them making room for the one before. */
const MAX_PUSHES = 1

interface PlacementOptions<Label> {
  /** Labels whose current positions are known to be good. */
  settled?: ReadonlySet<Label>
  /**
   * Whether the caller makes room for labels that can't be placed. If not, they are placed where they hide the least
   * important things.
   */
  canStretch?: boolean
}

/**
 * Moves labels that can't stay in their preferred positions, and returns those for which no free position was found.
 */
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
      !isNextToCrossing(label, obstacles) &&
      labelSpots.findOverlapping(index, label).length === 0
    )
      labelSpots.setSpot(index, label)
    else remaining.push(index)
  })
  if (remaining.length === 0) return []

  const searchOf = new Map<number, SpotSearch>()
  /** Places a label, and moves other labels aside if necessary. Returns whether this was possible. */
  const placeLabel = (index: number, maxPushes: number, pushChain: readonly number[]): boolean => {
    const search = searchOf.get(index) ?? new SpotSearch(labels[index]!, obstacles, LINK_LABEL_CLEARANCE)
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

/**
 * Returns a position closer to other lines than usual or, if there is none, on top of another line. If all of these are
 * occupied, the label stays in its preferred position.
 */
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

/** Whether another line crosses the label's own line right next to the label. */
function isNextToCrossing({ x, y, w, h, line }: PlacedLabel, obstacles: LabelObstacles): boolean {
  for (let at = 0; at + 3 < line.length; at += 2) {
    const axis = line[at + 1] === line[at + 3] ? 0 : 1
    const position = line[at + 1 - axis]!
    if (position !== line[at + 3 - axis]) continue
    const [along, across, length, breadth] = axis === 0 ? [x, y, w, h] : [y, x, h, w]
    const isOnSegment =
      Math.abs(position - across) < breadth / 2 && line[at + axis]! < along !== line[at + 2 + axis]! < along
    if (!isOnSegment) continue
    // Lines that pass beyond the ends of the segment don't cross it.
    const low = Math.min(line[at + axis]!, line[at + 2 + axis]!)
    const high = Math.max(line[at + axis]!, line[at + 2 + axis]!)
    const from = Math.max(along - length / 2, low + LABEL_TO_LINE_END_GAP)
    const to = Math.min(along + length / 2, high - LABEL_TO_LINE_END_GAP)
    if (from >= to) return false
    const gaps = obstacles.freeGapsAlong(
      axis,
      from,
      to,
      position - 1,
      position + 1,
      line,
      LABEL_TO_LINE_END_GAP,
    )
    return gaps[0] !== from || gaps[1] !== to
  }
  return false
}

/** The current position of each label. */
class LabelSpots {
  readonly spots: (Spot | undefined)[] = []
  private readonly labels: readonly PlacedLabel[]
  /**
   * Indexes of the labels, grouped into rows by their y coordinate. The rows are so high that labels still fit when
   * their text is broken into more lines.
   */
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
    const rowIndexes = this.rows.get(row)
    if (rowIndexes) rowIndexes.push(index)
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
  /** The axis along which the segment runs. */
  axis: AxisIndex
  /** The segment's coordinate on the other axis. */
  position: number
  from: number
  to: number
}

/** Where a label can be: 0 is on the line, and 1 and -1 are next to it, on either side. */
const SIDES = [0, 1, -1]

/** Searches for positions where a label fits. */
class SpotSearch {
  private readonly label: PlacedLabel
  /** The only line that the label may cover. Undefined if it may cover any line. */
  private readonly ownLine: FlatXyPolyline | undefined
  private readonly obstacles: LabelObstacles
  /** Distance between a label next to its line and everything else. */
  private readonly clearance: number
  private readonly segments: readonly Segment[]
  private readonly foundSpots: Spot[] = []
  /** Positions that aren't on horizontal or vertical segments. They are tried last. */
  private furtherSpots: readonly Spot[] | undefined
  /** Number of attempts so far. Each segment is tried once for each of the `SIDES`. */
  private triedCount = 0

  constructor(label: PlacedLabel, obstacles: LabelObstacles, clearance: number, coversLines = false) {
    this.label = label
    this.ownLine = coversLines ? undefined : label.line
    this.obstacles = obstacles
    this.clearance = clearance
    this.segments = label.spots ? [] : segmentsOf(label.line)
  }

  /** Returns a position by its rank; 0 is the best one. Searches only until this position is found. */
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
    // Next to its line, a label may extend beyond the segment.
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
      isNextToLine || clearance === 0 ? 0 : LABEL_TO_LINE_END_GAP,
    )
    if (gaps.length === 0) return
    const positions = positionsInGaps(gaps, length + LABEL_MARGIN_ALONG_LINE, (from + to) / 2)
    for (let index = 0; index < positions.length; index++) {
      const at = positions[index]!
      foundSpots.push(axis === 0 ? { x: at, y: middle } : { x: middle, y: at })
    }
  }
}

/**
 * Returns the horizontal and vertical segments of a line. Horizontal ones come first, because more of them remains
 * visible next to a label. Longer segments come before shorter ones.
 */
function segmentsOf(line: FlatXyPolyline): Segment[] {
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

/**
 * Returns center positions for a label of this length. First come the positions closest to `preferred`, one for each
 * gap, then others.
 */
function positionsInGaps(gaps: readonly number[], length: number, preferred: number): number[] {
  const positions: number[] = []
  const fallbacks: number[] = []
  for (let gap = 0; gap < gaps.length; gap += 2) {
    const first = gaps[gap]! + length / 2
    const last = gaps[gap + 1]! - length / 2
    if (last < first) continue
    const nearest = Math.max(first, Math.min(last, preferred))
    positions.push(nearest)
    if (nearest - length > first) fallbacks.push(nearest - length)
    if (nearest + length < last) fallbacks.push(nearest + length)
    if (nearest > first) fallbacks.push(first)
    if (nearest < last) fallbacks.push(last)
  }
  if (positions.length > 1) positions.sort((a, b) => Math.abs(a - preferred) - Math.abs(b - preferred))
  return fallbacks.length > 0 ? positions.concat(fallbacks) : positions
}

const FRACTIONS = [0.5, 0.45, 0.55, 0.4, 0.6, 0.35, 0.65, 0.3, 0.7, 0.25, 0.75, 0.2, 0.8, 0.15, 0.85]

/** Returns positions on diagonal segments, followed by positions next to them. */
function diagonalSpots({ w, h, line }: PlacedLabel): Spot[] {
  const [onLine, nextToLine]: [Spot[], Spot[]] = [[], []]
  for (let at = 0; at + 3 < line.length; at += 2) {
    const [x, y] = [line[at]!, line[at + 1]!]
    const [dx, dy] = [line[at + 2]! - x, line[at + 3]! - y]
    if (dx === 0 || dy === 0) continue
    // At this distance, one corner of the label is next to the line, whatever the size of the label.
    const [awayX, awayY] = [
      -Math.sign(dy) * (w / 2 + LABEL_TO_LINE_GAP),
      Math.sign(dx) * (h / 2 + LABEL_TO_LINE_GAP),
    ]
    /** The fraction of the segment that the label hides on each side of its center. */
    const hidden = Math.min(w / Math.abs(dx), h / Math.abs(dy)) / 2
    for (const fraction of FRACTIONS) {
      const middle = { x: x + dx * fraction, y: y + dy * fraction }
      if (Math.min(fraction, 1 - fraction) > hidden) onLine.push(middle)
      for (const side of [1, -1]) nextToLine.push({ x: middle.x + side * awayX, y: middle.y + side * awayY })
    }
  }
  return [...onLine, ...nextToLine]
}

export function middleOfLongestSegment(line: FlatXyPolyline): Spot {
  const lengthAt = (at: number) =>
    Math.abs(line[at + 2]! - line[at]!) + Math.abs(line[at + 3]! - line[at + 1]!)
  let longest = 0
  for (let at = 2; at + 3 < line.length; at += 2) if (lengthAt(at) > lengthAt(longest)) longest = at
  return { x: (line[longest]! + line[longest + 2]!) / 2, y: (line[longest + 1]! + line[longest + 3]!) / 2 }
}
