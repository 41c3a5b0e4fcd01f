// Routes all relations of a diagram, each after those before it.
import { KivaError } from '../../contract/error.ts'
import { type Door, shared } from '../../layout/ways.ts'
import { leadAround, leadsAllBends } from '../../scene/leadAround.ts'
import { type Axis, type C4Box, type C4Layout, endOf, otherAxis, sizeOf } from './boxes.ts'
import { fewestSharing } from './layoutC4.ts'
import type { TextSizes } from './measureC4.ts'
import type { C4Model } from './model.ts'
import { ObstacleRows, type Obstacles } from './obstacles.ts'
import { boxContains } from './outline.ts'
import { measureRelationLabel } from './placeLabels.ts'
import type { C4Rel } from './records.ts'
import {
  type C4Route,
  footOf,
  insetsOf,
  LOOP_ROOM,
  ledRoute,
  loopArea,
  loopRoute,
  placeLoop,
} from './route.ts'
import { c4RelationPath } from './routeRelation.ts'
import { C4EdgeTracks } from './tracks.ts'

/**
 * One entry per relation, in the order of `model.rels`. When relations walk around elements,
 * `route` and `isPassing` are set again after the first pass, so read them once `routeRelations`
 * has returned.
 */
export interface RoutedRelation {
  rel: C4Rel
  from: C4Box
  route: C4Route
  startArrow: boolean
  endArrow: boolean
  /** There is no way past the elements that it crosses. */
  isPassing: boolean
}

/** What answers where a relation may run. Tests compare it with a plain one. */
export interface RouteSearch {
  tracks(): C4EdgeTracks
  obstacles(boxes: readonly C4Box[]): Obstacles
}

/**
 * Makes new tracks on each call, so one drawing of a diagram takes over nothing from the drawing
 * before it.
 */
const quickSearch: RouteSearch = {
  tracks: () => new C4EdgeTracks(),
  obstacles: boxes => new ObstacleRows(boxes),
}

/** Of a slanted line's length. */
const LEAST_LEAN = 0.2

/** Half the room between two relations that run there and back. */
const PAIR_OFFSET = 7

/** `squeezed` counts those that run through an element or on each other. */
export function routeRelations(
  model: C4Model,
  layout: C4Layout,
  walksAround: boolean,
  sizes?: TextSizes,
  search = quickSearch,
): { relations: RoutedRelation[]; squeezed: number } {
  const { order, boxes } = layout
  // An unknown alias throws here, before anything is routed. From here on, `ends[index]` belongs
  // to `model.rels[index]`.
  const ends = model.rels.map(rel => endsOf(rel, model, boxes))
  const targets = new Map<C4Box, Set<C4Box>>()
  // Collects which boxes each box points at, so that a relation can tell whether another one runs
  // the opposite way.
  for (const [from, to] of ends) targets.set(from, (targets.get(from) ?? new Set()).add(to))

  const tracks = search.tracks()
  // Frames go into the tracks before the first relation is routed. The root has no parent and is
  // left out, as it draws no frame.
  for (const box of order) if (box.boundary.parent) tracks.frame(box)
  const elements = order.flatMap(({ nodes }) => nodes)
  // `leadPast` asks the same with the same counts. Keep both calls alike, or the first pass would
  // leave out obstacles for relations that are then judged by other rules.
  const isLed = leadsAllBends(model.rels.length, elements.length, fewestSharing(model.rels.length))
  const obstacles = walksAround && !isLed ? search.obstacles(elements) : undefined
  // All relations share one `tracks`, so the order of `model.rels` matters to the routes.
  const relations = ends.map(([from, to], index): RoutedRelation => {
    const rel = model.rels[index]!
    // "birel" has arrows at both ends, "rel_b" just at its start, and all other types just at
    // their end.
    const [startArrow, endArrow] = [rel.type === 'birel' || rel.type === 'rel_b', rel.type !== 'rel_b']
    // With A to B and B to A, each finds the other in `targets` and both get 7. Two relations from
    // A to B get 0. A loop would find itself, so it is ruled out first.
    const offset = from !== to && targets.get(to)?.has(from) ? PAIR_OFFSET : 0
    const insets = insetsOf(startArrow, endArrow)
    const route = c4RelationPath(from, to, offset, obstacles, tracks, insets)
    return { rel, from, startArrow, endArrow, route, isPassing: false }
  })
  if (!walksAround) return { relations, squeezed: tracks.squeezed }
  // Must come before `moveLoops`, which needs the final routes of the others to find a free place.
  const squeezed = leadPast(relations, ends, layout, sizes)
  moveLoops(relations, ends, sizes)
  return { relations, squeezed }
}

