// Routes all edges of a diagram. What would run behind a block, through a group or on another edge finds a way past.
import { BoxRows } from '../../layout/boxRows.ts'
import { MANY_BOXES } from '../../layout/wayFinder.ts'
import { type Area, BEND_ROOM, doorsAround, shared, TRACK } from '../../layout/ways.ts'
import { type Led, leadAround } from '../../scene/leadAround.ts'
import { areaOf, type BlockItem, type BlockLayout } from './items.ts'
import { loopArc, outlineXAt, outlineYAt } from './outline.ts'
import { type BlockRoute, type JoinedEdge, routeBlockEdge } from './routeEdges.ts'
import { holdWay, type Sketch } from './sketch.ts'

/** Blocks between which a line has too little room. */
interface Squeeze {
  first: BlockItem
  second: BlockItem
  upright: boolean
  missing: number
}

/** Around a loop. */
const LOOP_ROOM = 2

export function routeAll(
  edges: readonly JoinedEdge[],
  { blocks, headings }: BlockLayout,
  labelSize: number,
  obstacles: BoxRows<BlockItem>,
  gap: number,
  compact: boolean,
  isSketch: boolean,
  sketch: Sketch | undefined,
): { ways: readonly Led[]; squeezes: Squeeze[]; sketch?: Sketch } {
  let count = 0
  const idOf = shared((_: BlockItem) => count++)
  const doorsOf = shared((item: BlockItem) => doorsAround(areaOf(item), blocks.length >= MANY_BOXES))
  const standing = (item: BlockItem) => ({ id: idOf(item), area: areaOf(item) })
  const groups = groupsAround(blocks)
  const loops = edges.filter(({ start, end }) => start === end)
  const known = edges.map((_, index) => sketch?.[index]?.())
  const routes = edges.map((edge, index) => known[index] ?? routeBlockEdge(edge, labelSize, obstacles))
  const led = leadAround(
    edges.map((edge, index) => {
      const { start, end } = edge
      const way = known[index]
      const route = routes[index]!
      // Columns that may not grow leave a label no room between them, but rows do.
      const isCovering = compact && coversNames(edge, route)
      const isRefused = isCovering || hidesLabelOrLine(edge, route) || sharesEnd(index, edges, routes)
      const doors = (item: BlockItem) =>
        isCovering ? doorsOf(item).filter(({ dy }) => dy !== 0) : doorsOf(item)
      return {
        from: idOf(start),
        to: idOf(end),
        route,
        isRefused,
        way,
        doors: () => [doors(start), doors(end)] as const,
      }
    }),
    [
      ...blocks.map(standing),
      ...loops.map(({ start, place }) => ({ id: idOf(start), area: loopArea(start, place + 1) })),
    ],
    groups.map(standing),
    headings.map(areaOf),
    isSketch,
  )
  const squeezed = isSketch ? squeezedLoops(loops, gap) : []
  if (!led.some(({ isLed }) => isLed)) return { ways: led, squeezes: squeezed }
  const ways = led.map((way, index) => {
    const { start, end } = edges[index]!
    if (!way.isLed) return way
    return {
      ...way,
      route:
        isSketch && blocks.length < MANY_BOXES
          ? roughWay(start, end, gap)
          : onOutlines(way.route, start, end),
    }
  })
  if (!isSketch) return { ways, squeezes: [] }
  const rough = ways.filter(({ isLed }) => isLed)
  const boxes = new BoxRows([...blocks, ...groups], areaOf)
  const squeezes = [...squeezed, ...squeezesOf(rough, boxes)]
  if (blocks.length < MANY_BOXES) return { ways, squeezes }
  const held = led.map(({ isLed, route }, index) => {
    const { start, end } = edges[index]!
    return isLed ? holdWay(route, start, end, boxes) : undefined
  })
  return { ways, squeezes, sketch: held }
}

