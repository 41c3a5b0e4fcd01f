// Finds the labels of edges a place: on their line, off the blocks, and off each other.

import type { LabelPlaces } from '../../scene/labelPlaces.ts'
import type { Led } from '../../scene/leadAround.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { BlockItem, BlockLayout, Obstacle } from './items.ts'
import { loopArc } from './outline.ts'
import type { BlockPair, BlockRoute, JoinedEdge } from './routeEdges.ts'

/** Shares of a leg, the first that is free counts. */
const PLACES = [0.5, 0.3, 0.7, 0.15, 0.85]
const LABEL_GAP = 4
const END_MARGIN = 8

export interface RoutedEdge extends Pick<Led, 'route' | 'isPassing'> {
  joined: JoinedEdge
  /** The label's centre. */
  lx: number
  ly: number
  /** The part of the route that the label stands on; empty for a loop. */
  leg: BlockRoute
}

const boxWidth = ({ width }: LabelBlock) => width + 8

function hitsObstacle(
  x: number,
  y: number,
  { label, start, end }: JoinedEdge,
  obstacles: readonly Obstacle[],
): boolean {
  return obstacles.some(other => other !== start && other !== end && covers(x, y, label, other))
}

const covers = (x: number, y: number, label: LabelBlock, other: Obstacle) =>
  Math.abs(x - other.x) < (boxWidth(label) + other.bw) / 2 &&
  Math.abs(y - other.y) < (label.height + other.bh) / 2

/** `places` only where there is time to look for them. */
export function placeEdgeLabel(
  joined: JoinedEdge,
  { route, isPassing }: Led,
  blocks: readonly BlockItem[],
  places: LabelPlaces | undefined,
): RoutedEdge {
  const { label } = joined
  if (label.width === 0) return { joined, route, isPassing, leg: [], lx: 0, ly: 0 }
  if (route.length === 0) {
    const [lx, ly] = placeLoopLabel(joined, places)
    places?.take(lx, ly, boxWidth(label), label.height)
    return { joined, route, isPassing, leg: [], lx, ly }
  }
  const leg = longerLeg(route)
  const at = (share: number) => {
    const [x1, y1, x2, y2] = leg as [number, number, number, number]
    return [x1 + (x2 - x1) * share, y1 + (y2 - y1) * share] as const
  }
  const isFree = (share: number) => !hitsObstacle(...at(share), joined, blocks)
  const own = PLACES.find(isFree)
  const [lx, ly] = at(own ?? 0.5)
  const placed = { joined, route, isPassing, leg, lx, ly }
  if (!places) return placed
  const size = [boxWidth(label), label.height] as const
  const isStacked = joined.pair.edges.length > 1 && route.length === 4
  if (!isStacked && (own === undefined || route.length > 6 || !places.isFree(lx, ly, ...size))) {
    const found = places.find(route, ...size)
    if (found) Object.assign(placed, { lx: found.x, ly: found.y, leg: found.leg })
    else if (joined.place > 0) {
      // Where blocks stand too close for any, at least not on the label of the edge beside it.
      const [x, y] = at(PLACES[joined.place % PLACES.length]!)
      Object.assign(placed, { lx: x, ly: y })
    }
  }
  places.take(placed.lx, placed.ly, ...size)
  return placed
}

/** Around the loop, or in the block, where no line runs. */
function placeLoopLabel(
  { start, label, pair, place }: JoinedEdge,
  places: LabelPlaces | undefined,
): [number, number] {
  const { x, y, radius } = loopArc(start, place + 1)
  const [aside, h] = [radius + 6 + label.width / 2, label.height]
  const right: [number, number] = [x + aside, y - radius / 2]
  if (!places) return right
  const above = y - radius - 2 - h / 2
  const around: [number, number][] = [
    right,
    [x - aside, y - 2 - h / 2],
    [x, above],
    [x - label.width / 2, above],
    [x + label.width / 2, above],
    [x + 6 + label.width / 2, y + radius + 2 + h / 2],
  ]
  const clear = around.find(([lx, ly]) => places.isClear(lx, ly, boxWidth(label), h))
  if (clear) return clear
  const nameTop = start.y + start.dy - start.label.height / 2
  const isFirst = pair.edges.slice(0, place).every(other => other.label.width === 0)
  const isRoomy =
    isFirst &&
    (start.shape === 'rect' || start.shape === 'rounded') &&
    y + h + 4 < nameTop &&
    label.width + radius + 12 < start.bw
  return isRoomy ? [x - aside, y + 2 + h / 2] : right
}

