// Creates the SVG paths of transitions, from the outline of one state to the outline of the other.

import type { LayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { nodeSideOfPoint } from '../../layout/cluster/layoutGeometry.ts'
import { nodeToLoopLabelDistance } from '../../scene/graphLayout.ts'
import { routeBetweenOutlines } from '../../scene/linkEnds.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { createMarkerInsets, markerLength } from '../../svg/edgeMarkersAndLabels.ts'
import { buildEdgePath, type EdgePath } from '../../svg/edgePath.ts'
import { type PositionedTransition, type StateDiagramLayout, selfLoopReach } from './layoutStateDiagram.ts'
import type { StateBox } from './measureStates.ts'

/**
 * Distances for a note's line that goes around the loops of a state: from the state's corner to the start of the line,
 * and from the last bend to the note.
 */
const NOTE_LINE_GAPS = { corner: 4, bend: 24 }

export const transitionMarkerType = ({ edge }: PositionedTransition) =>
  edge.pattern ? undefined : 'arrow_point'

/**
 * Returns a function that creates the path of a transition. Transitions that end at the same side of a state make their
 * last turn at the same distance from it, if there is enough room.
 */
export function createTransitionPathBuilder(
  layout: StateDiagramLayout,
): (transition: PositionedTransition) => EdgePath | undefined {
  const { items, transitions, hasVerticalFlow, noteSides, curve } = layout
  const insets = createMarkerInsets()
  const sideAt = ({ route }: LayoutLink, at: number, item: number) =>
    nodeSideOfPoint(route, at, items[item]!.box)
  /** Sides of states where transitions start or end, except for loops. Each side is stored as 4 * item + side. */
  const usedSides = new Set<number>()
  for (const transition of transitions) {
    const { link, loopIndex } = transition
    if (loopIndex >= 0 || link.route.length < 6) continue
    const end = sideAt(link, link.route.length - 3, link.dst)
    insets.add(link.dst, end, transitionMarkerType(transition))
    usedSides.add(4 * link.dst + end).add(4 * link.src + sideAt(link, 0, link.src))
  }
  /**
   * Returns 1 if the loops of a state are at its right or bottom, -1 if they are at its left or top. They avoid the
   * side with the note or, without notes, the side with transitions.
   */
  const loopDirection = (item: number) => {
    const defaultSide = hasVerticalFlow[item] ? 1 : 2
    const isUsed = (each: number) => usedSides.has(4 * item + each)
    return noteSides[item] === 2 ||
      (!noteSides[item] && isUsed(defaultSide) && !isUsed((defaultSide + 2) % 4))
      ? -1
      : 1
  }
  return transition => {
    const { link, loopIndex, edge } = transition
    const { src, dst, route } = link
    if (loopIndex >= 0) return buildLoopPath(transition, layout, loopDirection(src))
    if (route.length < 6) return undefined
    const start = insets.of(src, sideAt(link, 0, src))
    const end = insets.of(dst, sideAt(link, route.length - 3, dst))
    const shapeRoute = routeBetweenStates(transition, items)
    if (edge.pattern && noteSides[src] === 3) routeAroundLoops(shapeRoute, items[src]!, hasVerticalFlow[src]!)
    return buildEdgePath(shapeRoute, curve, 0, markerLength(transitionMarkerType(transition)), start, end)
  }
}

/** Routes the line of a note around the loops that are between the state and the note. */
function routeAroundLoops(
  route: number[],
  { w, h, box, loops, loopLabelsLength }: StateBox,
  isLeftOrRight: boolean,
): void {
  if (loops === 0) return
  const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
  const along = isLeftOrRight ? 1 : 0
  const corner = (isLeftOrRight ? height : width) / 2 - NOTE_LINE_GAPS.corner
  const linePosition =
    route[along]! -
    (isLeftOrRight ? Math.min(corner, selfLoopReach(loops - 1) + loopLabelsLength / 2) : corner)
  const bend = route[route.length - 2 - along]! - NOTE_LINE_GAPS.bend
  route[along] = linePosition
  route.splice(
    3,
    route.length - 6,
    ...(isLeftOrRight ? [bend, linePosition] : [linePosition, bend]),
    route[2]!,
  )
}

function routeBetweenStates(
  { link, containingEnd }: PositionedTransition,
  items: readonly StateBox[],
): number[] {
  const route = routeBetweenOutlines(link, items)
  if (!containingEnd) return route
  const { composite, isStart } = containingEnd
  const { box, titleH } = items[composite]!
  const end = isStart ? 1 : route.length - 2
  const top = box.y - box.h / 2
  // The transition runs inside the composite state, so an end at the top has to be below the title bar.
  if (Math.abs(route[end]! - top) < 0.5) route[end] = top + titleH
  return route
}

/**
 * Creates the path of a loop, and positions its label. `direction` is 1 if the loop is at the right or below the state,
 * otherwise -1.
 */
function buildLoopPath(
  transition: PositionedTransition,
  { items, hasVerticalFlow }: StateDiagramLayout,
  direction: 1 | -1,
): EdgePath {
  const { link, loopIndex, label, loopLabelOffset } = transition
  const { w, h, box, loops, loopLabelsLength } = items[link.src]!
  const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
  const isLeftOrRight = hasVerticalFlow[link.src]!
  const halfFootWidth = Math.max(Math.min((isLeftOrRight ? height : width) / 2 - 4, 8 + 6 * loopIndex), 2)
  const distance = selfLoopReach(loopIndex)
  const length = Math.hypot(distance, halfFootWidth)
  const markerShare = markerLength(transitionMarkerType(transition)) / length
  /**
   * Returns a point next to the state. `away` is its distance from the side, `along` its offset from the middle of that
   * side.
   */
  const pointAt = (away: number, along: number): [x: number, y: number] =>
    isLeftOrRight
      ? [box.x + direction * (width / 2 + away), box.y + along]
      : [box.x - along, box.y + direction * (height / 2 + away)]

  const [sx, sy] = pointAt(0, -halfFootWidth)
  const [x1, y1] = pointAt(distance, -2 * halfFootWidth)
  const [x2, y2] = pointAt(distance, 2 * halfFootWidth)
  const [x3, y3] = pointAt(distance * markerShare, halfFootWidth + halfFootWidth * markerShare)
  const [ex, ey] = pointAt(0, halfFootWidth)

  const labelMiddle = loopLabelOffset + label.height / 2
  const [labelX, labelY] = isLeftOrRight
    ? pointAt(nodeToLoopLabelDistance(loops) + link.labelW / 2, labelMiddle - loopLabelsLength / 2)
    : pointAt(0.75 * selfLoopReach(loops - 1) + 4 + labelMiddle, 0)
  Object.assign(link, { labelX, labelY })
  return {
    d: formatSvgNumbers`M${sx},${sy}C${x1},${y1} ${x2},${y2} ${x3},${y3}`,
    sx,
    sy,
    sdx: isLeftOrRight ? -direction : 0,
    sdy: isLeftOrRight ? 0 : -direction,
    ex,
    ey,
    edx: (isLeftOrRight ? -distance * direction : halfFootWidth) / length,
    edy: (isLeftOrRight ? -halfFootWidth : -distance * direction) / length,
  }
}