/** Each before those that it holds. */
function groupsAround(blocks: readonly BlockItem[]): BlockItem[] {
  const found = new Set<BlockItem>()
  for (const block of blocks)
    for (let at = block.parent; at?.parent && !found.has(at); at = at.parent) found.add(at)
  return [...found].sort((a, b) => b.w * b.h - a.w * a.h)
}

/** Whether the label of a level edge would reach into the names at its ends. */
function coversNames({ start, end, label }: JoinedEdge, route: BlockRoute): boolean {
  if (label.width === 0 || route.length !== 4 || route[1] !== route[3]) return false
  const middle = (route[0]! + route[2]!) / 2
  return [start, end].some(
    item =>
      item.kind !== 'composite' &&
      Math.abs(item.x + item.dx - middle) < (label.width + item.label.width) / 2 + 4 &&
      Math.abs(item.y + item.dy - route[1]!) < (label.height + item.label.height) / 2,
  )
}

/** What a slanted line shows beside its label. */
const LEAST_SHOWN = 20

/** Slanted lines and those with a corner don't run side by side, nor do gaps grow for their labels. */
function hidesLabelOrLine({ label, pair, place }: JoinedEdge, route: BlockRoute): boolean {
  if (label.width === 0) return false
  const [w, h] = [Math.abs(route[2]! - route[0]!), Math.abs(route[3]! - route[1]!)]
  const leans = isSlanted(route)
  if (place > 0 && (leans || route.length === 6))
    return pair.edges.slice(0, place).some(other => other.label.width > 0)
  return leans && Math.hypot(w, h) * (1 - Math.min((label.width + 8) / w, label.height / h)) < LEAST_SHOWN
}

/** Between the ends of two lines, so that each keeps its own arrow. */
const END_ROOM = 10

/** A slanted line can meet a block right where another one, or a loop, does. */
function sharesEnd(index: number, edges: readonly JoinedEdge[], routes: readonly BlockRoute[]): boolean {
  const route = routes[index]!
  if (!isSlanted(route)) return false
  const { start, end } = edges[index]!
  const isTaken = (block: BlockItem, at: number) => {
    const [x, y] = [route[at]!, route[at + 1]!]
    const isNear = (otherX: number, otherY: number) =>
      Math.abs(otherX - x) < END_ROOM && Math.abs(otherY - y) < END_ROOM
    if (block.loops > 0) {
      const [left, top, right, bottom] = loopArea(block, block.loops)
      if (x > left && x < right && y > top && y < bottom) return true
    }
    return edges.some((other, place) => {
      const way = routes[place]!
      if (place === index || way.length === 0 || (isSlanted(way) && place > index)) return false
      return (
        (other.start === block && isNear(way[0]!, way[1]!)) ||
        (other.end === block && isNear(way.at(-2)!, way.at(-1)!))
      )
    })
  }
  return isTaken(start, 0) || isTaken(end, 2)
}

const isSlanted = (route: BlockRoute) => route.length === 4 && route[0] !== route[2] && route[1] !== route[3]

/** From the boxes around both blocks to what is drawn in them. */
function onOutlines(points: readonly number[], start: BlockItem, end: BlockItem): number[] {
  const route = [...points]
  const put = (at: number, next: number, item: BlockItem) => {
    const [x, y] = [route[at]!, route[at + 1]!]
    if (x === route[next]) route[at + 1] = outlineYAt(item, x, y > item.y ? 1 : -1)
    else route[at] = outlineXAt(item, y, x > item.x ? 1 : -1)
  }
  put(0, 2, start)
  put(route.length - 2, route.length - 4, end)
  return route
}