/** Relations that no simple way was free for are led around all that stands in theirs. Returns how many still don't run free. */
function leadPast(
  relations: readonly RoutedRelation[],
  ends: readonly (readonly [C4Box, C4Box])[],
  { order }: C4Layout,
  sizes: TextSizes | undefined,
): number {
  const elements = order.flatMap(({ nodes }) => nodes)
  const boundaries = order.filter(({ boundary }) => boundary.parent)
  // Elements are numbered first, then boundaries: three elements and two boundaries get 0 to 2 and
  // 3 to 4. The root gets no number.
  const ids = new Map<C4Box, number>([...elements, ...boundaries].map((box, id) => [box, id]))
  const standingAt = (box: C4Box) => ({
    id: ids.get(box)!,
    area: [box.x, box.y, endOf(box, 'x'), endOf(box, 'y')] as const,
  })
  // A loop's room, with its label, is listed under the id of its own box, so such a box stands
  // here more than once.
  const standing = [
    ...elements.map(standingAt),
    ...ends.flatMap(([from, to], index) =>
      from === to && ids.has(from)
        ? [{ id: ids.get(from)!, area: loopArea(from, loopLabel(relations[index]!, sizes)) }]
        : [],
    ),
  ]
  const areSharing = leadsAllBends(relations.length, elements.length, fewestSharing(relations.length))
  const doorsAt = shared((box: C4Box) => doorsOf(box, areSharing))
  const led = leadAround(
    relations.map(({ route }, index) => {
      const [from, to] = ends[index]!
      // A box and one that it contains have no outside way between them to judge, so an empty
      // route is handed over.
      const isNested = boxContains(from, to) || boxContains(to, from)
      return {
        from: ids.get(from)!,
        to: ids.get(to)!,
        route: isNested ? [] : route.points,
        isRefused: areSharing && leansLittle(route.points),
        // A function, so that doors are worked out just for relations that ask for them.
        doors: () => [doorsAt(from), doorsAt(to)] as const,
      }
    }),
    standing,
    boundaries.map(standingAt),
    boundaries.map(({ x, y, head, headW }) => [x, y, x + headW, y + head] as const),
    false,
    fewestSharing(relations.length),
  )
  relations.forEach((relation, index) => {
    const { route, isLed, isPassing } = led[index]!
    relation.isPassing = isPassing
    // A relation that was not led keeps the route of the first pass, but its `isPassing` has been
    // set all the same.
    if (!isLed) return
    const points = onOutlines(route, ...ends[index]!)
    relation.route = ledRoute(points, insetsOf(relation.startArrow, relation.endArrow))
  })
  // A relation that is both shared and passing counts once.
  return led.filter(({ isShared, isPassing }) => isShared || isPassing).length
}

/** Where it crosses a level or an upright line, the two would look like one for a while. */
function leansLittle(points: readonly number[]): boolean {
  // Four numbers are a single straight line. One that is 100 wide and 15 high leans little, as 15
  // is less than 20; with a height of 25 it doesn't. Exactly level or upright lines don't count.
  if (points.length !== 4) return false
  const w = Math.abs(points[2]! - points[0]!)
  const h = Math.abs(points[3]! - points[1]!)
  return w !== 0 && h !== 0 && Math.min(w, h) < LEAST_LEAN * Math.max(w, h)
}

