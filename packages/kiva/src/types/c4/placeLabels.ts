// Finds places for the labels of relations and the titles of boundaries on which as little as possible stands.
import { ITALIC } from '../../drawing/styleBits.ts'
import { LabelGround } from '../../scene/labelGround.ts'
import { type Cut, movedAll, placeWithRoom } from '../../scene/labelRoom.ts'
import { parsePathData } from '../../svg/polyline.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { C4BoundaryBox, C4Layout } from './boxes.ts'
import { HEAD_MARGIN, HEAD_TOP } from './layoutC4.ts'
import type { TextSizes } from './measureC4.ts'
import type { C4Model } from './model.ts'
import { polylineHitsBox } from './outline.ts'
import type { C4Rel } from './records.ts'
import type { RoutedRelation } from './relations.ts'
import { type C4Route, insetsOf, ledRoute, loopRoute } from './route.ts'

type Rect = readonly [x0: number, y0: number, x1: number, y1: number]

const TITLE_ROOM = 4
/** Of a boundary's head, below its texts. */
const BELOW_TITLE = 20

interface TitlePlace {
  /** How far from a boundary's left side its texts begin. */
  x: number
  isCrossed: boolean
  band: Rect
}

/** Left, centred or right, where the fewest relations run. */
function placeBoundaryTitle(
  { x, y, w, head, headW }: C4BoundaryBox,
  relations: readonly RoutedRelation[],
): TitlePlace {
  let best: TitlePlace | undefined
  let fewest = Number.POSITIVE_INFINITY
  for (const offset of [HEAD_MARGIN, (w - headW) / 2, w - HEAD_MARGIN - headW]) {
    const band: Rect = [
      ...([x + offset - TITLE_ROOM, y + HEAD_TOP] as const),
      ...([x + offset + headW + TITLE_ROOM, y + head - BELOW_TITLE] as const),
    ]
    const [left, top, right, bottom] = band
    let count = 0
    if (headW > 0)
      for (const { route } of relations) {
        if (polylineHitsBox(route.points, left, top, right, bottom)) count++
        if (count >= fewest) break
      }
    if (count >= fewest) continue
    best = { x: offset, isCrossed: count > 0, band }
    fewest = count
    if (count === 0) break
  }
  return best!
}

const GAP = 2
const MOST_OFFSET = 2000
const LABEL_ROOM = 8
/** A label stays beside the middle of its loop where it has to move up or down. */
const BESIDE_LOOP = 8
/** What of a label may stay over its stretch when it leans away from it. */
const LEAN_OVERLAP = 14

export interface RelationLabel {
  label: LabelBlock
  techn: LabelBlock
  /** Its middle. */
  x: number
  y: number
  w: number
  h: number
}

/** Its lines are no wider than `room`. */
export function measureRelationLabel(
  text: string,
  { techn: technology }: C4Rel,
  { measurer, smallSize }: TextSizes,
  room: number,
): Omit<RelationLabel, 'x' | 'y'> {
  const label = layoutLabel(text, false, measurer, smallSize, room)
  const techn = layoutLabel(technology && `[${technology}]`, false, measurer, smallSize, room, ITALIC)
  return {
    label,
    techn,
    w: Math.max(label.width, techn.width) + LABEL_ROOM,
    h: label.height + techn.height,
  }
}

/**
 * Labels stand where relations ask for them, or else where they cover nothing, and titles where the fewest relations run.
 * Elements move apart where there is no room.
 */
