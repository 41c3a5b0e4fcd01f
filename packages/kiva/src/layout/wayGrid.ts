// The stretches on which lines may run between boxes, level and upright, and what each of them costs: it keeps lines off
// boxes, groups and each other.
import type { BoxRows } from './boxRows.ts'
import { Ruler } from './ruler.ts'
import {
  type Area,
  BEND_ROOM,
  type Door,
  type Ends,
  mayJoin,
  NEAR,
  type Placed,
  SLANT,
  TRACK,
} from './ways.ts'

const ARROW_ROOM = 11
/** So much longer a way may be before a line ends where its arrow has no room. */
const NARROW = 200
/** Of a line in a corridor, and of corridors beyond all boxes and in front of doors. */
const LINE_ROOM = 6
const OUTER_ROOM = 150
const DOOR_ROOM = 20
const OUTER_TRACKS = 10
const MOST_TRACKS = 14
const LEAST_GAP = 5
/** Places where lines may cross. Each takes some twenty bytes. */
const MOST_CELLS = 1_000_000

export const BEND = 32
const CROSSING = 40
const TOUCH = 150
const JOINED = 5
/** So far a line goes before it runs on another one, or through a group. */
export const FORCED = 1200

/** Nearer to a box, each step costs more. */
const CLOSE = 10
const CLOSE_COST = 1.2
const IS_BLOCKED = 1
const IS_CLOSE = 2
/** The title of a group, which may have to step aside. */
const IS_TITLE = 4
const IS_TAKEN = 8
/** A line may run across one of its ends. */
const IS_CROSSED = 16
/** Of a group. */
const IS_BORDER = 32
const TITLE = 60

/** What an area marks, and how far around it. */
const BOX_MARKS = [
  { room: CLOSE, value: IS_CLOSE },
  { room: 2, value: IS_BLOCKED },
]
const TITLE_MARKS = [{ room: 2, value: IS_TITLE }]

/** A full door is so much worse than an empty one. */
const DOOR_LENGTH = 60

const FREE = 0
const SHARED = -1

/** Of what begins, and of what ends there. */
const STARTS = 1
const ENDS = 2

/** Where boxes and groups begin and end, in order. */
function sidesAlong(axis: 0 | 1, boxes: readonly Placed[], groups: readonly Placed[]) {
  const places: [starts: number[], ends: number[]] = [[], []]
  // Boxes beside each other begin at the same height, and those of icons and their names in turn.
  const add = (side: 0 | 1, at: number) => {
    const known = places[side]
    if (known[known.length - 1] !== at && known[known.length - 2] !== at) known.push(at)
  }
  for (const { area } of boxes) {
    add(0, area[axis])
    add(1, area[axis + 2]!)
  }
  for (const { area } of groups)
    for (const border of [area[axis], area[axis + 2]!]) {
      add(0, border)
      add(1, border)
    }
  const [starts, ends] = places.map(each => new Float64Array(each).sort()) as [Float64Array, Float64Array]
  const sides: number[] = []
  const kinds: number[] = []
  // The last side of all is an end.
  for (let [start, end] = [0, 0]; end < ends.length; ) {
    const side = Math.min(starts[start] ?? Number.POSITIVE_INFINITY, ends[end]!)
    let kind = 0
    for (; start < starts.length && !(starts[start]! > side); start++) kind |= STARTS
    for (; end < ends.length && !(ends[end]! > side); end++) kind |= ENDS
    sides.push(side)
    kinds.push(kind)
  }
  return { sides, kinds }
}

