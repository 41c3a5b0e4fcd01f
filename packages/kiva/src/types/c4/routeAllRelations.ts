// Routes all relations of a diagram one after the other. Each avoids the relations before it.
import { KivaError } from '../../contract/diagramError.ts'
import { type BoxPort, memoizePerBox } from '../../layout/routes.ts'
import { routeAround, shouldRerouteBentLines } from '../../scene/routeAround.ts'
import {
  type Axis,
  type C4Box,
  type C4Layout,
  endAlongAxis,
  perpendicularAxis,
  sizeAlongAxis,
} from './boxes.ts'
import { boxContains } from './boxIntersections.ts'
import type { C4Model } from './c4Model.ts'
import type { C4Rel } from './c4ModelTypes.ts'
import {
  arrowheadInsets,
  type C4Route,
  createRouteWithCorners,
  findSelfLoopY,
  MAX_SELF_LOOP_LABEL_WIDTH,
  outlineCoordinateFromChannel,
  selfLoopRect,
  selfLoopRoute,
} from './edgeRoute.ts'
import { minElementsForSharedCorridors } from './layoutC4.ts'
import type { C4TextSettings } from './measureC4Elements.ts'
import { C4ObstacleIndex, type C4RouteObstacles } from './obstacles.ts'
import { C4EdgeTracks } from './occupiedRoutes.ts'
import { measureRelationLabel } from './placeLabels.ts'
import { c4RelationPath } from './routeRelation.ts'

export interface RoutedC4Relation {
  rel: C4Rel
  from: C4Box
  route: C4Route
  startArrow: boolean
  endArrow: boolean
  /** No route around the elements was found, so the relation crosses them. */
  crossesBoxes: boolean
}

/**
 * Creates the objects that search for free routes. Tests replace these objects with a simple reference implementation,
 * and compare the results.
 */
export interface RouteSearchStrategy {
  createTracks(): C4EdgeTracks
  createRouteObstacles(boxes: readonly C4Box[]): C4RouteObstacles
}

const quickSearch: RouteSearchStrategy = {
  createTracks: () => new C4EdgeTracks(),
  createRouteObstacles: boxes => new C4ObstacleIndex(boxes),
}

/** A diagonal line needs another route if its shorter dimension is less than this fraction of the longer one. */
const MIN_SLOPE = 0.2

/** Half the distance between two relations that connect the same elements. */
const PAIR_OFFSET = 7

/** `squeezed` is the number of relations that cross an element or run on top of each other. */
export function routeRelations(
  model: C4Model,
  layout: C4Layout,
  avoidsElements: boolean,
  textSettings?: C4TextSettings,
  search = quickSearch,
): { relations: RoutedC4Relation[]; squeezed: number } {
  const { order, boxes } = layout
  const ends = model.rels.map(rel => endsOf(rel, model, boxes))
  const offsets = sidewaysOffsets(ends)

  const tracks = search.createTracks()
  for (const box of order) if (box.boundary.parent) tracks.frame(box)
  const elements = order.flatMap(({ nodes }) => nodes)
  const reroutesBentLines = shouldRerouteBentLines(
    model.rels.length,
    elements.length,
    minElementsForSharedCorridors(model.rels.length),
  )
  const obstacles = avoidsElements && !reroutesBentLines ? search.createRouteObstacles(elements) : undefined
  const relations = ends.map(([from, to], index): RoutedC4Relation => {
    const rel = model.rels[index]!
    const [startArrow, endArrow] = [rel.type === 'birel' || rel.type === 'rel_b', rel.type !== 'rel_b']
    const insets = arrowheadInsets(startArrow, endArrow)
    const route = c4RelationPath(from, to, offsets[index]!, obstacles, tracks, insets, Boolean(rel.techn))
    return { rel, from, startArrow, endArrow, route, crossesBoxes: false }
  })
  if (!avoidsElements) return { relations, squeezed: tracks.squeezed }
  const squeezed = rerouteBlockedRelations(relations, ends, layout, textSettings)
  moveLoops(relations, ends, textSettings)
  return { relations, squeezed }
}

