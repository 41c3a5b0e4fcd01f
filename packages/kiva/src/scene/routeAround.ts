// Leads lines around what stands between their ends, for drawings whose boxes are placed before anything joins them.
import { type BoxIndex, createBoxIndex } from '../layout/boxIndex.ts'
import { findRoutes, type LineRoute, MIN_CROWDED_BOX_COUNT } from '../layout/findRoutes.ts'
import {
  type BoxPort,
  type LineEndBoxes,
  LineOverlapIndex,
  type PlacedBox,
  type Rect,
} from '../layout/routes.ts'
import { segmentCrossesBox } from '../svg/polyline.ts'

/** `id` is the number by which lines name it as their end. */
export interface BoxWithId extends PlacedBox {
  id: number
}

export interface LineToRoute extends LineEndBoxes {
  /** How it runs as long as nothing is in its way. Empty for a loop. */
  route: readonly number[]
  /** Its own way is of no use, for instance because its label would cover names there. */
  mustReroute?: boolean
  /** Around boxes, if a sketch found it. */
  routeFromSketch?: readonly number[] | undefined
  /** Where it may leave its start and enter its end. */
  ports(): readonly [from: readonly BoxPort[], to: readonly BoxPort[]]
}

type RoutedLine = Pick<LineToRoute, 'route' | 'from' | 'to'>

export interface FoundRoute {
  route: readonly number[]
  /** It was led around something. */
  isRerouted: boolean
  /** It runs on another line. */
  isShared: boolean
  /** There was no way past the boxes on its route, so it has to be seen to pass them. */
  crossesBoxes: boolean
}

/** Of lines against boxes or each other: beyond it there is no time for ways, and beyond the next not even for boxes. */
const MAX_LINE_COMPARISONS = 200_000
const MAX_BOX_TESTS = 2_000_000
/** A line may touch a box. */
const BORDER_TOLERANCE = 1

/** Whether boxes are so many that each line with a bend is led, and so few that there is time for it. */
export const shouldRerouteBends = (
  lineCount: number,
  boxCount: number,
  minBoxCount = MIN_CROWDED_BOX_COUNT,
) => boxCount >= minBoxCount && lineCount * Math.max(lineCount, boxCount) <= MAX_LINE_COMPARISONS

/**
 * Lines that disturb nobody stay as they are. Groups come before those in them; `titles` are theirs. A sketch only tells
 * which lines would be led, and around many boxes through which gaps.
 */
export function routeAround(
  lines: readonly LineToRoute[],
  boxes: readonly BoxWithId[],
  groups: readonly BoxWithId[],
  titles: readonly Rect[],
  isSketch = false,
  manyBoxes = MIN_CROWDED_BOX_COUNT,
): FoundRoute[] {
  const routed = lines.map(
    ({ route }): FoundRoute => ({ route, isRerouted: false, isShared: false, crossesBoxes: false }),
  )
  if (lines.length * boxes.length > MAX_BOX_TESTS) return routed
  const boxIndex = createBoxIndex(boxes)
  const isCrossing = (line: RoutedLine) => crossesAny(line, boxIndex)
  if (lines.length * Math.max(lines.length, boxes.length) > MAX_LINE_COMPARISONS) {
    lines.forEach((line, index) => {
      routed[index]!.crossesBoxes = isCrossing(line)
    })
    return routed
  }

  const groupIndex = createBoxIndex(groups)
  // An icon and its name are one box to those who look.
  const hasManyBoxes = new Set(boxes.map(({ id }) => id)).size >= manyBoxes
  const directLines: LineToRoute[] = []
  const lineIndex = new LineOverlapIndex()
  const reroutedIndexes: number[] = []
  const isSketched = lines.some(({ routeFromSketch }) => routeFromSketch)
  /** Unless something came to stand in it since the sketch, or it had to run through a group. */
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
    if (isSketched ? line.routeFromSketch || isCrossing(line) : needsRerouting(line)) {
      reroutedIndexes.push(index)
      return
    }
    directLines.push(line)
    if (!isSketched) lineIndex.add(line.route, line)
  })
  const isRough = isSketch && !hasManyBoxes
  if (isRough) for (const index of reroutedIndexes) routed[index]!.isRerouted = true
  if (isRough || reroutedIndexes.length === 0) return routed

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
  // Lines with tracks of their own may leave others no way but through a group that they have nothing to do with.
  if (!hasManyBoxes && routes.some(crossesForeignGroup)) routes = findRoutes(requests, obstacles, true)
  routes.forEach((route, at) => {
    const index = reroutedIndexes[at]!
    routed[index] = route
      ? { route: route.points, isRerouted: true, isShared: route.isShared, crossesBoxes: false }
      : { ...routed[index]!, crossesBoxes: isCrossing(lines[index]!) }
  })
  return routed
}

/** Whether it runs through one of them. A group around one of its ends is no more in its way than the ends themselves. */
function crossesAny(
  { route, from, to }: RoutedLine,
  boxIndex: BoxIndex<BoxWithId>,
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
      // A line leaves its own box with its first stretch, and comes back through it with none.
      if ((id === from && (areGroups || at === 0)) || (id === to && (areGroups || at === last))) continue
      // What runs along the outline of a box seems to belong to it.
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
