// Routes all relations of a diagram, each after those before it.
import { KivaError } from '../../contract/error.ts'
import { markerLength } from '../../svg/edges.ts'
import type { C4Box, C4Layout } from './boxes.ts'
import type { C4Model } from './model.ts'
import { ObstacleRows, type Obstacles } from './obstacles.ts'
import type { C4Rel } from './records.ts'
import { type C4Route, type Insets, loopRoute, placeLoop } from './route.ts'
import { c4RelationPath } from './routeRelation.ts'
import { C4EdgeTracks } from './tracks.ts'

export interface RoutedRelation {
  rel: C4Rel
  route: C4Route
  startArrow: boolean
  endArrow: boolean
}

/** What answers where a relation may run. Tests compare it with a plain one. */
export interface RouteSearch {
  tracks(): C4EdgeTracks
  obstacles(boxes: readonly C4Box[]): Obstacles
}

const quickSearch: RouteSearch = {
  tracks: () => new C4EdgeTracks(),
  obstacles: boxes => new ObstacleRows(boxes),
}

/** Half the room between two relations that run there and back. */
const PAIR_OFFSET = 7

/** `squeezed` counts those that run through an element or on each other. */
export function routeRelations(
  model: C4Model,
  { order, boxes }: C4Layout,
  walksAround: boolean,
  search = quickSearch,
): { relations: RoutedRelation[]; squeezed: number } {
  const ends = model.rels.map(rel => endsOf(rel, model, boxes))
  const targets = new Map<C4Box, Set<C4Box>>()
  for (const [from, to] of ends) targets.set(from, (targets.get(from) ?? new Set()).add(to))

  const tracks = search.tracks()
  for (const box of order) if (box.boundary.parent) tracks.frame(box)
  const obstacles = walksAround ? search.obstacles(order.flatMap(({ nodes }) => nodes)) : undefined
  const relations = ends.map(([from, to], index): RoutedRelation => {
    const rel = model.rels[index]!
    const [startArrow, endArrow] = [rel.type === 'birel' || rel.type === 'rel_b', rel.type !== 'rel_b']
    const offset = from !== to && targets.get(to)?.has(from) ? PAIR_OFFSET : 0
    const insets = insetsOf(startArrow, endArrow)
    return { rel, startArrow, endArrow, route: c4RelationPath(from, to, offset, obstacles, tracks, insets) }
  })
  if (walksAround) moveLoops(relations, ends)
  return { relations, squeezed: tracks.squeezed }
}

const insetsOf = (...arrows: [start: boolean, end: boolean]): Insets => {
  const [start, end] = arrows.map(hasArrow => (hasArrow ? markerLength('arrow_point') : 0))
  return [start!, end!]
}

/** Once it is known where the others run. */
function moveLoops(relations: readonly RoutedRelation[], ends: readonly (readonly [C4Box, C4Box])[]): void {
  const routes = relations.map(({ route }) => route)
  ends.forEach(([from, to], index) => {
    const relation = relations[index]!
    const { startArrow, endArrow } = relation
    if (from === to) relation.route = loopRoute(from, insetsOf(startArrow, endArrow), placeLoop(from, routes))
  })
}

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