/**
 * Returns how far each relation is moved to the side, seen in its own direction. Two relations in the same direction are
 * only moved apart if one element is above the other. They would otherwise cross where they start.
 */
function sidewaysOffsets(ends: readonly (readonly [C4Box, C4Box])[]): number[] {
  const relationsByEnds = new Map<C4Box, Map<C4Box, number[]>>()
  ends.forEach(([from, to], index) => {
    const relationsByTarget = relationsByEnds.get(from) ?? new Map<C4Box, number[]>()
    const parallel = relationsByTarget.get(to) ?? []
    parallel.push(index)
    relationsByEnds.set(from, relationsByTarget.set(to, parallel))
  })
  return ends.map(([from, to], index) => {
    if (from === to) return 0
    if (relationsByEnds.get(to)?.has(from)) return PAIR_OFFSET
    const parallel = relationsByEnds.get(from)!.get(to)!
    const isAboveOrBelow = from.x < endAlongAxis(to, 'x') && to.x < endAlongAxis(from, 'x')
    if (parallel.length !== 2 || !isAboveOrBelow) return 0
    return index === parallel[0] ? PAIR_OFFSET : -PAIR_OFFSET
  })
}

/**
 * Reroutes relations for which no simple route was free. Returns how many relations still cross something or run on top
 * of each other.
 */
function rerouteBlockedRelations(
  relations: readonly RoutedC4Relation[],
  ends: readonly (readonly [C4Box, C4Box])[],
  { order }: C4Layout,
  textSettings: C4TextSettings | undefined,
): number {
  const elements = order.flatMap(({ nodes }) => nodes)
  const boundaries = order.filter(({ boundary }) => boundary.parent)
  const ids = new Map<C4Box, number>([...elements, ...boundaries].map((box, id) => [box, id]))
  const toObstacle = (box: C4Box) => ({
    id: ids.get(box)!,
    area: [box.x, box.y, endAlongAxis(box, 'x'), endAlongAxis(box, 'y')] as const,
  })
  const obstacles = [
    ...elements.map(toObstacle),
    ...ends.flatMap(([from, to], index) =>
      from === to && ids.has(from)
        ? [{ id: ids.get(from)!, area: selfLoopRect(from, loopLabel(relations[index]!, textSettings)) }]
        : [],
    ),
  ]
  const reroutesBentLines = shouldRerouteBentLines(
    relations.length,
    elements.length,
    minElementsForSharedCorridors(relations.length),
  )
  const portsAt = memoizePerBox((box: C4Box) => createPorts(box, reroutesBentLines))
  const rerouted = routeAround(
    relations.map(({ route, startArrow, endArrow }, index) => {
      const [from, to] = ends[index]!
      const isNested = boxContains(from, to) || boxContains(to, from)
      return {
        from: ids.get(from)!,
        to: ids.get(to)!,
        markers: [Number(startArrow), Number(endArrow)],
        route: isNested ? [] : route.points,
        mustReroute: reroutesBentLines && isNearlyAxisAligned(route.points),
        ports: () => [portsAt(from), portsAt(to)] as const,
      }
    }),
    obstacles,
    boundaries.map(toObstacle),
    boundaries.map(({ x, y, head, headW }) => [x, y, x + headW, y + head] as const),
    false,
    minElementsForSharedCorridors(relations.length),
  )
  relations.forEach((relation, index) => {
    const { route, isRerouted, crossesBoxes } = rerouted[index]!
    relation.crossesBoxes = crossesBoxes
    if (!isRerouted) return
    const points = moveToOutlines(route, ...ends[index]!)
    relation.route = createRouteWithCorners(points, arrowheadInsets(relation.startArrow, relation.endArrow))
  })
  return rerouted.filter(({ isShared, crossesBoxes }) => isShared || crossesBoxes).length
}

/**
 * Whether a line is diagonal, but almost horizontal or vertical. Where it crosses a horizontal or vertical line, the
 * two would look like one line for some distance.
 */
