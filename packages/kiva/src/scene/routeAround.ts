// Routes lines around the obstacles between their ends, for diagrams that place their boxes first and connect them
// afterwards.

import { findRoutes, type LineRoute, MIN_BOXES_FOR_SHARED_CORRIDORS } from '../layout/findRoutes.ts'
import {
  type BoxPort,
  type LineEndBoxes,
  LineOverlapIndex,
  type PlacedBox,
  type Rect,
} from '../layout/routes.ts'
import { createSpatialBoxIndex, type SpatialBoxIndex } from '../layout/spatialBoxIndex.ts'
import { segmentCrossesBox } from '../svg/polyline.ts'

/** Lines refer to the boxes at their ends by `id`. Several boxes may share an id. */
export interface BoxWithId extends PlacedBox {
  id: number
}

export interface LineToRoute extends LineEndBoxes {
  /** The line's preferred route, which it keeps if nothing is in the way. Empty for a loop. */
  route: readonly number[]
  /**
   * Whether the line needs another route even if nothing is in its way, for instance because its label would cover
   * names.
   */
  mustReroute?: boolean
  /** The route that was found in a preliminary layout of the diagram (a sketch). */
  routeFromSketch?: readonly number[] | undefined
  /** Where the line may leave its start and enter its end. */
  ports(): readonly [from: readonly BoxPort[], to: readonly BoxPort[]]
}

type RoutedLine = Pick<LineToRoute, 'route' | 'from' | 'to'>

export interface LineRoutingResult {
  route: readonly number[]
  /** Whether the line can't keep its preferred route. */
  isRerouted: boolean
  /** Whether the line runs on top of another one. */
  isShared: boolean
  /** No route around the boxes was found, so the line has to be drawn visibly on top of them. */
  crossesBoxes: boolean
}

/**
 * Limits that save time. With more pairs of lines and boxes than the first, or more pairs of lines, no line is
 * rerouted. With more than the second, lines that cross boxes aren't even detected.
 */
const MAX_LINE_COMPARISONS = 200_000
const MAX_BOX_TESTS = 2_000_000
/** A line may touch the border of a box. */
const BORDER_TOLERANCE = 1

/**
 * Whether to reroute every line with a bend. This is done if there are many boxes, unless there are so many lines that
 * it would take too long.
 */
export const shouldRerouteBentLines = (
  lineCount: number,
  boxCount: number,
  minBoxCount = MIN_BOXES_FOR_SHARED_CORRIDORS,
) => boxCount >= minBoxCount && lineCount * Math.max(lineCount, boxCount) <= MAX_LINE_COMPARISONS

/**
 * Returns a route for each line. Lines that neither cross a box nor overlap another line keep their preferred routes.
 * `groups` must contain outer groups before inner ones. With `isSketch`, the result only says which lines are rerouted,
 * and which gaps between boxes they use.
 */
