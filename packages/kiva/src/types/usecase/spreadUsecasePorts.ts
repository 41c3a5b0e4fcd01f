// Calculates where relationships end at actors and use cases, so that they touch the visible outline.

import type { ClockwiseSideIndex } from '../../layout/cluster/clusterLayoutTypes.ts'
import { MIN_LINKS_FOR_CROWDED_LAYOUT } from '../../layout/cluster/layoutClusters.ts'
import {
  bendBehindMarkers,
  distributeEnds,
  type LinkEndAtNode,
  linkEndsBySide,
  MARKER_SIZES,
} from '../../scene/linkEnds.ts'
import { isLeftOrRightSide } from '../../shapes/shapeGeometry.ts'
import { buildEdgePath } from '../../svg/edgePath.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import type { PositionedUsecaseDiagram } from './layoutUsecase.ts'
import { ACTOR_FIGURE_HEIGHT, type UsecaseBox } from './measureUsecase.ts'

const MAX_PORT_DISTANCE = 14
/** Horizontal distance between the center of an actor's figure and the ends of lines next to it. */
const FIGURE_PORT_DISTANCE = 23

/** The markers of relationships. Their indices are the numbers in `LineMarkers`. */
const MARKERS = ['none', 'arrow_point', 'arrow_circle', 'arrow_cross', 'extension']
const USECASE_MARKER_SIZES = [...MARKER_SIZES, { width: 12, length: 12, inset: 12 }]

export const usecaseMarkerKind = (mark: string) => MARKERS.indexOf(mark)

/** Returns the length of the part of a side where lines can end. */
export function usecasePortSpan({ kind, w, h }: UsecaseBox, side: ClockwiseSideIndex): number {
  const isVerticalSide = isLeftOrRightSide(side)
  if (kind === 'actor') return isVerticalSide ? 30 : 24
  const length = isVerticalSide ? h : w
  return kind === 'ellipse' ? 0.8 * length : length - 16
}

/** Returns a point on the outline. `offset` is its distance from the middle of the side. */
export function usecasePortPoint(
  { kind, w, h, box }: UsecaseBox,
  side: ClockwiseSideIndex,
  offset: number,
): { x: number; y: number } {
  const isVerticalSide = isLeftOrRightSide(side)
  const sign = side === 1 || side === 2 ? 1 : -1
  const centerToSide = (isVerticalSide ? w : h) / 2
  const halfSideLength = (isVerticalSide ? h : w) / 2
  let distance = centerToSide
  let shift = 0
  if (kind === 'ellipse') distance = centerToSide * Math.sqrt(Math.max(1 - (offset / halfSideLength) ** 2, 0))
  else if (kind === 'actor' && isVerticalSide) {
    distance = FIGURE_PORT_DISTANCE
    shift = (ACTOR_FIGURE_HEIGHT - h) / 2
  } else if (kind === 'actor') distance = centerToSide + 2
  return isVerticalSide
    ? { x: box.x + sign * distance, y: box.y + shift + offset }
    : { x: box.x + offset, y: box.y + sign * distance }
}

export function spreadUsecasePorts({ nodes, edges, usesTrackLevels }: PositionedUsecaseDiagram): void {
  const sides = linkEndsBySide(
    nodes,
    edges.map(({ link }) => link),
  )
  for (const ends of sides) {
    const { node, side } = ends[0]!
    const measured = nodes[node]!
    if (measured.box.isGroup) continue
    if (usesTrackLevels) sortByBend(ends)
    const length = usecasePortSpan(measured, side)
    for (const { end, offset } of distributeEnds(ends, length, MAX_PORT_DISTANCE, USECASE_MARKER_SIZES)) {
      const { link, at } = end
      const { x, y } = usecasePortPoint(measured, side, offset)
      const along = side & 1
      if (usesTrackLevels && signedBendDistance(end) !== 0)
        link.route[at + (at === 0 ? 3 : -3) + along] = along === 0 ? x : y
      link.route[at] = x
      link.route[at + 1] = y
    }
  }
  bendBehindMarkers(sides, USECASE_MARKER_SIZES)
  routePastActorNames(nodes, sides, edges.length >= MIN_LINKS_FOR_CROWDED_LAYOUT)
}

/**
 * Returns how far a line runs straight before its first bend. The result is negative if the line then turns up or left,
 * and 0 if it is diagonal from the start.
 */
function signedBendDistance({ link: { route }, at, side }: LinkEndAtNode): number {
  const step = at === 0 ? 3 : -3
  const [bend, next] = [at + step, at + 2 * step]
  const along = side & 1
  const across = 1 - along
  if (route[next] === undefined || route[bend + along] !== route[at + along]) return 0
  return (
    Math.abs(route[bend + across]! - route[at + across]!) *
    Math.sign(route[next + along]! - route[bend + along]!)
  )
}

/**
 * Sorts the ends on one side of a node. If several lines turn in the same direction, the one that turns first has to be
 * the outermost. Otherwise, it would cross the others.
 */
function sortByBend(ends: LinkEndAtNode[]): void {
  const sortKeys = new Map(ends.map(end => [end, 1 / (signedBendDistance(end) || Number.POSITIVE_INFINITY)]))
  ends.sort((a, b) => a.toward - b.toward || sortKeys.get(a)! - sortKeys.get(b)!)
}

/** Distance between a name and the first bend of a line next to it. */
const NAME_MARGIN = 4

/**
 * Lines that start beside an actor's figure must pass the name below it before they bend. All lines on that side do the
 * same, because they would cross each other otherwise.
 */
function routePastActorNames(
  nodes: readonly UsecaseBox[],
  sides: readonly (readonly LinkEndAtNode[])[],
  isCrowded: boolean,
): void {
  /**
   * How far lines have to run straight, by side and actor. In a crowded diagram, actors with the same x coordinate
   * share an entry.
   */
  const straightLengths = new Map<string, number>()
  const keyOf = ({ node, side }: LinkEndAtNode) => `${side} ${isCrowded ? nodes[node]!.box.x : node}`
  for (const ends of sides) {
    if (!isActorNameCrossed(nodes[ends[0]!.node]!, ends)) continue
    const key = keyOf(ends[0]!)
    straightLengths.set(
      key,
      Math.max(straightLengths.get(key) ?? 0, nodes[ends[0]!.node]!.label.width / 2 + NAME_MARGIN),
    )
  }
  if (straightLengths.size === 0) return
  for (const ends of sides) {
    const { side, node } = ends[0]!
    const { kind, box } = nodes[node]!
    const straightLength = kind === 'actor' ? straightLengths.get(keyOf(ends[0]!)) : undefined
    if (straightLength === undefined) continue
    const bend = box.x + (side === 1 ? straightLength : -straightLength)
    for (const { link, at } of ends) {
      const { route } = link
      const end = at === 0 ? 0 : route.length - 3
      route.splice(at === 0 ? 3 : end, 0, bend, route[end + 1]!, 1)
    }
  }
}

function isActorNameCrossed({ kind, label, h, box }: UsecaseBox, ends: readonly LinkEndAtNode[]): boolean {
  if (kind !== 'actor' || label.width === 0 || !isLeftOrRightSide(ends[0]!.side)) return false
  const halfWidth = label.width / 2
  const [top, bottom] = [box.y + h / 2 - label.height, box.y + h / 2]
  return ends.some(({ link, toward }) => {
    if (halfWidth <= FIGURE_PORT_DISTANCE || toward <= top) return false
    const line = parsePathData(buildEdgePath(link.route, undefined, 0, 0).d)
    return polylineCrossesBox(line, box.x - halfWidth, top, box.x + halfWidth, bottom)
  })
}