function isNearlyAxisAligned(points: readonly number[]): boolean {
  if (points.length !== 4) return false
  const w = Math.abs(points[2]! - points[0]!)
  const h = Math.abs(points[3]! - points[1]!)
  return w !== 0 && h !== 0 && Math.min(w, h) < MIN_SLOPE * Math.max(w, h)
}

/**
 * Moves the ends of a route to the visible outlines of the elements, after rerouting has moved them along the sides of
 * the boxes.
 */
function moveToOutlines(route: readonly number[], from: C4Box, to: C4Box): number[] {
  const points = [...route]
  const moveEnd = (at: number, next: number, box: C4Box) => {
    const axis = points[at] === points[next] ? 'y' : 'x'
    const [along, across] = axis === 'x' ? [0, 1] : [1, 0]
    const isFar = points[next + along]! > points[at + along]!
    points[at + along] = outlineOnSide(box, axis, isFar, points[at + across]!)
  }
  moveEnd(0, 2, from)
  moveEnd(points.length - 2, points.length - 4, to)
  return points
}

const outlineOnSide = (box: C4Box, axis: Axis, isFar: boolean, at: number) =>
  outlineCoordinateFromChannel(box, axis, isFar ? endAlongAxis(box, axis) + 1 : box[axis] - 1, at)

/** Positions of ports, as fractions of the length of a side. */
const PORT_FRACTIONS = [0.5, 0.25, 0.75]
const MIDDLE_FRACTION = [0.5]

/**
 * Creates the ports of a box, where relations can start or end. With `isSpread`, one port per side is enough, because
 * the ends are spread along the sides later.
 */
function createPorts(box: C4Box, isSpread: boolean): BoxPort[] {
  const ports: BoxPort[] = []
  for (const axis of ['x', 'y'] as const) {
    const across = perpendicularAxis(axis)
    const size = sizeAlongAxis(box, across)
    const slack = isSpread ? size / 4 : 0
    for (const isFar of [false, true])
      for (const fraction of isSpread ? MIDDLE_FRACTION : PORT_FRACTIONS) {
        const at = box[across] + fraction * size
        const direction = isFar ? 1 : -1
        const outline = outlineOnSide(box, axis, isFar, at)
        const cost = Math.abs(fraction - 0.5) * size
        ports.push(
          axis === 'x'
            ? { x: outline, y: at, dx: direction, dy: 0, cost, slack }
            : { x: at, y: outline, dx: 0, dy: direction, cost, slack },
        )
      }
  }
  return ports
}

/** Moves loops to free positions. This is only possible once all other routes are known. */
function moveLoops(
  relations: readonly RoutedC4Relation[],
  ends: readonly (readonly [C4Box, C4Box])[],
  textSettings: C4TextSettings | undefined,
): void {
  const routes = relations.map(({ route }) => route)
  ends.forEach(([from, to], index) => {
    const relation = relations[index]!
    const { startArrow, endArrow } = relation
    if (from !== to) return
    const middle = findSelfLoopY(from, loopLabel(relation, textSettings), routes)
    relation.route = selfLoopRoute(from, arrowheadInsets(startArrow, endArrow), middle)
  })
}

const loopLabel = ({ rel }: RoutedC4Relation, textSettings: C4TextSettings | undefined) =>
  textSettings
    ? measureRelationLabel(rel.label, rel, textSettings, MAX_SELF_LOOP_LABEL_WIDTH)
    : { w: 0, h: 0 }

function endsOf(
  { from, to, fromAttr, toAttr }: C4Rel,
  model: C4Model,
  boxes: C4Layout['boxes'],
): [from: C4Box, to: C4Box] {
  const boxOf = (alias: string) => {
    const item = model.getC4Shape(alias)
    return item && boxes.get(item)
  }
  const [start, end] = [fromAttr ? undefined : boxOf(from), toAttr ? undefined : boxOf(to)]
  if (start && end) return [start, end]
  const message = `C4 rel "${from}" -> "${to}" references an unknown shape or boundary`
  throw new KivaError(message, 'semantic', { type: 'c4' })
}