/** The x or the y at which lines may run: amid the gaps between sides, beyond them all, and at doors. */
function linesAcross(
  axis: 0 | 1,
  boxes: readonly Placed[],
  groups: readonly Placed[],
  doors: readonly Pick<Door, 'x' | 'y' | 'dx'>[],
  mostTracks: number,
  mostOuter: number,
): { lines: Float64Array; rooms: number[] } {
  const { sides, kinds } = sidesAlong(axis, boxes, groups)
  const own: number[] = []
  for (const { x, y, dx } of doors) {
    if ((dx === 0) !== (axis === 0)) continue
    const at = axis === 0 ? x : y
    if (own[own.length - 1] !== at) own.push(at)
  }
  const atDoors = new Float64Array(own).sort()
  const lines: number[] = []
  const rooms: number[] = []
  let next = 0
  /** Of the next line at a door, if it runs through a gap. */
  let roomAtDoor = 0
  const addDoorsBefore = (end: number) => {
    for (; next < atDoors.length && atDoors[next]! < end; next++) {
      if (atDoors[next] === atDoors[next + 1]) continue
      lines.push(atDoors[next]!)
      rooms.push(roomAtDoor || DOOR_ROOM)
      roomAtDoor = 0
    }
  }
  /** From the first to the last. */
  const add = (at: number, room: number) => {
    addDoorsBefore(at - 2.99)
    if (atDoors[next]! < at + 3) roomAtDoor = Math.max(roomAtDoor, room)
    else {
      lines.push(at)
      rooms.push(room)
    }
  }
  const outerTracks = sides.length > 0 ? Math.min(OUTER_TRACKS, mostTracks, mostOuter) : 0
  for (let track = outerTracks - 1; track >= 0; track--)
    add(sides[0]! - BEND_ROOM - track * TRACK, OUTER_ROOM)
  // Between what ends and what starts, since each gap between two boxes holds such a place.
  const isGap = (at: number) => (kinds[at - 1]! & ENDS) !== 0 && (kinds[at]! & STARTS) !== 0
  // Where there is no room, lines run on either side of it.
  const narrow: number[] = []
  for (let at = 1; at < sides.length; at++)
    if (sides[at]! - sides[at - 1]! < LEAST_GAP && isGap(at)) narrow.push(at)
  for (const at of narrow) {
    kinds[at - 1]! |= STARTS
    kinds[at]! |= ENDS
  }
  for (let at = 1; at < sides.length; at++) {
    const from = sides[at - 1]!
    const to = sides[at]!
    if (to - from < LEAST_GAP || !isGap(at)) continue
    const tracks = Math.min(mostTracks, 1 + Math.max(0, Math.floor((to - from - 2 * BEND_ROOM) / TRACK)))
    for (let track = 0; track < tracks; track++)
      add((from + to) / 2 + (track - (tracks - 1) / 2) * TRACK, to - from)
  }
  for (let track = 0; track < outerTracks; track++) add(sides.at(-1)! + BEND_ROOM + track * TRACK, OUTER_ROOM)
  addDoorsBefore(Number.POSITIVE_INFINITY)
  return { lines: new Float64Array(lines), rooms }
}

/** As `firstFrom`, for a `value` that lies near, before a line or behind it. */
function goBack(lines: Float64Array, from: number, value: number): number {
  let at = from
  while (at > 0 && lines[at - 1]! >= value) at--
  return at
}

function goOn(lines: Float64Array, from: number, value: number): number {
  let at = from
  while (lines[at]! < value) at++
  return at
}

/** The first place where a line may turn behind its arrow. */
export interface Opening {
  door: Door
  column: number
  row: number
  vertex: number
  /** 0 where it runs on level, 1 upright. */
  axis: 0 | 1
  /** Up to there, and how much longer another way may be before this one is taken. */
  room: number
  stretches: readonly number[]
}

/** Where one line leaves or enters its box. */
export interface Entry {
  opening: Opening
  cost: number
}

export class WayGrid {
  readonly xs: Float64Array
  readonly ys: Float64Array
  private readonly across: Ruler
  private readonly down: Ruler
  readonly columns: number
  /** Lines may run on each other: they are spread later. */
  readonly isSpread: boolean
  private readonly boxes: BoxRows<Placed>
  private readonly groups: readonly Placed[]
  /** Of each row, and of each column. */
  private readonly room: readonly [readonly number[], readonly number[]]
  /** Of the stretch from a vertex to the next one, level and upright. Where it is 0, only the length counts. */
  readonly marks: readonly [Uint8Array, Uint8Array]
  /** The line on each stretch, counted from 1, or how many there are where they are spread later. */
  private readonly taken: readonly [Int32Array, Int32Array]
  private readonly ends: Ends[] = []
  private readonly openings = new Map<readonly Door[], (Opening | null)[]>()
  /** The line that is looked for, and a door at each of its ends. */
  private asked: Ends = { from: -1, to: -1 }
  private ownDoors: readonly Door[] = []
  /** Of each group, whether it holds one of these, as far as anybody has asked. */
  private readonly own: (boolean | undefined)[] = []
  /** The innermost group around each vertex, counted from 1. */
  private readonly around: Int32Array

