// Finds lines, labels and boxes in a drawing that would mislead a reader. Checks what is visible in the SVG, not what
// the layout intended.
import type { TextMeasurer } from '../contract/options.ts'
import {
  type Area,
  areaOf,
  type Item,
  type Line,
  type Marker,
  type ParsedDrawing,
  readDrawing,
} from './readDrawing.ts'

/** Names the kind of fault and the elements concerned, such as "behind: a-b, Cache". */
type Fault = string

const SAMPLE_DISTANCE = 2
const ARROW_LENGTH = 6
/** How much of a line may be hidden by a box before this is noticeable. */
const MAX_HIDDEN_LENGTH = 5
/** Lines that are closer than this look like one line if they run together for longer than `MAX_SHARED_LENGTH`. */
const SAME_LINE_DISTANCE = 2.5
const MAX_SHARED_LENGTH = 24
/** Like `MAX_SHARED_LENGTH`, for lines that meet at a node, if a reader can see that both end there. */
const MAX_SHARED_LENGTH_AT_NODE = 50
/** Maximum distance between a line and its label. */
const MAX_LABEL_DISTANCE = 14
/** Loops are smaller than this. */
const MAX_LOOP_SIZE = 50
/** Lines may touch boxes, and boxes may touch each other. */
const TOUCH_TOLERANCE = 1

const areasOverlap = (a: Area, b: Area, margin = 0) =>
  a.left < b.right + margin &&
  b.left < a.right + margin &&
  a.top < b.bottom + margin &&
  b.top < a.bottom + margin
const containsPoint = ({ left, top, right, bottom }: Area, x: number, y: number, margin = 0) =>
  x > left - margin && x < right + margin && y > top - margin && y < bottom + margin
const shrinkArea = ({ left, top, right, bottom }: Area, by: number): Area => ({
  left: left + by,
  top: top + by,
  right: right - by,
  bottom: bottom - by,
})

/**
 * Whether a point is inside the outline of an item. False if there is no outline, as for an actor: only the name can be
 * hidden or crossed then.
 */
function isInsideOutline({ outline }: Item, x: number, y: number): boolean {
  let isInside = false
  for (let at = 0, before = outline.length - 2; at < outline.length; before = at, at += 2) {
    const [x1, y1, x2, y2] = [outline[before]!, outline[before + 1]!, outline[at]!, outline[at + 1]!]
    if (y1 > y !== y2 > y && x < x1 + ((y - y1) / (y2 - y1)) * (x2 - x1)) isInside = !isInside
  }
  return isInside
}

interface Leg extends Area {
  x: number
  y: number
  dx: number
  dy: number
  length: number
  /** Distance from the start of the line to the start of this leg. */
  start: number
}

interface TracedLine extends Line {
  legs: Leg[]
  area: Area
  /** The nodes and groups that the line connects. */
  from: Item[]
  to: Item[]
}

function traceLine(line: Line, items: readonly Item[]): TracedLine {
  const { points } = line
  const legs: Leg[] = []
  let start = 0
  for (let at = 0; at + 3 < points.length; at += 2) {
    const [x, y, toX, toY] = points.slice(at, at + 4) as [number, number, number, number]
    const length = Math.hypot(toX - x, toY - y)
    if (!(length > 0)) continue
    const [dx, dy] = [(toX - x) / length, (toY - y) / length]
    legs.push({ x, y, dx, dy, length, start, ...areaOf([x, y, toX, toY]) })
    start += length
  }
  const [first, last] = [legs[0], legs.at(-1)]
  return {
    ...line,
    legs,
    area: areaOf(points),
    from: first ? findItemsAtEnd(items, line, first.x, first.y, -first.dx, -first.dy) : [],
    to: last ? findItemsAtEnd(items, line, points.at(-2)!, points.at(-1)!, last.dx, last.dy) : [],
  }
}

/**
 * Returns the items that the line would reach first if it were longer. Because of the arrowhead, it ends before its
 * node.
 */
function findItemsAtEnd(
  items: readonly Item[],
  { markers }: Line,
  x: number,
  y: number,
  dx: number,
  dy: number,
): Item[] {
  const isMet = ({ area, isGroup }: Item, x: number, y: number) =>
    containsPoint(area, x, y, 1) && !(isGroup && containsPoint(shrinkArea(area, 2), x, y))
  for (
    let ahead = markers.some(mark => containsPoint(mark, x, y, 1)) ? ARROW_LENGTH : 0;
    ahead <= 24;
    ahead++
  ) {
    const met = items.filter(item => isMet(item, x + dx * ahead, y + dy * ahead))
    if (met.length > 0) return met
  }
  return []
}

/**
 * Returns the total length of the parts of a line for which `isMet` is true. All of these parts have to be inside the
 * given area.
 */