function longerLeg(route: BlockRoute): BlockRoute {
  const lengthAt = (at: number) =>
    Math.abs(route[at + 2]! - route[at]!) + Math.abs(route[at + 3]! - route[at + 1]!)
  let longest = 0
  for (let at = 2; at + 3 < route.length; at += 2) if (lengthAt(at) > lengthAt(longest)) longest = at
  return route.slice(longest, longest + 4)
}

/** What a label may cover where it has to, each worse than the last. */
const ON_BLOCK = 1
const ON_HEADING = 2
const ON_TEXT = 3

/** Moves labels that still cover each other along their lines, where these join the same blocks, or around their loops. */
export function partParallelLabels(routed: readonly RoutedEdge[], { blocks, headings }: BlockLayout): void {
  const labelled = routed.filter(({ joined }) => joined.label.width > 0)
  for (const edge of labelled) {
    const { pair, place, label } = edge.joined
    if (place === 0) continue
    const isBeside = ({ joined }: RoutedEdge) => joined.pair === pair && joined.place < place
    if (!labelled.some(other => isBeside(other) && overlapOf(edge, other) > 0)) continue
    const names = blocks.map(({ x, y, dx, dy, label }) => {
      return { x: x + dx, y: y + dy, bw: label.width, bh: label.height }
    })
    const isLoop = edge.route.length === 0
    let least = ON_TEXT
    for (const [lx, ly] of isLoop ? placesAround(edge) : placesAlong(edge.route)) {
      const isOn = (obstacles: readonly Obstacle[]) => obstacles.some(other => covers(lx, ly, label, other))
      const moved = { ...edge, lx, ly }
      let cost = 0
      if (isOn(names) || labelled.some(other => other !== edge && overlapOf(moved, other) > 0)) cost = ON_TEXT
      else if (isOn(headings)) cost = ON_HEADING
      else if (!isLoop && isOn(blocks)) cost = ON_BLOCK
      if (cost >= least) continue
      least = cost
      edge.lx = lx
      edge.ly = ly
    }
  }
}

/** A little further from the loop, or above the labels of others at its block. */
const placesAround = ({ lx, ly, joined: { label } }: RoutedEdge): [x: number, y: number][] => [
  ...[0.5, 1].map((step): [number, number] => [lx + step * label.height, ly]),
  ...[1, 2, 3].map((step): [number, number] => [lx, ly - step * label.height]),
]

function placesAlong(route: BlockRoute): [x: number, y: number][] {
  const places: [number, number][] = []
  for (let at = 0; at + 3 < route.length; at += 2)
    for (const share of PLACES)
      places.push([
        route[at]! + (route[at + 2]! - route[at]!) * share,
        route[at + 1]! + (route[at + 3]! - route[at + 1]!) * share,
      ])
  return places
}

/** Labelled edges between the same two blocks, and those that go straight from one to another by themselves. */
export function groupLabels(routed: readonly RoutedEdge[]): RoutedEdge[][] {
  const straight = new Map<BlockPair, RoutedEdge[]>()
  const led = new Map<BlockPair, RoutedEdge[]>()
  for (const edge of routed) {
    const { pair } = edge.joined
    if (edge.leg.length === 0) continue
    const groups = isStraight(edge) ? straight : led
    const group = groups.get(pair)
    if (group) group.push(edge)
    else groups.set(pair, [edge])
  }
  return [...straight.values(), ...[...led.values()].filter(group => group.length > 1)]
}

export const isUpright = ({ leg }: RoutedEdge) => leg[0] === leg[2]
const isStraight = ({ route }: RoutedEdge) => route.length === 4

/** How much longer a straight edge had to be for its line to show on both sides of its label. */
function hiddenLength(edge: RoutedEdge): number {
  const { leg, joined } = edge
  const upright = isUpright(edge)
  if (!isStraight(edge) || !(upright || leg[1] === leg[3])) return 0
  const length = upright ? Math.abs(leg[3]! - leg[1]!) : Math.abs(leg[2]! - leg[0]!)
  const extent = upright ? joined.label.height : boxWidth(joined.label)
  return Math.max(0, extent + 2 * END_MARGIN - length)
}

/**
 * Stacks labels that cover each other along their lines, off the headings of groups that these enter. Returns the room
 * that is missing for that, or for the lines to show at all.
 */