  /** `doors` are all that will be asked for. Groups hold those that come after them. */
  constructor(
    boxes: BoxRows<Placed>,
    groups: readonly Placed[],
    doors: readonly Pick<Door, 'x' | 'y' | 'dx'>[],
    titles: readonly Area[],
    isSpread: boolean,
    /** Corridors that are narrower will be widened. */
    leastRoom: number,
    /** Of lines that will be led. */
    most = Number.POSITIVE_INFINITY,
  ) {
    this.isSpread = isSpread
    const linesWith = (mostTracks: number) =>
      ([0, 1] as const).map(axis => linesAcross(axis, boxes.all, groups, doors, mostTracks, most))
    let [level, upright] = linesWith(isSpread ? 1 : MOST_TRACKS)
    if (level!.lines.length * upright!.lines.length > MOST_CELLS) [level, upright] = linesWith(1)
    let [xs, ys] = [level!.lines, upright!.lines]
    const widened = (rooms: number[]) => rooms.map(room => Math.max(room, leastRoom))
    this.room = [widened(upright!.rooms), widened(level!.rooms)]
    // Then no line finds a way.
    if (xs.length * ys.length > MOST_CELLS) [xs, ys] = [new Float64Array(), new Float64Array()]
    this.xs = xs
    this.ys = ys
    this.across = new Ruler(xs)
    this.down = new Ruler(ys)
    this.columns = xs.length
    this.boxes = boxes
    this.groups = groups
    const count = xs.length * ys.length
    // To make five takes longer than to fill them.
    const cells = new ArrayBuffer(14 * count)
    this.taken = [new Int32Array(cells, 0, count), new Int32Array(cells, 4 * count, count)]
    this.around = new Int32Array(cells, 8 * count, count)
    this.marks = [new Uint8Array(cells, 12 * count, count), new Uint8Array(cells, 13 * count, count)]
    for (const { area } of boxes.all) this.mark(area, BOX_MARKS)
    for (const title of titles) this.mark(title, TITLE_MARKS)
    groups.forEach(({ area: [left, top, right, bottom] }, group) => {
      const [firstX, lastX] = [this.across.firstFrom(left), this.across.firstFrom(right)]
      const [firstY, lastY] = [this.down.firstFrom(top), this.down.firstFrom(bottom)]
      for (let y = firstY; y < lastY; y++) {
        const row = y * this.columns
        this.around.fill(group + 1, row + firstX, row + lastX)
        if (firstX > 0) this.marks[0][row + firstX - 1]! |= IS_BORDER
        if (lastX > 0) this.marks[0][row + lastX - 1]! |= IS_BORDER
      }
      for (const y of [firstY, lastY])
        if (y > 0)
          for (let x = firstX; x < lastX; x++) this.marks[1][(y - 1) * this.columns + x]! |= IS_BORDER
    })
  }

  /** All stretches that run through an area, or along it within some room. */
  private mark([left, top, right, bottom]: Area, marks: typeof BOX_MARKS): void {
    const { xs, ys, columns } = this
    const [level, upright] = this.marks
    const startX = this.across.firstFrom(left)
    const startY = this.down.firstFrom(top)
    const endX = this.across.firstFrom(right)
    const endY = this.down.firstFrom(bottom)
    for (let index = 0; index < marks.length; index++) {
      const { room, value } = marks[index]!
      const lastY = goOn(ys, endY, bottom + room)
      for (let y = goBack(ys, startY, top - room); y < lastY; y++)
        for (let x = Math.max(0, startX - 1); x < endX; x++) level[y * columns + x]! |= value
      const firstX = goBack(xs, startX, left - room)
      const lastX = goOn(xs, endX, right + room)
      for (let y = Math.max(0, startY - 1); y < endY; y++)
        for (let x = firstX; x < lastX; x++) upright[y * columns + x]! |= value
    }
  }