export function placeTexts(
  model: C4Model,
  { order }: C4Layout,
  relations: readonly RoutedRelation[],
  sizes: TextSizes,
  takesOffset: boolean,
): { titles: TitlePlace[]; labels: (RelationLabel | undefined)[] } {
  const elements = order.flatMap(({ nodes }) => nodes)
  const areasOf = () => elements.map(({ x, y, w, h }): Rect => [x, y, x + w, y + h])
  const placeTitles = () => order.map(box => placeBoundaryTitle(box, relations))
  let titles = placeTitles()
  const lineOf = ({ route }: RoutedRelation) =>
    route.points.length > 0 ? route.points : parsePathData(route.d())
  const groundOf = (lines: readonly (readonly number[])[]) =>
    new LabelGround(
      [...areasOf(), ...titles.flatMap(({ band }, index) => (order[index]!.headW > 0 ? [band] : []))],
      lines,
    )
  const lines = relations.map(lineOf)
  const labels = measureLabels(model, relations, sizes, takesOffset)
  const shown = labels.flatMap((label, index) =>
    label ? [Object.assign(label, { index, line: lines[index]! })] : [],
  )
  placeWithRoom(
    shown,
    groundOf(lines),
    () => [],
    cuts => {
      for (const box of [...order, ...elements]) {
        const [left, top, right, bottom] = movedAll(cuts, [box.x, box.y, box.x + box.w, box.y + box.h])
        Object.assign(box, { x: left, y: top, w: right! - left!, h: bottom! - top! })
      }
      for (const relation of relations) stretchRelation(relation, cuts)
      titles = placeTitles()
      const moved = relations.map(lineOf)
      for (const label of shown)
        Object.assign(label, startOf(relations[label.index]!, label, takesOffset), {
          line: moved[label.index],
        })
      return groundOf(moved)
    },
  )
  return { titles, labels }
}

/** Once its elements have moved. */
function stretchRelation(relation: RoutedRelation, cuts: readonly Cut[]): void {
  const { from, startArrow, endArrow, route } = relation
  const insets = insetsOf(startArrow, endArrow)
  const [, middle] = movedAll(cuts, [route.x0, route.y0])
  relation.route =
    route.points.length > 0 ? ledRoute(movedAll(cuts, route.points), insets) : loopRoute(from, insets, middle)
}

/** `x` and `y` are their middles. */
export function measureLabels(
  model: C4Model,
  relations: readonly RoutedRelation[],
  sizes: TextSizes,
  takesOffset: boolean,
): (RelationLabel | undefined)[] {
  return relations.map((relation, index) => {
    const { rel, route } = relation
    const text = model.c4Type === 'C4Dynamic' ? `${index + 1}: ${rel.label}` : rel.label
    const measured = measureRelationLabel(text, rel, sizes, route.room)
    return measured.h === 0 ? undefined : Object.assign(measured, startOf(relation, measured, takesOffset))
  })
}

function startOf(
  { rel, route }: RoutedRelation,
  { w, h }: Pick<RelationLabel, 'w' | 'h'>,
  takesOffset: boolean,
) {
  const push = pushOf(route, w, h)
  const own = takesOffset ? ownOffset(rel) : ([0, 0] as const)
  const x = (route.x0 + route.x1) / 2 + push[0] + own[0]
  const y = (route.y0 + route.y1) / 2 + push[1] + own[1]
  return route.points.length > 0 ? { x, y } : { x, y, spots: spotsBesideLoop(x, y, h) }
}

function spotsBesideLoop(x: number, y: number, h: number) {
  const lift = h / 2 - BESIDE_LOOP
  return lift > 0 ? [-lift, lift].map(way => ({ x, y: y + way })) : []
}

/** Off its stretch, as far as the route asks for. */
function pushOf({ nx, ny, lean }: C4Route, w: number, h: number): readonly [number, number] {
  const reach = (Math.abs(nx) * w) / 2 + (Math.abs(ny) * h) / 2 + GAP
  const distance = lean ? Math.max(0, Math.min(lean, reach - LEAN_OVERLAP)) : reach
  return [nx * distance, ny * distance]
}

function ownOffset({ offsetX, offsetY }: C4Rel): readonly [number, number] {
  const within = (offset = 0) => Math.max(-MOST_OFFSET, Math.min(MOST_OFFSET, offset || 0))
  return [within(offsetX), within(offsetY)]
}