/** Ends may have moved along their sides. */
function onOutlines(route: readonly number[], from: C4Box, to: C4Box): number[] {
  const points = [...route]
  const put = (at: number, next: number, box: C4Box) => {
    // Equal x at both points means that the stretch is upright. The end then moves in y alone,
    // which keeps the stretch upright; a level one moves in x.
    const axis = points[at] === points[next] ? 'y' : 'x'
    const [along, across] = axis === 'x' ? [0, 1] : [1, 0]
    const isFar = points[next + along]! > points[at + along]!
    points[at + along] = sideFoot(box, axis, isFar, points[at + across]!)
  }
  put(0, 2, from)
  // Read backwards, from the last point to the one before it, so that `isFar` is again seen from
  // the box.
  put(points.length - 2, points.length - 4, to)
  return points
}

/**
 * Starts one unit outside the box and looks from there for the outline. For a box from 10 to 90
 * that is 91 on the far side and 9 on the near one.
 */
const sideFoot = (box: C4Box, axis: Axis, isFar: boolean, at: number) =>
  footOf(box, axis, isFar ? endOf(box, axis) + 1 : box[axis] - 1, at)

/** Parts of a side. */
const DOORS = [0.5, 0.25, 0.75]
const MIDDLE = [0.5]

/** Relations that share corridors are spread along the sides afterwards. */
function doorsOf(box: C4Box, isSpread: boolean): Door[] {
  // Four doors when spread, one per side; otherwise twelve, three per side.
  const doors: Door[] = []
  for (const axis of ['x', 'y'] as const) {
    const across = otherAxis(axis)
    const size = sizeOf(box, across)
    const slack = isSpread ? size / 4 : 0
    for (const far of [false, true])
      for (const part of isSpread ? MIDDLE : DOORS) {
        const at = box[across] + part * size
        const way = far ? 1 : -1
        const foot = sideFoot(box, axis, far, at)
        // A side of 80 that begins at 100 has doors at 140, 120 and 160, with costs 0, 20 and 20,
        // so the middle is the cheapest. When spread, its one door has a slack of 20.
        const cost = Math.abs(part - 0.5) * size
        doors.push(
          axis === 'x'
            ? { x: foot, y: at, dx: way, dy: 0, cost, slack }
            : { x: at, y: foot, dx: 0, dy: way, cost, slack },
        )
      }
  }
  return doors
}

/** Once it is known where the others run. */
function moveLoops(
  relations: readonly RoutedRelation[],
  ends: readonly (readonly [C4Box, C4Box])[],
  sizes: TextSizes | undefined,
): void {
  // Loops are in this list too, but they have no points and so block nothing.
  const routes = relations.map(({ route }) => route)
  ends.forEach(([from, to], index) => {
    const relation = relations[index]!
    const { startArrow, endArrow } = relation
    if (from !== to) return
    const middle = placeLoop(from, loopLabel(relation, sizes), routes)
    relation.route = loopRoute(from, insetsOf(startArrow, endArrow), middle)
  })
}

/**
 * Without text sizes a label takes no room, and the loop is placed by its own size.
 */
const loopLabel = ({ rel }: RoutedRelation, sizes: TextSizes | undefined) =>
  sizes ? measureRelationLabel(rel.label, rel, sizes, LOOP_ROOM) : { w: 0, h: 0 }

function endsOf(
  { from, to, fromAttr, toAttr }: C4Rel,
  model: C4Model,
  boxes: C4Layout['boxes'],
): [from: C4Box, to: C4Box] {
  const boxOf = (alias: string) => {
    const item = model.getC4Shape(alias)
    return item && boxes.get(item)
  }
  // An end that was written as a pair has no alias to look up. It fails like an unknown alias, and
  // so does a known item that got no box.
  const [start, end] = [fromAttr ? undefined : boxOf(from), toAttr ? undefined : boxOf(to)]
  if (start && end) return [start, end]
  const message = `C4 rel "${from}" -> "${to}" references an unknown shape or boundary`
  throw new KivaError(message, 'semantic', { type: 'c4' })
}
