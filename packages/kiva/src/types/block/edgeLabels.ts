// Where the labels of edges stand, and how much room they miss there.
import { LabelGround } from '../../scene/labelGround.ts'
import { type Cut, movedAll, placeWithRoom } from '../../scene/labelRoom.ts'
import type { Led } from '../../scene/leadAround.ts'
import type { LabelBlock } from '../../text/label.ts'
import { areaOf, type BlockLayout, keepsSize, type Obstacle } from './items.ts'
import { type LoopArc, loopArc } from './outline.ts'
import type { BlockPair, BlockRoute, JoinedEdge } from './routeEdges.ts'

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

/** With its label in the middle, or beside the loop. */
export function labelledEdge(
  joined: JoinedEdge,
  { route, isPassing }: Pick<Led, 'route' | 'isPassing'>,
): RoutedEdge {
  return { joined, isPassing, ...startOf(joined, route) }
}

function startOf({ label, start, place }: JoinedEdge, route: BlockRoute) {
  if (label.width === 0) return { route, leg: [], lx: 0, ly: 0 }
  if (route.length === 0) {
    const { x, y, radius } = loopArc(start, place + 1)
    return { route, leg: [], lx: x + radius + 6 + label.width / 2, ly: y - radius / 2 }
  }
  const leg = longerLeg(route)
  return { route, leg, lx: (leg[0]! + leg[2]!) / 2, ly: (leg[1]! + leg[3]!) / 2 }
}

/** Finds all labels their places. `stretch` makes the blocks' part of the room that is missing. */
export function placeEdgeLabels(
  routed: readonly RoutedEdge[],
  layout: BlockLayout,
  stretch: (cuts: readonly Cut[]) => BlockLayout,
): void {
  const lineOf = ({ route, joined: { start, place } }: RoutedEdge) =>
    route.length > 0 ? route : loopLine(loopArc(start, place + 1))
  const placeOf = (edge: RoutedEdge, line: BlockRoute) => {
    const spots = edge.route.length === 0 ? { spots: spotsAroundLoop(edge.joined) } : {}
    return { x: edge.lx, y: edge.ly, line, ...spots }
  }
  const groundOf = ({ blocks, headings }: BlockLayout, lines: readonly BlockRoute[]) =>
    new LabelGround([...blocks, ...headings].map(areaOf), lines)
  const lines = routed.map(lineOf)
  const labels = routed.flatMap((edge, index) => {
    const { label } = edge.joined
    if (label.width === 0) return []
    return [{ edge, index, w: boxWidth(label), h: label.height, ...placeOf(edge, lines[index]!) }]
  })
  const solid = () => layout.blocks.filter(keepsSize).map(areaOf)
  placeWithRoom(labels, groundOf(layout, lines), solid, cuts => {
    const stretched = stretch(cuts)
    for (const edge of routed) Object.assign(edge, startOf(edge.joined, movedAll(cuts, edge.route)))
    const moved = routed.map(lineOf)
    for (const label of labels) Object.assign(label, placeOf(label.edge, moved[label.index]!))
    return groundOf(stretched, moved)
  })
  for (const { edge, x, y } of labels) {
    edge.lx = x
    edge.ly = y
  }
}

/** In so many stretches. */
const LOOP_LEGS = 8

function loopLine({ x, y, radius, start, end }: LoopArc): BlockRoute {
  const sweep = (end - start + 4 * Math.PI) % (2 * Math.PI)
  const line: number[] = []
  for (let leg = 0; leg <= LOOP_LEGS; leg++) {
    const angle = start + (sweep * leg) / LOOP_LEGS
    line.push(x + radius * Math.cos(angle), y + radius * Math.sin(angle))
  }
  return line
}

function spotsAroundLoop({ start, label, place }: JoinedEdge): { x: number; y: number }[] {
  const { x, y, radius } = loopArc(start, place + 1)
  const [aside, h] = [radius + 6 + label.width / 2, label.height]
  const above = y - radius - 2 - h / 2
  return [
    { x: x - aside, y: y - 2 - h / 2 },
    ...[0, -1, 1].map(way => ({ x: x + (way * label.width) / 2, y: above })),
    { x: x + 6 + label.width / 2, y: y + radius + 2 + h / 2 },
    // Above the labels of other loops.
    ...Array.from({ length: place }, (_, at) => ({ x: x + aside, y: y - radius / 2 - (at + 1) * h })),
  ]
}

function longerLeg(route: BlockRoute): BlockRoute {
  const lengthAt = (at: number) =>
    Math.abs(route[at + 2]! - route[at]!) + Math.abs(route[at + 3]! - route[at + 1]!)
  let longest = 0
  for (let at = 2; at + 3 < route.length; at += 2) if (lengthAt(at) > lengthAt(longest)) longest = at
  return route.slice(longest, longest + 4)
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