  /** Keeps later lines off this one, and says whether it runs on another. Steep slants are left out. */
  take(points: readonly number[], ends: Ends): boolean {
    this.ends.push(ends)
    const id = this.ends.length
    let isShared = false
    for (let at = 0; at + 3 < points.length; at += 2) {
      const w = Math.abs(points[at]! - points[at + 2]!)
      const h = Math.abs(points[at + 1]! - points[at + 3]!)
      if (Math.min(w, h) > SLANT * Math.max(w, h)) continue
      const isLevel = h < w
      const axis = isLevel ? 0 : 1
      const side = points[at + 1 - axis]!
      const otherSide = points[at + 3 - axis]!
      const start = points[at + axis]!
      const end = points[at + 2 + axis]!
      const ruler = isLevel ? this.across : this.down
      const besideRuler = isLevel ? this.down : this.across
      const along = ruler.places
      const beside = besideRuler.places
      const step = isLevel ? 1 : this.columns
      const jump = isLevel ? this.columns : 1
      const taken = this.taken[axis]
      const own = this.marks[axis]
      const across = this.marks[1 - axis]!
      const low = Math.min(start, end)
      const high = Math.max(start, end)
      const first = Math.max(0, ruler.firstFrom(low + 0.01) - 1)
      const nearest = Math.min(side, otherSide) - NEAR + 0.01
      const farthest = Math.max(side, otherSide) + NEAR
      for (let line = besideRuler.firstFrom(nearest); beside[line]! < farthest; line++)
        for (let place = first; place < along.length && along[place]! < high - 0.01; place++) {
          const stretch = place * step + line * jump
          if (this.isSpread) taken[stretch]!++
          else {
            if (taken[stretch] === id) continue
            if (taken[stretch] !== FREE) isShared = true
            taken[stretch] = taken[stretch] === FREE ? id : SHARED
          }
          own[stretch]! |= IS_TAKEN
          across[stretch]! |= IS_CROSSED
          if (stretch >= jump) across[stretch - jump]! |= IS_CROSSED
        }
    }
    return isShared
  }

  /** Steps and doors cost what they cost this line from now on. */
  askFor(ends: Ends, from: Door, to: Door): void {
    this.asked = ends
    this.ownDoors = [from, to]
    this.own.length = 0
  }

  /** Whether a group holds an end of the line. Outside of all groups, any line may run. */
  private isOwn(group: number): boolean {
    if (group === 0) return true
    const known = this.own[group]
    if (known !== undefined) return known
    const { area } = this.groups[group - 1]!
    const isOwn = this.ownDoors.some(door => holds(area, door))
    this.own[group] = isOwn
    return isOwn
  }

  /** The cheapest door of each side. */
  entries(doors: readonly Door[]): Entry[] {
    const entries: Entry[] = []
    let openings = this.openings.get(doors)
    if (!openings) {
      openings = []
      this.openings.set(doors, openings)
    }
    for (let at = 0; at < doors.length; at++) {
      const door = doors[at]!
      let side = 0
      while (side < entries.length && !isBeside(entries[side]!.opening.door, door)) side++
      const known = entries[side]
      if (known && known.cost === known.opening.room) continue
      let opening = openings[at]
      if (opening === undefined) {
        opening = this.openingOf(door)
        openings[at] = opening
      }
      if (!opening) continue
      let cost = opening.room
      for (const stretch of opening.stretches)
        cost += this.sharingCost(this.taken[opening.axis][stretch]!, DOOR_LENGTH, DOOR_ROOM)
      if (!known || cost < known.cost) entries[side] = { opening, cost }
    }
    return entries
  }