function lengthWithin({ legs }: TracedLine, area: Area, isMet: (x: number, y: number) => boolean): number {
  let sum = 0
  for (const leg of legs) {
    if (!areasOverlap(leg, area, 0.01)) continue
    const steps = Math.ceil(leg.length / SAMPLE_DISTANCE)
    for (let at = 0; at < steps; at++) {
      const along = ((at + 0.5) * leg.length) / steps
      if (isMet(leg.x + leg.dx * along, leg.y + leg.dy * along)) sum += leg.length / steps
    }
  }
  return sum
}

const haveCommonItem = (a: readonly Item[], b: readonly Item[]) => a.some(item => b.includes(item))

function findHiddenLines(
  { namesAboveLines }: ParsedDrawing,
  items: readonly Item[],
  lines: readonly TracedLine[],
): Fault[] {
  return lines.flatMap(line => {
    const { id, from, to, isAbove } = line
    const ends = [...from, ...to]
    const isAround = ({ area }: Item) =>
      ends.some(({ area: end }) =>
        containsPoint(area, (end.left + end.right) / 2, (end.top + end.bottom) / 2),
      )
    return items.flatMap(item => {
      if (!areasOverlap(item.area, line.area)) return []
      const isOpen = ends.includes(item) || (item.isGroup && isAround(item))
      const inner = shrinkArea(item.area, TOUCH_TOLERANCE)
      const isHidden =
        !isOpen &&
        lengthWithin(line, inner, (x, y) => containsPoint(inner, x, y) && isInsideOutline(item, x, y)) >
          MAX_HIDDEN_LENGTH
      if (isHidden && !isAbove)
        return [
          `${item.isGroup ? 'through group' : 'behind'}: ${id}, ${item.id} at ${Math.round(item.area.left)},${Math.round(item.area.top)}`,
        ]
      const isCut = item.names
        .filter(name => !isAbove || !namesAboveLines.some(other => areasOverlap(name, other)))
        .some(name => lengthWithin(line, name, (x, y) => containsPoint(name, x, y)) > 2 * SAMPLE_DISTANCE)
      return isCut
        ? [`through name: ${id}, ${item.id} at ${Math.round(item.area.left)},${Math.round(item.area.top)}`]
        : []
    })
  })
}

/**
 * Returns the longest stretch on which two lines run so close to each other that they look like one. `start` and `end`
 * are distances from the start of the first line.
 */
function longestSharedStretch(a: TracedLine, b: TracedLine): { length: number; start: number; end: number } {
  const near: [number, number][] = []
  for (const leg of a.legs) {
    if (!areasOverlap(leg, b.area, SAME_LINE_DISTANCE)) continue
    for (const other of b.legs) {
      if (!areasOverlap(leg, other, SAME_LINE_DISTANCE)) continue
      // Find the part of `leg` that runs next to `other`. Both functions return positions relative to `other`: the
      // distance from it, and the distance along it.
      const [x, y] = [leg.x - other.x, leg.y - other.y]
      const distanceFromOther = (along: number) =>
        Math.abs((x + leg.dx * along) * other.dy - (y + leg.dy * along) * other.dx)
      const positionAlongOther = (along: number) =>
        (x + leg.dx * along) * other.dx + (y + leg.dy * along) * other.dy
      let [first, last] = [Number.POSITIVE_INFINITY, 0]
      const steps = Math.ceil(leg.length / SAMPLE_DISTANCE)
      const isNotParallel = Math.abs(leg.dx * other.dy - leg.dy * other.dx) > 0.5
      if (isNotParallel) continue
      for (let at = 0; at <= steps; at++) {
        const along = (at * leg.length) / steps
        const position = positionAlongOther(along)
        if (
          distanceFromOther(along) >= SAME_LINE_DISTANCE ||
          position < -SAME_LINE_DISTANCE ||
          position > other.length + SAME_LINE_DISTANCE
        )
          continue
        first = Math.min(first, along)
        last = along
      }
      if (first <= last) near.push([leg.start + first, leg.start + last])
    }
  }
  near.sort((a, b) => a[0] - b[0])
  let longest = { length: 0, start: 0, end: 0 }
  let [start, end] = [0, Number.NEGATIVE_INFINITY]
  for (const [from, to] of near) {
    if (from > end + 2 * SAMPLE_DISTANCE) start = from
    end = from > end + 2 * SAMPLE_DISTANCE ? to : Math.max(end, to)
    if (end - start > longest.length) longest = { length: end - start, start, end }
  }
  return longest
}

/** Returns the coordinates of a point on the line, so that the fault can be found in the drawing. */
function describePosition({ legs }: TracedLine, start: number): string {
  const leg = legs.findLast(each => each.start <= start) ?? legs[0]!
  const along = start - leg.start
  return `at ${Math.round(leg.x + leg.dx * along)},${Math.round(leg.y + leg.dy * along)}`
}

