// Looks at a drawing for lines, labels and boxes that say something untrue. What it asks is what a reader sees: written
// outlines and letters, not what the layout meant.
import type { TextMeasurer } from '../contract/options.ts'
import { type Area, areaOf, type Drawn, type Item, type Line, type Mark, readDrawing } from './readDrawing.ts'

/** Names a fault and what it is about, such as "behind: a-b, Cache". */
type Fault = string

const STEP = 2
const ARROW = 6
/** So much of a line may lie in a box before one sees it vanish. */
const MOST_HIDDEN = 5
/** Lines so close together look like one, */
const SAME_LINE = 2.5
/** if they run together for so long. */
const SHARED = 24
/** Where both are seen to end at a node, one beside the other. */
const SHARED_BETWEEN = 50
/** From a line to its label. */
const MOST_APART = 14
/** No loop is so high. */
const LOOP = 50
/** A line may touch a box, and boxes each other. */
const TOUCH = 1

const meet = (a: Area, b: Area, room = 0) =>
  a.left < b.right + room && b.left < a.right + room && a.top < b.bottom + room && b.top < a.bottom + room
const holds = ({ left, top, right, bottom }: Area, x: number, y: number, room = 0) =>
  x > left - room && x < right + room && y > top - room && y < bottom + room
const shrunk = ({ left, top, right, bottom }: Area, by: number): Area => ({
  left: left + by,
  top: top + by,
  right: right - by,
  bottom: bottom - by,
})

/** Where the outline is empty, such as an actor's, only its name counts. */
function isIn({ outline }: Item, x: number, y: number): boolean {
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
  /** Of the line, before it. */
  start: number
}

interface Run extends Line {
  legs: Leg[]
  area: Area
  /** The nodes and groups that it joins. */
  from: Item[]
  to: Item[]
}

function runOf(line: Line, items: readonly Item[]): Run {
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
    from: first ? endsAt(items, line, first.x, first.y, -first.dx, -first.dy) : [],
    to: last ? endsAt(items, line, points.at(-2)!, points.at(-1)!, last.dx, last.dy) : [],
  }
}

/** What a line would meet next if it went on: arrows stand between it and its node. */
function endsAt(
  items: readonly Item[],
  { marks }: Line,
  x: number,
  y: number,
  dx: number,
  dy: number,
): Item[] {
  const isMet = ({ area, isGroup }: Item, x: number, y: number) =>
    holds(area, x, y, 1) && !(isGroup && holds(shrunk(area, 2), x, y))
  for (let ahead = marks.some(mark => holds(mark, x, y, 1)) ? ARROW : 0; ahead <= 24; ahead++) {
    const met = items.filter(item => isMet(item, x + dx * ahead, y + dy * ahead))
    if (met.length > 0) return met
  }
  return []
}

/** How much of a line lies where it is met, if that is only within an area. */
function lengthIn({ legs }: Run, area: Area, isMet: (x: number, y: number) => boolean): number {
  let sum = 0
  for (const leg of legs) {
    if (!meet(leg, area, 0.01)) continue
    const steps = Math.ceil(leg.length / STEP)
    for (let at = 0; at < steps; at++) {
      const along = ((at + 0.5) * leg.length) / steps
      if (isMet(leg.x + leg.dx * along, leg.y + leg.dy * along)) sum += leg.length / steps
    }
  }
  return sum
}

const share = (a: readonly Item[], b: readonly Item[]) => a.some(item => b.includes(item))

function hiddenLines({ passed }: Drawn, items: readonly Item[], lines: readonly Run[]): Fault[] {
  return lines.flatMap(line => {
    const { id, from, to, isAbove } = line
    const ends = [...from, ...to]
    const isAround = ({ area }: Item) =>
      ends.some(({ area: end }) => holds(area, (end.left + end.right) / 2, (end.top + end.bottom) / 2))
    return items.flatMap(item => {
      if (!meet(item.area, line.area)) return []
      const isOpen = ends.includes(item) || (item.isGroup && isAround(item))
      const inner = shrunk(item.area, TOUCH)
      const isHidden =
        !isOpen && lengthIn(line, inner, (x, y) => holds(inner, x, y) && isIn(item, x, y)) > MOST_HIDDEN
      if (isHidden && !isAbove)
        return [
          `${item.isGroup ? 'through group' : 'behind'}: ${id}, ${item.id} at ${Math.round(item.area.left)},${Math.round(item.area.top)}`,
        ]
      const isCut = item.names
        .filter(name => !isAbove || !passed.some(other => meet(name, other)))
        .some(name => lengthIn(line, name, (x, y) => holds(name, x, y)) > 2 * STEP)
      return isCut
        ? [`through name: ${id}, ${item.id} at ${Math.round(item.area.left)},${Math.round(item.area.top)}`]
        : []
    })
  })
}

