// Moves the ends of transitions apart if the layout placed them at the same point of a state.
import type { LayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { nodeSideOfPoint } from '../../layout/cluster/layoutGeometry.ts'
import { clampToRange } from '../../reading/config.ts'
import {
  distributeEnds,
  firstBendCoordinateAlongSide,
  LINE_WITHOUT_MARKER,
  type LinkEndAtNode,
  linkEndPositionAlongSide,
  linkEndsBySide,
  moveLinkEnd,
} from '../../scene/linkEnds.ts'
import { isForkOrJoin, type StateBox, type StateBoxKind } from './measureStates.ts'

const MAX_END_GAP = 16
const MARKER_SIZES = [LINE_WITHOUT_MARKER, { width: 6.75, length: 8, inset: 7 }]
const SIDE_MARGIN = 14
const BAR_END_MARGIN = 6
/** Minimum distance between arrowheads. With less, they would overlap. */
const MIN_ARROWHEAD_GAP = 8
/** Distance between an end and a transition that crosses the same border. With more, fewer ends would fit. */
const BORDER_CROSSING_GAP = 12
const SEPARATED_KINDS: ReadonlySet<StateBoxKind> = new Set(['state', 'described', 'composite', 'choice'])

/**
 * Separates ends that the layout placed at the same point, which happens next to notes and in groups with their own
 * direction. Otherwise, an outgoing transition would seem to have an arrowhead at its start.
 */
export function separateTransitionEnds(
  items: readonly StateBox[],
  transitions: readonly { link: LayoutLink; edge: { pattern?: string } }[],
): void {
  const links = transitions.filter(({ edge }) => !edge.pattern).map(({ link }) => link)
  for (const ends of linkEndsBySide(items, links)) {
    const { node, side } = ends[0]!
    const { kind, box, w, h } = items[node]!
    const isTopOrBottom = side % 2 === 0
    const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
    const middle = isTopOrBottom ? box.x : box.y
    const sideLength = isTopOrBottom ? width : height
    if (isForkOrJoin(kind)) {
      if (isTopOrBottom === w > h) separateEndsOnBar(ends, middle, sideLength / 2 - BAR_END_MARGIN, items)
      continue
    }
    if (!SEPARATED_KINDS.has(kind) || !areTooClose(ends)) continue
    // A choice is a diamond. Transitions may share one of its corners if they all start there, or all end there.
    if (kind === 'choice' && ends.every(({ at }) => (at === 0) === (ends[0]!.at === 0))) continue
    const sorted = ends
      .map(end => ({ end, from: firstBendCoordinateAlongSide(end) }))
      .sort((a, b) => a.from - b.from)
      .map(({ end }) => end)
    for (const { end, offset } of distributeEnds(sorted, sideLength - SIDE_MARGIN, MAX_END_GAP, MARKER_SIZES))
      moveLinkEnd(end, middle + offset, items)
  }
  separateEndsFromBorderCrossings(items, links)
}

/** A transition on one side of a composite state. */
interface PlacedTransition {
  /** Undefined if the transition only crosses the border, on its way from or to a state inside. */
  end?: LinkEndAtNode
  /** Coordinate along the side. */
  position: number
  /** Where the transition runs outside, after its first turn. */
  from: number
}

/**
 * Moves the ends at composite states away from transitions that cross the same border on their way to a state inside.
 * Otherwise, both transitions would seem to start at that inner state.
 */
function separateEndsFromBorderCrossings(items: readonly StateBox[], links: readonly LayoutLink[]): void {
  const sides = linkEndsBySide(items, links).filter(([end]) => items[end!.node]!.kind === 'composite')
  const placedBySide = new Map(
    sides.map(ends => [
      4 * ends[0]!.node + ends[0]!.side,
      ends.map(
        (end): PlacedTransition => ({
          end,
          position: linkEndPositionAlongSide(end),
          from: firstBendCoordinateAlongSide(end),
        }),
      ),
    ]),
  )
  for (const link of links) addBorderCrossings(placedBySide, link, items)
  for (const [key, placed] of placedBySide) {
    if (placed.every(({ end }) => end)) continue
    const { box } = items[key >> 2]!
    const [middle, sideLength] = key % 2 === 0 ? [box.x, box.w] : [box.y, box.h]
    // In the order in which the transitions continue outside.
    placed.sort((a, b) => a.from - b.from)
    /** Ends that are farther away may stay in a different order. Their transitions then cross clearly. */
    const isConflict = (gap: number) => gap < MIN_ARROWHEAD_GAP && gap > -MAX_END_GAP
    for (let index = placed.length - 2; index >= 0; index--) {
      const [each, next] = [placed[index]!, placed[index + 1]!]
      if (each.end && isConflict(next.position - each.position))
        each.position = next.position - BORDER_CROSSING_GAP
    }
    for (let index = 1; index < placed.length; index++) {
      const [previous, each] = [placed[index - 1]!, placed[index]!]
      if (each.end && isConflict(each.position - previous.position))
        each.position = previous.position + BORDER_CROSSING_GAP
    }
    placed.sort((a, b) => a.position - b.position)
    const hasSpace = placed.every(({ end, position }, index) => {
      const previous = placed[index - 1]
      const isOnSide = !end || Math.abs(position - middle) <= (sideLength - SIDE_MARGIN) / 2
      const mayTouch = !previous || !(end || previous.end)
      return isOnSide && (mayTouch || position - previous.position >= MIN_ARROWHEAD_GAP)
    })
    if (!hasSpace) continue
    for (const { end, position } of placed)
      if (end && position !== linkEndPositionAlongSide(end)) moveLinkEnd(end, position, items)
  }
}

/** Adds a transition to each side in `placedBySide` that it crosses. The keys are 4 * state + side. */
function addBorderCrossings(
  placedBySide: ReadonlyMap<number, PlacedTransition[]>,
  link: LayoutLink,
  items: readonly StateBox[],
): void {
  const { src, dst, route } = link
  const last = route.length - 3
  for (const step of [3, -3] as const) {
    let group = items[step > 0 ? src : dst]!.box.parent
    for (let at = step > 0 ? 3 : last - 3; at > 0 && at < last; at += step)
      // The borders of several groups can be at the same point.
      while (group >= 0) {
        const { box } = items[group]!
        const side = nodeSideOfPoint(route, at, box)
        if (side === -1) break
        placedBySide.get(4 * group + side)?.push({
          position: route[at + (side & 1)]!,
          from: firstBendCoordinateAlongSide({ link, at, side }, step),
        })
        group = box.parent
      }
  }
}

/**
 * Straightens the transitions at the long sides of a fork or join. Each end moves in line with the rest of its
 * transition, or as close to it as there is space.
 */
function separateEndsOnBar(
  ends: readonly LinkEndAtNode[],
  middle: number,
  halfLength: number,
  items: readonly StateBox[],
): void {
  // `own` is the position of the end, and `from` where the transition runs after its first turn.
  const endPositions = ends.map(end => {
    const { link, at, side } = end
    const along = side & 1
    const from = firstBendCoordinateAlongSide(end)
    const neighbor = link.route[at + (at === 0 ? 3 : -3) + along]!
    const own = clampToRange(neighbor, middle - halfLength, middle + halfLength)
    link.route[at + along] = own
    return { end, from, own }
  })
  if (!areTooClose(ends, MIN_ARROWHEAD_GAP)) return
  endPositions.sort((a, b) => a.from - b.from)
  let length = 0
  const offsets = endPositions.map(({ own }, index) => {
    if (index === 0) return 0
    const distance = own - endPositions[index - 1]!.own
    length += distance < MIN_ARROWHEAD_GAP ? MAX_END_GAP : Math.min(distance, MAX_END_GAP)
    return length
  })
  const scale = Math.min(1, (2 * halfLength) / length)
  // Ends that would be too close to each other or in the wrong order form a group, which is placed at their average
  // position.
  const groups: { start: number; weight: number; count: number }[] = []
  endPositions.forEach(({ from, own: preferred }, index) => {
    // Transitions that are already straight get a very high weight, so that they stay straight.
    const weight = Math.abs(from - preferred) < 0.5 ? 1e6 : 1
    let group = { start: preferred - offsets[index]! * scale, weight, count: 1 }
    for (let previous = groups.at(-1); previous && previous.start > group.start; previous = groups.at(-1)) {
      groups.pop()
      const both = previous.weight + group.weight
      const start = (previous.start * previous.weight + group.start * group.weight) / both
      group = { start, weight: both, count: previous.count + group.count }
    }
    groups.push(group)
  })
  const starts = groups.flatMap(({ start, count }) => Array<number>(count).fill(start))
  endPositions.forEach(({ end }, index) => {
    const start = clampToRange(starts[index]!, middle - halfLength, middle + halfLength - length * scale)
    moveLinkEnd(end, start + offsets[index]! * scale, items, 2 * halfLength)
  })
}

function areTooClose(ends: readonly LinkEndAtNode[], minGap = 0.5): boolean {
  const positions = ends.map(linkEndPositionAlongSide).sort((a, b) => a - b)
  return positions.some((position, index) => index > 0 && position - positions[index - 1]! < minGap)
}