const lengthOf = ({ legs }: TracedLine) => legs.at(-1)!.start + legs.at(-1)!.length

/**
 * Finds lines that look like one. Lines with the same start or the same end may share a part of their route, as long as
 * a reader can see where each of them begins and ends. If two lines only meet at a node, one could seem to continue as
 * the other. Two lines back and forth between the same nodes could look like a single one.
 */
function findMergedLines(lines: readonly TracedLine[]): Fault[] {
  return lines.flatMap((a, index) =>
    lines.slice(index + 1).flatMap(b => {
      if (!areasOverlap(a.area, b.area, SAME_LINE_DISTANCE)) return []
      const [aLeadsToB, bLeadsToA] = [haveCommonItem(a.to, b.from), haveCommonItem(a.from, b.to)]
      const [sharesStart, sharesEnd] = [haveCommonItem(a.from, b.from), haveCommonItem(a.to, b.to)]
      const { length, start, end } = longestSharedStretch(a, b)
      if (sharesStart || sharesEnd) {
        const [shorter, longer] = lengthOf(a) < lengthOf(b) ? [a, b] : [b, a]
        const ownEnd = endsOf(shorter)[sharesStart ? 1 : 0]!
        const isLost = !(sharesStart && sharesEnd) && ownEnd.markers.length === 0
        return isLost && length > lengthOf(shorter) - ARROW_LENGTH
          ? [`lost on another: ${shorter.id}, ${longer.id} ${describePosition(a, start)}`]
          : []
      }
      const isBackAndForth = aLeadsToB && bLeadsToA
      const partsAtNode =
        !isBackAndForth &&
        (aLeadsToB ? end < lengthOf(a) - SAMPLE_DISTANCE : bLeadsToA && start > SAMPLE_DISTANCE)
      return length >= (partsAtNode ? MAX_SHARED_LENGTH_AT_NODE : MAX_SHARED_LENGTH)
        ? [`as one: ${a.id}, ${b.id} ${describePosition(a, start)}`]
        : []
    }),
  )
}

/** One end of a line, with the items and markers there. */
interface End {
  line: TracedLine
  at: Item[]
  markers: Marker[]
}

function endsOf(line: TracedLine): End[] {
  const { points, markers, from, to } = line
  const distanceToPoint = ({ left, top, right, bottom }: Marker, at: number) =>
    Math.hypot((left + right) / 2 - points.at(at)!, (top + bottom) / 2 - points.at(at + 1)!)
  const isAtStart = (mark: Marker) => distanceToPoint(mark, 0) < distanceToPoint(mark, -2)
  return [
    { line, at: from, markers: markers.filter(isAtStart) },
    { line, at: to, markers: markers.filter(mark => !isAtStart(mark)) },
  ]
}

/** Whether one marker covers a part of the other. If both are in the same position, they are still recognizable. */
const partlyCovers = (a: Marker, b: Marker) =>
  areasOverlap(a, b, -TOUCH_TOLERANCE) && Math.hypot(a.left - b.left, a.top - b.top) > TOUCH_TOLERANCE

/**
 * Finds lines that run into the marker of another line, so that both lines seem to have this marker. Also finds markers
 * that partly cover each other.
 */
function findSharedEnds(lines: readonly TracedLine[]): Fault[] {
  const ends = lines.flatMap(endsOf)
  const runsIntoMarker = (a: End, b: End) =>
    b.markers.some(
      mark =>
        !a.markers.some(({ kind }) => kind === mark.kind) &&
        (lengthWithin(a.line, mark, (x, y) => containsPoint(mark, x, y)) > SAMPLE_DISTANCE ||
          a.markers.some(other => areasOverlap(other, mark, -TOUCH_TOLERANCE))),
    )
  return ends.flatMap((a, index) =>
    ends.slice(index + 1).flatMap(b => {
      if (a.line === b.line || !haveCommonItem(a.at, b.at)) return []
      const seemsToHaveMarker = runsIntoMarker(a, b) || runsIntoMarker(b, a)
      const isCovered = a.markers.some(mark => b.markers.some(other => partlyCovers(mark, other)))
      if (!seemsToHaveMarker && !isCovered) return []
      const [{ left = 0, top = 0 } = {}] = [...a.markers, ...b.markers]
      const kind = seemsToHaveMarker ? 'shared end' : 'shared end with overlapping markers'
      return [`${kind}: ${a.line.id}, ${b.line.id} at ${Math.round(left)},${Math.round(top)}`]
    }),
  )
}