/** Beside one block, and above or below the other: a line that finds another way leaves its room to the next. */
function roughWay(start: BlockItem, end: BlockItem, gap: number): number[] {
  const [isRight, isDown] = [end.x >= start.x, end.y >= start.y]
  const beside = start.x + ((isRight ? 1 : -1) * (start.w + gap)) / 2
  const before = end.x - ((isRight ? 1 : -1) * (end.w + gap)) / 2
  const over = end.y - ((isDown ? 1 : -1) * (end.h + gap)) / 2
  const isBelow = Math.abs(end.x - start.x) < Math.min(start.w, end.w) / 2
  const isBeside = Math.abs(end.y - start.y) < Math.min(start.h, end.h) / 2
  if (isBeside) return [start.x, start.y, start.x, over, end.x, over, end.x, end.y]
  if (isBelow || Math.abs(beside - before) < gap)
    return [start.x, start.y, beside, start.y, beside, end.y, end.x, end.y]
  return [start.x, start.y, beside, start.y, beside, over, end.x, over, end.x, end.y]
}

function loopArea(block: BlockItem, loop: number): Area {
  const { x, y, radius } = loopArc(block, loop)
  return [x - radius, y - radius, x + radius, y + radius]
}

/** Loops that reach over the next blocks, above and to the right. Their labels have room above. */
function squeezedLoops(loops: readonly JoinedEdge[], gap: number): Squeeze[] {
  return loops.flatMap(({ start: block, place, label }) => {
    const { parent } = block
    if (!parent) return []
    const aside = loopArc(block, place + 1).radius + LOOP_ROOM - gap
    const above = Math.max(aside, (place + 1) * label.height + 2 * LOOP_ROOM - gap)
    return [
      { first: parent, second: block, upright: true, missing: above },
      { first: block, second: parent, upright: false, missing: aside },
    ].filter(({ missing }) => missing > 0)
  })
}

interface Stretch {
  /** Across its own direction. */
  at: number
  low: number
  high: number
}

/** The gaps in which lines run too close to what stands on both sides, or to each other. */
function squeezesOf(ways: readonly Led[], boxes: BoxRows<BlockItem>): Squeeze[] {
  return [true, false].flatMap(isLevel => {
    const [along, across] = isLevel ? [0, 1] : [1, 0]
    const stretches: Stretch[] = []
    // From and to the blocks, lines run where they have room.
    for (const { route } of ways)
      for (let point = 2; point + 4 < route.length; point += 2) {
        const at = route[point + across]!
        if (route[point + 2 + across] !== at) continue
        const [start, end] = [route[point + along]!, route[point + 2 + along]!]
        stretches.push({ at, low: Math.min(start, end), high: Math.max(start, end) })
      }
    stretches.sort((a, b) => a.at - b.at)
    return stretches.flatMap((_, index) => squeezeAt(index, isLevel, stretches, boxes))
  })
}

function squeezeAt(
  index: number,
  isLevel: boolean,
  stretches: readonly Stretch[],
  boxes: BoxRows<BlockItem>,
): Squeeze[] {
  const { at, low, high } = stretches[index]!
  const room = 2 * BEND_ROOM
  const near = isLevel
    ? boxes.near(low, at - room, high, at + room)
    : boxes.near(at - room, low, at + room, high)
  /** Of each side, the nearest one: the next block, or the border of a group around both. */
  let first: BlockItem | undefined
  let second: BlockItem | undefined
  let start = Number.NEGATIVE_INFINITY
  let end = Number.POSITIVE_INFINITY
  for (const item of near) {
    const middle = isLevel ? item.y : item.x
    const half = (isLevel ? item.bh : item.bw) / 2
    const from = middle - half
    const to = middle + half
    const isAround = from < at && to > at
    const before = isAround ? from : to
    const after = isAround ? to : from
    if (before <= at && before > start) {
      first = item
      start = before
    }
    if (after >= at && after < end) {
      second = item
      end = after
    }
  }
  if (!first || !second || first === second) return []
  let lines = 0
  const count = (other: Stretch) => {
    if (other.low <= low && other.high > low) lines++
  }
  for (let before = index; before >= 0 && stretches[before]!.at > start; before--) count(stretches[before]!)
  for (let next = index + 1; next < stretches.length && stretches[next]!.at < end; next++)
    count(stretches[next]!)
  const missing = room + TRACK * (lines - 1) - (end - start)
  return missing > 0 ? [{ first, second, upright: isLevel, missing }] : []
}