/** The longest stretch of a line on which another one runs so close that they look like one, and where it lies. */
function sharedStretch(a: Run, b: Run): { length: number; start: number; end: number } {
  const near: [number, number][] = []
  for (const leg of a.legs) {
    if (!meet(leg, b.area, SAME_LINE)) continue
    for (const other of b.legs) {
      if (!meet(leg, other, SAME_LINE)) continue
      // What of the first one lies beside the other, along whose direction both are measured.
      const [x, y] = [leg.x - other.x, leg.y - other.y]
      const aside = (along: number) =>
        Math.abs((x + leg.dx * along) * other.dy - (y + leg.dy * along) * other.dx)
      const ahead = (along: number) => (x + leg.dx * along) * other.dx + (y + leg.dy * along) * other.dy
      let [first, last] = [Number.POSITIVE_INFINITY, 0]
      const steps = Math.ceil(leg.length / STEP)
      const isSteep = Math.abs(leg.dx * other.dy - leg.dy * other.dx) > 0.5
      if (isSteep) continue
      for (let at = 0; at <= steps; at++) {
        const along = (at * leg.length) / steps
        const place = ahead(along)
        if (aside(along) >= SAME_LINE || place < -SAME_LINE || place > other.length + SAME_LINE) continue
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
    if (from > end + 2 * STEP) start = from
    end = from > end + 2 * STEP ? to : Math.max(end, to)
    if (end - start > longest.length) longest = { length: end - start, start, end }
  }
  return longest
}

/** So that it can be looked up in the drawing. */
function placeOn({ legs }: Run, start: number): string {
  const leg = legs.findLast(each => each.start <= start) ?? legs[0]!
  const along = start - leg.start
  return `at ${Math.round(leg.x + leg.dx * along)},${Math.round(leg.y + leg.dy * along)}`
}

const lengthOf = ({ legs }: Run) => legs.at(-1)!.start + legs.at(-1)!.length

/**
 * Lines from one node, or to one, may part or join on their way, as long as one sees where each begins and ends. Of two
 * that only meet at a node, one could seem to go on as the other, and two that go back and forth to be one.
 */
function sharedStretches(lines: readonly Run[]): Fault[] {
  return lines.flatMap((a, index) =>
    lines.slice(index + 1).flatMap(b => {
      if (!meet(a.area, b.area, SAME_LINE)) return []
      const [isPassed, isPassedBack] = [share(a.to, b.from), share(a.from, b.to)]
      const [partsOnWay, joinsOnWay] = [share(a.from, b.from), share(a.to, b.to)]
      const { length, start, end } = sharedStretch(a, b)
      if (partsOnWay || joinsOnWay) {
        const [shorter, longer] = lengthOf(a) < lengthOf(b) ? [a, b] : [b, a]
        const ownEnd = endsOf(shorter)[partsOnWay ? 1 : 0]!
        const isLost = !(partsOnWay && joinsOnWay) && ownEnd.marks.length === 0
        return isLost && length > lengthOf(shorter) - ARROW
          ? [`lost on another: ${shorter.id}, ${longer.id} ${placeOn(a, start)}`]
          : []
      }
      const isBackAndForth = isPassed && isPassedBack
      const partsAtNode =
        !isBackAndForth && (isPassed ? end < lengthOf(a) - STEP : isPassedBack && start > STEP)
      return length >= (partsAtNode ? SHARED_BETWEEN : SHARED)
        ? [`as one: ${a.id}, ${b.id} ${placeOn(a, start)}`]
        : []
    }),
  )
}

/** One line with what stands at one of its ends. */
interface End {
  line: Run
  at: Item[]
  marks: Mark[]
}

function endsOf(line: Run): End[] {
  const { points, marks, from, to } = line
  const away = ({ left, top, right, bottom }: Mark, at: number) =>
    Math.hypot((left + right) / 2 - points.at(at)!, (top + bottom) / 2 - points.at(at + 1)!)
  const isAtStart = (mark: Mark) => away(mark, 0) < away(mark, -2)
  return [
    { line, at: from, marks: marks.filter(isAtStart) },
    { line, at: to, marks: marks.filter(mark => !isAtStart(mark)) },
  ]
}

/** One on another can be told, but not one half on another. */
const cover = (a: Mark, b: Mark) => meet(a, b, -TOUCH) && Math.hypot(a.left - b.left, a.top - b.top) > TOUCH

/** Where a line runs into the mark of another one, both seem to have it. */
function sharedEnds(lines: readonly Run[]): Fault[] {
  const ends = lines.flatMap(endsOf)
  const takes = (a: End, b: End) =>
    b.marks.some(
      mark =>
        !a.marks.some(({ kind }) => kind === mark.kind) &&
        (lengthIn(a.line, mark, (x, y) => holds(mark, x, y)) > STEP ||
          a.marks.some(other => meet(other, mark, -TOUCH))),
    )
  return ends.flatMap((a, index) =>
    ends.slice(index + 1).flatMap(b => {
      const isCovered = () => a.marks.some(mark => b.marks.some(other => cover(mark, other)))
      const isShared = a.line !== b.line && share(a.at, b.at) && (takes(a, b) || takes(b, a) || isCovered())
      const [{ left = 0, top = 0 } = {}] = [...a.marks, ...b.marks]
      return isShared
        ? [`shared end: ${a.line.id}, ${b.line.id} at ${Math.round(left)},${Math.round(top)}`]
        : []
    }),
  )
}

/** From an area to the nearest point of a line. */
function distance({ left, top, right, bottom }: Area, { legs }: Run): number {
  let least = Number.POSITIVE_INFINITY
  for (const leg of legs) {
    const steps = Math.ceil(leg.length / STEP)
    const away = Math.hypot(
      Math.max(left - leg.right, 0, leg.left - right),
      Math.max(top - leg.bottom, 0, leg.top - bottom),
    )
    for (let at = 0; at <= steps && away < least; at++) {
      const along = (at * leg.length) / steps
      const [x, y] = [leg.x + leg.dx * along, leg.y + leg.dy * along]
      least = Math.min(least, Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom)))
    }
  }
  return least
}