export function routeAround(
  lines: readonly LineToRoute[],
  boxes: readonly BoxWithId[],
  groups: readonly BoxWithId[],
  titles: readonly Rect[],
  isSketch = false,
  minBoxCount = MIN_BOXES_FOR_SHARED_CORRIDORS,
): LineRoutingResult[] {
  const routed = lines.map(
    ({ route }): LineRoutingResult => ({ route, isRerouted: false, isShared: false, crossesBoxes: false }),
  )
  if (lines.length * boxes.length > MAX_BOX_TESTS) return routed
  const boxIndex = createSpatialBoxIndex(boxes)
  const isCrossing = (line: RoutedLine) => crossesAny(line, boxIndex)
  if (lines.length * Math.max(lines.length, boxes.length) > MAX_LINE_COMPARISONS) {
    lines.forEach((line, index) => {
      routed[index]!.crossesBoxes = isCrossing(line)
    })
    return routed
  }

  const groupIndex = createSpatialBoxIndex(groups)
  // Count boxes with the same id only once: an icon and its name look like one box.
  const hasManyBoxes = new Set(boxes.map(({ id }) => id)).size >= minBoxCount
  const directLines: LineToRoute[] = []
  const lineIndex = new LineOverlapIndex()
  const reroutedIndexes: number[] = []
  const hasSketchedRoutes = lines.some(({ routeFromSketch }) => routeFromSketch)
  /**
   * Returns the line's route from the sketch. If there are groups, returns undefined for a route that now crosses a box
   * or a group.
   */
  const sketchedRoute = ({ routeFromSketch, from, to }: LineToRoute) => {
    const run = { route: routeFromSketch ?? [], from, to }
    return groups.length > 0 && (isCrossing(run) || crossesAny(run, groupIndex, true))
      ? undefined
      : routeFromSketch
  }
  const needsRerouting = (line: LineToRoute) =>
    line.mustReroute ||
    (hasManyBoxes && line.route.length > 4) ||
    isCrossing(line) ||
    crossesAny(line, groupIndex, true) ||
    lineIndex.hasOverlapWith(line.route, line)
  lines.forEach((line, index) => {
    if (line.route.length === 0) return
    const isMisleading = () => isCrossing(line) || lineIndex.hasOverlapWith(line.route, line)
    if (hasSketchedRoutes ? line.routeFromSketch || isMisleading() : needsRerouting(line)) {
      reroutedIndexes.push(index)
      return
    }
    directLines.push(line)
    lineIndex.add(line.route, line)
  })
  // For small drawings, a sketch only has to say which lines are rerouted.
  const isSmallSketch = isSketch && !hasManyBoxes
  if (isSmallSketch) for (const index of reroutedIndexes) routed[index]!.isRerouted = true
  if (isSmallSketch || reroutedIndexes.length === 0) return routed

  const requests = reroutedIndexes.map(index => {
    const line = lines[index]!
    return { ends: line, ports: line.ports(), known: sketchedRoute(line) }
  })
  const obstacles = {
    boxes: boxIndex,
    groups: groupIndex,
    titles,
    lines: directLines.map(line => ({ points: line.route, ends: line })),
  }
  let routes = findRoutes(requests, obstacles, hasManyBoxes, isSketch)
  const crossesForeignGroup = (route: LineRoute | undefined, at: number) => {
    const { from, to } = requests[at]!.ends
    return route !== undefined && crossesAny({ route: route.points, from, to }, groupIndex, true)
  }
  // If lines run separately, some may only find a route through an unrelated group. In that case, let lines run on top
  // of each other first, and spread them afterwards.
  if (!hasManyBoxes && routes.some(crossesForeignGroup)) routes = findRoutes(requests, obstacles, true)
  routes.forEach((route, at) => {
    const index = reroutedIndexes[at]!
    routed[index] = route
      ? { route: route.points, isRerouted: true, isShared: route.isShared, crossesBoxes: false }
      : { ...routed[index]!, crossesBoxes: isCrossing(lines[index]!) }
  })
  return routed
}

/** Whether the line crosses a box or group, other than the boxes at its ends and the groups around them. */
function crossesAny(
  { route, from, to }: RoutedLine,
  boxIndex: SpatialBoxIndex<BoxWithId>,
  areGroups = false,
): boolean {
  const last = route.length - 4
  for (let at = 0; at <= last; at += 2) {
    const x1 = route[at]!
    const y1 = route[at + 1]!
    const x2 = route[at + 2]!
    const y2 = route[at + 3]!
    for (const { id, area } of boxIndex.boxesTouching(
      Math.min(x1, x2) - BORDER_TOLERANCE,
      Math.min(y1, y2) - BORDER_TOLERANCE,
      Math.max(x1, x2) + BORDER_TOLERANCE,
      Math.max(y1, y2) + BORDER_TOLERANCE,
    )) {
      // A line may cross the boxes at its ends only with its first and last segment. It must not run back through them.
      if ((id === from && (areGroups || at === 0)) || (id === to && (areGroups || at === last))) continue
      // A line along the outline of a box looks like a part of the box, so it counts as crossing the box.
      const inset = areGroups ? BORDER_TOLERANCE : -BORDER_TOLERANCE
      const left = area[0] + inset
      const top = area[1] + inset
      const right = area[2] - inset
      const bottom = area[3] - inset
      if (!segmentCrossesBox(x1, y1, x2 - x1, y2 - y1, left, top, right, bottom)) continue
      if (!areGroups || !(containsPoint(area, route, 0) || containsPoint(area, route, last + 2))) return true
    }
  }
  return false
}

const containsPoint = ([left, top, right, bottom]: Rect, route: readonly number[], at: number) =>
  route[at]! > left + BORDER_TOLERANCE &&
  route[at]! < right - BORDER_TOLERANCE &&
  route[at + 1]! > top + BORDER_TOLERANCE &&
  route[at + 1]! < bottom - BORDER_TOLERANCE