/** Distance from an area to the nearest point of a line. */
function distance({ left, top, right, bottom }: Area, { legs }: TracedLine): number {
  let minDistance = Number.POSITIVE_INFINITY
  for (const leg of legs) {
    const steps = Math.ceil(leg.length / SAMPLE_DISTANCE)
    const away = Math.hypot(
      Math.max(left - leg.right, 0, leg.left - right),
      Math.max(top - leg.bottom, 0, leg.top - bottom),
    )
    for (let at = 0; at <= steps && away < minDistance; at++) {
      const along = (at * leg.length) / steps
      const [x, y] = [leg.x + leg.dx * along, leg.y + leg.dy * along]
      minDistance = Math.min(
        minDistance,
        Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom)),
      )
    }
  }
  return minDistance
}

const isNear = (a: readonly number[], i: number, b: readonly number[], j: number) =>
  Math.hypot(a[i]! - b[j]!, a[i + 1]! - b[j + 1]!) < MAX_LOOP_SIZE

function findMisplacedLabels(
  { labels }: ParsedDrawing,
  items: readonly Item[],
  lines: readonly TracedLine[],
): Fault[] {
  const anyOverlap = (letters: readonly Area[], areas: readonly Area[]) =>
    letters.some(area => areas.some(other => areasOverlap(area, other)))
  return labels.flatMap(({ id, order, letters, plate }, index) => {
    const faults = items
      .filter(item => {
        const isCovered = item.order > order && !item.isGroup && item.outline.length > 0
        return anyOverlap(letters, item.names) || (isCovered && anyOverlap(letters, [item.area]))
      })
      .map(item => `label on name: ${id}, ${item.id}`)
    const overlappingLabels = labels
      .slice(index + 1)
      .filter(other => anyOverlap(letters, [other.plate]) || anyOverlap(other.letters, letters))
    for (const other of overlappingLabels)
      faults.push(`label on label: ${id}, ${other.id} at ${Math.round(plate.left)},${Math.round(plate.top)}`)
    const ownLines = lines.filter(line => line.id === id)
    if (ownLines.length === 0) return faults
    // Loops at the same node are nested, and their labels are outside of all of them.
    const isLoopAtSameNode = ({ points }: TracedLine) =>
      [0, points.length - 2].every(at => isNear(points, at, ownLines[0]!.points, 0))
    const isOwn = (line: TracedLine) => ownLines.includes(line) || isLoopAtSameNode(line)
    const away = Math.min(...lines.filter(isOwn).map(line => distance(plate, line)))
    const other = lines.find(
      line =>
        !isOwn(line) &&
        letters.some(
          area => lengthWithin(line, area, (x, y) => containsPoint(area, x, y)) > 2 * SAMPLE_DISTANCE,
        ),
    )
    const position = `at ${Math.round(plate.left)},${Math.round(plate.top)}`
    if (away > MAX_LABEL_DISTANCE) faults.push(`label off its line: ${id} ${position}`)
    else if (other) faults.push(`label on another line: ${id}, ${other.id} ${position}`)
    return faults
  })
}

const isWithin = (a: Area, b: Area) =>
  a.left >= b.left && a.right <= b.right && a.top >= b.top && a.bottom <= b.bottom

function findOverlappingBoxes(items: readonly Item[]): Fault[] {
  return items.flatMap((item, index) => {
    const area = shrinkArea(item.area, TOUCH_TOLERANCE)
    return items
      .slice(index + 1)
      .filter(
        other =>
          areasOverlap(area, other.area) &&
          !(item.isGroup && isWithin(shrinkArea(other.area, TOUCH_TOLERANCE), item.area)) &&
          !(other.isGroup && isWithin(area, other.area)),
      )
      .map(other => `boxes overlap: ${item.id}, ${other.id}`)
  })
}

function findCutOff({ width, height }: ParsedDrawing, all: readonly { id: string; area: Area }[]): Fault[] {
  const drawingArea = {
    left: -TOUCH_TOLERANCE,
    top: -TOUCH_TOLERANCE,
    right: width + TOUCH_TOLERANCE,
    bottom: height + TOUCH_TOLERANCE,
  }
  return all.filter(({ area }) => !isWithin(area, drawingArea)).map(({ id }) => `cut off: ${id}`)
}

/** `measurer` has to be the one that was used to create the drawing. */
export function lineFaults(svg: string, measurer: TextMeasurer): Fault[] {
  const drawing = readDrawing(svg, measurer)
  const { items } = drawing
  // In very narrow gaps, an arrow consists only of its head and has no line.
  const lines = drawing.lines.map(line => traceLine(line, items)).filter(({ legs }) => legs.length > 0)
  const letters = drawing.labels.flatMap(label => label.letters.map(area => ({ id: label.id, area })))
  return [
    ...findOverlappingBoxes(items),
    ...findCutOff(drawing, [...items, ...lines, ...letters]),
    ...findHiddenLines(drawing, items, lines),
    ...findMergedLines(lines),
    ...findSharedEnds(lines),
    ...findMisplacedLabels(drawing, items, lines),
  ]
}
