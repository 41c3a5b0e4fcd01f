// Routes all edges of a diagram. What would run behind a block, through a group or on another edge finds a way past.
import { BoxRows } from '../../layout/boxRows.ts'
import { type Area, BEND_ROOM, doorsAround, TRACK } from '../../layout/ways.ts'
import { boxEdges } from '../../scene/grounds.ts'
import { type Led, leadAround } from '../../scene/leadAround.ts'
import type { BlockItem, BlockLayout, Obstacle } from './items.ts'
import { outlineXAt, outlineYAt } from './outline.ts'
import { type BlockRoute, type JoinedEdge, routeBlockEdge } from './routeEdges.ts'

/** Blocks between which a line has too little room. */
export interface Squeeze {
  first: BlockItem
  second: BlockItem
  upright: boolean
  missing: number
}

export const areaOf = ({ x, y, bw, bh }: Obstacle): Area => boxEdges({ x, y, w: bw, h: bh })

export function routeAll(
  edges: readonly JoinedEdge[],
  { blocks, headings }: BlockLayout,
  labelSize: number,
  obstacles: BoxRows<BlockItem>,
  compact: boolean,
): { ways: readonly Led[]; squeezes: Squeeze[] } {
  const ids = new Map<BlockItem, number>()
  const idOf = (item: BlockItem) => {
    const id = ids.get(item) ?? ids.size
    ids.set(item, id)
    return id
  }
  const standing = (item: BlockItem) => ({ id: idOf(item), area: areaOf(item) })
  const groups = groupsAround(blocks)
  const led = leadAround(
    edges.map(edge => {
      const { start, end } = edge
      const route = routeBlockEdge(edge, labelSize, obstacles)
      // Columns that may not grow leave a label no room between them, but rows do.
      const isCovering = compact && coversNames(edge, route)
      const isRefused = isCovering || hidesLabelOrLine(edge, route)
      const doors = (item: BlockItem) => doorsAround(areaOf(item)).filter(({ dy }) => !isCovering || dy !== 0)
      return {
        from: idOf(start),
        to: idOf(end),
        route,
        isRefused,
        doors: () => [doors(start), doors(end)] as const,
      }
    }),
    blocks.map(standing),
    groups.map(standing),
    headings.map(areaOf),
  )
  if (!led.some(({ isLed }) => isLed)) return { ways: led, squeezes: [] }
  const all = new BoxRows([...blocks, ...groups], areaOf)
  const squeezes: Squeeze[] = []
  const ways = led.map((way, index) => {
    if (!way.isLed) return way
    squeezes.push(...squeezesOf(way, all))
    const { start, end } = edges[index]!
    return { ...way, route: onOutlines(way.route, start, end) }
  })
  return { ways, squeezes }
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
  const isSlanted = route.length === 4 && w > 0 && h > 0
  if (place > 0 && (isSlanted || route.length === 6))
    return pair.edges.slice(0, place).some(other => other.label.width > 0)
  return isSlanted && Math.hypot(w, h) * (1 - Math.min((label.width + 8) / w, label.height / h)) < LEAST_SHOWN
}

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

/** The gaps in which a stretch runs too close to what stands on both sides. */
function squeezesOf({ route: points, isShared }: Led, boxes: BoxRows<BlockItem>): Squeeze[] {
  const squeezes: Squeeze[] = []
  const need = 2 * BEND_ROOM + (isShared ? TRACK : 0)
  for (let at = 0; at + 3 < points.length; at += 2) {
    const [x1, y1, x2, y2] = [points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!]
    const upright = y1 === y2
    const [left, right] = [Math.min(x1, x2), Math.max(x1, x2)]
    const [top, bottom] = [Math.min(y1, y2), Math.max(y1, y2)]
    const near = upright
      ? boxes.near(left, top - need, right, bottom + need)
      : boxes.near(left - need, top, right + need, bottom)
    /** Of each side, the nearest one. */
    let [first, second]: (BlockItem | undefined)[] = []
    const sideOf = (item: BlockItem, side: number) =>
      upright ? item.y + (side * item.bh) / 2 : item.x + (side * item.bw) / 2
    const line = upright ? top : left
    for (const item of near) {
      if (sideOf(item, 1) <= line && !(first && sideOf(first, 1) >= sideOf(item, 1))) first = item
      if (sideOf(item, -1) >= line && !(second && sideOf(second, -1) <= sideOf(item, -1))) second = item
    }
    if (!first || !second) continue
    const missing = need - (sideOf(second, -1) - sideOf(first, 1))
    if (missing > 0) squeezes.push({ first, second, upright, missing })
  }
  return squeezes
}