  private openingOf(door: Door): Opening | null {
    const { around } = this
    const { x, y, dx, dy, cost = 0 } = door
    const axis = dx === 0 ? 1 : 0
    const ruler = axis === 0 ? this.across : this.down
    const along = ruler.places
    const at = axis === 0 ? x : y
    const way = axis === 0 ? dx : dy
    const step = axis === 0 ? 1 : this.columns
    const line = axis === 0 ? this.down.firstFrom(y - 0.001) * this.columns : this.across.firstFrom(x - 0.001)
    let ahead = ruler.firstFrom(way > 0 ? at + LEAST_GAP / 2 : at - LEAST_GAP / 2) - (way > 0 ? 0 : 1)
    if (ahead < 0 || ahead >= along.length) return null
    if (this.isShutIn(door, axis === 0 ? along[ahead]! : x, axis === 0 ? y : along[ahead]!)) return null
    const stretchBefore = (place: number) => line + (way > 0 ? place - 1 : place) * step
    const stretches = ahead > 0 ? [stretchBefore(ahead)] : []
    while (Math.abs(along[ahead]! - at) < ARROW_ROOM) {
      const next = ahead + way
      if (next < 0 || next >= along.length || this.marks[axis][stretchBefore(next)]! & IS_BLOCKED) break
      const group = this.groups[around[line + next * step]! - 1]
      if (group && !holds(group.area, door)) break
      ahead = next
      stretches.push(stretchBefore(ahead))
    }
    const room = Math.abs(along[ahead]! - at)
    const vertex = line + ahead * step
    const column = vertex % this.columns
    return {
      door,
      column,
      row: (vertex - column) / this.columns,
      vertex,
      axis,
      room: cost + room + (room < ARROW_ROOM ? NARROW : 0),
      stretches,
    }
  }

  /** Whether another box than its own stands between a door and the first place to turn. */
  private isShutIn({ x, y }: Door, toX: number, toY: number): boolean {
    const left = Math.min(x, toX)
    const right = Math.max(x, toX)
    const top = Math.min(y, toY)
    const bottom = Math.max(y, toY)
    const near = this.boxes.near(left, top, right, bottom)
    for (let index = 0; index < near.length; index++) {
      const { area } = near[index]!
      if (meets(area, left, top, right, bottom) && !meets(area, x, y, x, y)) return true
    }
    return false
  }

  /** The next vertex towards the box. */
  boxSide({ vertex, door: { dx, dy } }: Opening): number {
    return vertex - dx - dy * this.columns
  }

  private sharingCost(other: number, length: number, room: number): number {
    if (other === FREE) return 0
    if (this.isSpread) {
      const share = (other * LINE_ROOM) / room
      return length * share ** 2 * (share >= 1 ? 4 : 1)
    }
    return other !== SHARED && mayJoin(this.ends[other - 1]!, this.asked) ? JOINED : FORCED
  }

  /**
   * From a vertex to the next one, in a row or column. Infinite through a box, `FORCED` and more where it would say
   * something untrue.
   */
  stepCost(vertex: number, next: number, axis: number, line: number, length: number): number {
    const stretch = Math.min(vertex, next)
    const mark = this.marks[axis]![stretch]!
    if (mark === 0) return length
    if (mark & IS_BLOCKED) return Number.POSITIVE_INFINITY
    let cost = mark & IS_CLOSE ? length * CLOSE_COST : length
    if (mark & IS_TITLE) cost += TITLE
    if (mark & IS_TAKEN)
      cost += this.sharingCost(this.taken[axis]![stretch]!, length, this.room[axis]![line]!)
    if (mark & IS_CROSSED) {
      const across = this.taken[1 - axis]!
      const jump = axis === 0 ? this.columns : 1
      if (across[next] !== FREE && next >= jump && across[next - jump] !== FREE) cost += CROSSING
    }
    if (mark & IS_BORDER) {
      const group = this.around[next]!
      if (group !== this.around[vertex] && !this.isOwn(group)) cost += FORCED
    }
    return cost
  }

  /** Where a line meets another one, a bend would make them look joined. */
  bendCost(vertex: number): number {
    if (this.isSpread) return BEND
    return this.taken[0][vertex] !== FREE || this.taken[1][vertex] !== FREE ? BEND + TOUCH : BEND
  }
}

const meets = (box: Area, left: number, top: number, right: number, bottom: number) =>
  left < box[2] - 1 && right > box[0] + 1 && top < box[3] - 1 && bottom > box[1] + 1

const isBeside = (a: Door, b: Door) => a.dx === b.dx && a.dy === b.dy

const holds = ([left, top, right, bottom]: Area, { x, y }: Door) =>
  x > left + 1 && x < right - 1 && y > top + 1 && y < bottom - 1