const isNear = (a: readonly number[], i: number, b: readonly number[], j: number) =>
  Math.hypot(a[i]! - b[j]!, a[i + 1]! - b[j + 1]!) < LOOP

function misplacedLabels({ labels }: Drawn, items: readonly Item[], lines: readonly Run[]): Fault[] {
  const onName = (letters: readonly Area[], others: readonly Area[]) =>
    letters.some(area => others.some(other => meet(area, other)))
  return labels.flatMap(({ id, order, letters, plate }, index) => {
    const faults = items
      .filter(item => {
        const isCovered = item.order > order && !item.isGroup && item.outline.length > 0
        return onName(letters, item.names) || (isCovered && onName(letters, [item.area]))
      })
      .map(item => `label on name: ${id}, ${item.id}`)
    const others = labels
      .slice(index + 1)
      .filter(other => onName(letters, [other.plate]) || onName(other.letters, letters))
    for (const other of others)
      faults.push(`label on label: ${id}, ${other.id} at ${Math.round(plate.left)},${Math.round(plate.top)}`)
    const own = lines.filter(line => line.id === id)
    if (own.length === 0) return faults
    // Loops lie within each other, and their labels beside all of them.
    const isBeside = ({ points }: Run) =>
      [0, points.length - 2].every(at => isNear(points, at, own[0]!.points, 0))
    const isOwn = (line: Run) => own.includes(line) || isBeside(line)
    const away = Math.min(...lines.filter(isOwn).map(line => distance(plate, line)))
    const other = lines.find(
      line =>
        !isOwn(line) && letters.some(area => lengthIn(line, area, (x, y) => holds(area, x, y)) > 2 * STEP),
    )
    const place = `at ${Math.round(plate.left)},${Math.round(plate.top)}`
    if (away > MOST_APART) faults.push(`label off its line: ${id} ${place}`)
    else if (other) faults.push(`label on another line: ${id}, ${other.id} ${place}`)
    return faults
  })
}

const isWithin = (a: Area, b: Area) =>
  a.left >= b.left && a.right <= b.right && a.top >= b.top && a.bottom <= b.bottom

function overlappingBoxes(items: readonly Item[]): Fault[] {
  return items.flatMap((item, index) => {
    const area = shrunk(item.area, TOUCH)
    return items
      .slice(index + 1)
      .filter(
        other =>
          meet(area, other.area) &&
          !(item.isGroup && isWithin(shrunk(other.area, TOUCH), item.area)) &&
          !(other.isGroup && isWithin(area, other.area)),
      )
      .map(other => `boxes overlap: ${item.id}, ${other.id}`)
  })
}

function cutOff({ width, height }: Drawn, all: readonly { id: string; area: Area }[]): Fault[] {
  const whole = { left: -TOUCH, top: -TOUCH, right: width + TOUCH, bottom: height + TOUCH }
  return all.filter(({ area }) => !isWithin(area, whole)).map(({ id }) => `cut off: ${id}`)
}

/** `measurer` is the one that the drawing was made with. */
export function lineFaults(svg: string, measurer: TextMeasurer): Fault[] {
  const drawn = readDrawing(svg, measurer)
  const { items } = drawn
  // In the narrowest gaps, an arrow is only its head.
  const lines = drawn.lines.map(line => runOf(line, items)).filter(({ legs }) => legs.length > 0)
  const letters = drawn.labels.flatMap(label => label.letters.map(area => ({ id: label.id, area })))
  return [
    ...overlappingBoxes(items),
    ...cutOff(drawn, [...items, ...lines, ...letters]),
    ...hiddenLines(drawn, items, lines),
    ...sharedStretches(lines),
    ...sharedEnds(lines),
    ...misplacedLabels(drawn, items, lines),
  ]
}