export function spreadParallelLabels(
  group: readonly RoutedEdge[],
  blocks: readonly Obstacle[],
  headings: readonly Obstacle[],
): number {
  const upright = isUpright(group[0]!)
  const [along, across] = upright ? [1, 0] : [0, 1]
  if (group.some(({ leg }) => leg[across] !== leg[across + 2])) return 0
  if (!group.some((edge, index) => group.some((other, at) => at > index && overlapOf(edge, other) > 0)))
    return group.reduce((most, edge) => Math.max(most, hiddenLength(edge)), 0)

  let [low, high] = [Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY]
  for (const { leg } of group) {
    low = Math.max(low, Math.min(leg[along]!, leg[along + 2]!))
    high = Math.min(high, Math.max(leg[along]!, leg[along + 2]!))
  }
  const extents = group.map(({ joined: { label } }) => (upright ? label.height : boxWidth(label)))
  const need = extents.reduce((sum, extent) => sum + extent, 0) + LABEL_GAP * (group.length - 1)
  const roomLeft = () => high - low - 2 * END_MARGIN
  if (need > roomLeft()) return need - roomLeft()

  const stacked = () => {
    let next = (low + high - need) / 2
    return group.map(({ lx, ly }, index) => {
      const centre = next + extents[index]! / 2
      next += extents[index]! + LABEL_GAP
      return upright ? ([lx, centre] as const) : ([centre, ly] as const)
    })
  }
  let places = stacked()
  const isHit = (heading: Obstacle) =>
    group.some(({ joined }, index) => hitsObstacle(...places[index]!, joined, [heading]))
  for (const heading of headings) {
    if (!isHit(heading)) continue
    if (!upright) return 0
    if (heading.y > (low + high) / 2) high = heading.y - heading.bh / 2
    else low = heading.y + heading.bh / 2
    if (need > roomLeft()) return need - roomLeft()
    places = stacked()
  }
  if (group.some(({ joined }, index) => hitsObstacle(...places[index]!, joined, blocks))) return 0
  group.forEach((edge, index) => {
    const [lx, ly] = places[index]!
    Object.assign(edge, { lx, ly })
  })
  return 0
}

function overlapOf(a: RoutedEdge, b: RoutedEdge): number {
  const [first, second] = [a.joined.label, b.joined.label]
  const shared = (distance: number, sizes: number, least: number) =>
    Math.max(0, Math.min(sizes / 2 - Math.abs(distance), least))
  const [widthA, widthB] = [boxWidth(first), boxWidth(second)]
  const heights = first.height + second.height
  return (
    shared(a.lx - b.lx, widthA + widthB, Math.min(widthA, widthB)) *
    shared(a.ly - b.ly, heights, Math.min(first.height, second.height))
  )
}

/** How much of the labels lies under others, or where nothing is left of their lines. */
export function labelOverlapArea(routed: readonly RoutedEdge[]): number {
  const labelled = routed.filter(({ joined }) => joined.label.width > 0)
  let area = 0
  for (let a = 0; a < labelled.length; a++) {
    area += hiddenLength(labelled[a]!) * labelled[a]!.joined.label.height
    for (let b = a + 1; b < labelled.length; b++) area += overlapOf(labelled[a]!, labelled[b]!)
  }
  return area
}

export interface Extents {
  left: number
  top: number
  right: number
  bottom: number
}

/** What loops and labels add to the grid's own size. */
export function measureEdgeExtents(
  { width, height }: { width: number; height: number },
  routed: readonly RoutedEdge[],
): Extents {
  const extents = { left: 0, top: 0, right: width, bottom: height }
  const add = (x: number, y: number, w: number, h: number) => {
    extents.left = Math.min(extents.left, x - w / 2)
    extents.top = Math.min(extents.top, y - h / 2)
    extents.right = Math.max(extents.right, x + w / 2)
    extents.bottom = Math.max(extents.bottom, y + h / 2)
  }
  for (const { joined, route, lx, ly } of routed) {
    const { start, place, label } = joined
    if (route.length === 0) {
      const { x, y, radius } = loopArc(start, place + 1)
      add(x, y, 2 * radius + 2, 2 * radius + 2)
    }
    for (let at = 2; at + 3 < route.length; at += 2) add(route[at]!, route[at + 1]!, 2, 2)
    if (label.width > 0) add(lx, ly, boxWidth(label), label.height)
  }
  return extents
}
