// Places the labels of relations and the titles of boundaries where they cover as little as possible.
import { ITALIC_BIT } from '../../drawing/styleBits.ts'
import { LabelObstacles } from '../../scene/labelObstacles.ts'
import {
  type CutThroughDiagram,
  movePointsPastCuts,
  placeLabelsAndMakeSpace,
} from '../../scene/placeLabelsAndMakeSpace.ts'
import { parsePathData } from '../../svg/polyline.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { C4BoundaryBox, C4Layout } from './boxes.ts'
import { polylineHitsBox } from './boxIntersections.ts'
import type { C4Model } from './c4Model.ts'
import type { C4Rel } from './c4ModelTypes.ts'
import { arrowheadInsets, type C4Route, createRouteWithCorners, selfLoopRoute } from './edgeRoute.ts'
import { TITLE_SIDE_MARGIN, TITLE_TOP_MARGIN } from './layoutC4.ts'
import type { C4TextSettings } from './measureC4Elements.ts'
import type { RoutedC4Relation } from './routeAllRelations.ts'

type Rect = readonly [x0: number, y0: number, x1: number, y1: number]

const TITLE_MARGIN = 4
/** Height of the area below a boundary's title that relations may cross. */
const SPACE_BELOW_TITLE = 20

interface TitlePosition {
  /** Distance from the left side of the boundary to its labels. */
  x: number
  isCrossed: boolean
  area: Rect
}

/** Places the title on the left, in the center or on the right, wherever the fewest relations cross it. */
function placeBoundaryTitle(
  { x, y, w, head, headW }: C4BoundaryBox,
  relations: readonly RoutedC4Relation[],
): TitlePosition {
  let best: TitlePosition | undefined
  let fewest = Number.POSITIVE_INFINITY
  for (const offset of [TITLE_SIDE_MARGIN, (w - headW) / 2, w - TITLE_SIDE_MARGIN - headW]) {
    const area: Rect = [
      ...([x + offset - TITLE_MARGIN, y + TITLE_TOP_MARGIN] as const),
      ...([x + offset + headW + TITLE_MARGIN, y + head - SPACE_BELOW_TITLE] as const),
    ]
    const [left, top, right, bottom] = area
    let count = 0
    if (headW > 0)
      for (const { route } of relations) {
        if (polylineHitsBox(route.points, left, top, right, bottom)) count++
        if (count >= fewest) break
      }
    if (count >= fewest) continue
    best = { x: offset, isCrossed: count > 0, area }
    fewest = count
    if (count === 0) break
  }
  return best!
}

const LABEL_GAP = 2
const MAX_OFFSET = 2000
const LABEL_PADDING = 8
/**
 * A loop's label may move up or down from the middle of the loop. This many pixels of it stay on the other side of the
 * middle, so that it's still next to its loop.
 */
const LOOP_OVERLAP = 8
/**
 * If the route limits how far a label may move off its line (`lean`), about this many pixels of the label remain on the
 * other side of the line.
 */
const LEAN_OVERLAP = 14

export interface RelationLabel {
  label: LabelBlock
  techn: LabelBlock
  /** Center of the label. */
  x: number
  y: number
  w: number
  h: number
}

/** Breaks the text into lines that are at most `room` wide. */
export function measureRelationLabel(
  text: string,
  { techn: technology }: C4Rel,
  { measurer, smallSize }: C4TextSettings,
  room: number,
): Omit<RelationLabel, 'x' | 'y'> {
  const label = layoutLabel(text, false, measurer, smallSize, room)
  const techn = layoutLabel(technology && `[${technology}]`, false, measurer, smallSize, room, ITALIC_BIT)
  return {
    label,
    techn,
    w: Math.max(label.width, techn.width) + LABEL_PADDING,
    h: label.height + techn.height,
  }
}

/**
 * Places labels and titles where they cover as little as possible, and moves elements apart if necessary. With
 * `useOffsets`, labels are moved by the offsets in the text.
 */
export function placeTitlesAndLabels(
  model: C4Model,
  { order }: C4Layout,
  relations: readonly RoutedC4Relation[],
  textSettings: C4TextSettings,
  useOffsets: boolean,
): { titles: TitlePosition[]; labels: (RelationLabel | undefined)[] } {
  const elements = order.flatMap(({ nodes }) => nodes)
  const elementRects = () => elements.map(({ x, y, w, h }): Rect => [x, y, x + w, y + h])
  const placeTitles = () => order.map(box => placeBoundaryTitle(box, relations))
  let titles = placeTitles()
  const lineOf = ({ route }: RoutedC4Relation) =>
    route.points.length > 0 ? route.points : parsePathData(route.d())
  const createObstacles = (lines: readonly (readonly number[])[]) =>
    new LabelObstacles(
      [...elementRects(), ...titles.flatMap(({ area }, index) => (order[index]!.headW > 0 ? [area] : []))],
      lines,
    )
  const lines = relations.map(lineOf)
  const labels = createRelationLabels(model, relations, textSettings, useOffsets)
  const visibleLabels = labels.flatMap((label, index) =>
    label ? [Object.assign(label, { index, line: lines[index]! })] : [],
  )
  placeLabelsAndMakeSpace(
    visibleLabels,
    createObstacles(lines),
    () => [],
    cuts => {
      for (const box of [...order, ...elements]) {
        const [left, top, right, bottom] = movePointsPastCuts(cuts, [
          box.x,
          box.y,
          box.x + box.w,
          box.y + box.h,
        ])
        Object.assign(box, { x: left, y: top, w: right! - left!, h: bottom! - top! })
      }
      for (const relation of relations) moveRelation(relation, cuts)
      titles = placeTitles()
      const movedLines = relations.map(lineOf)
      for (const label of visibleLabels)
        Object.assign(label, preferredPosition(relations[label.index]!, label, useOffsets), {
          line: movedLines[label.index],
        })
      return createObstacles(movedLines)
    },
  )
  return { titles, labels }
}

/** Updates the route of a relation after its elements have moved. */
function moveRelation(relation: RoutedC4Relation, cuts: readonly CutThroughDiagram[]): void {
  const { from, startArrow, endArrow, route } = relation
  const insets = arrowheadInsets(startArrow, endArrow)
  const [, middle] = movePointsPastCuts(cuts, [route.x0, route.y0])
  relation.route =
    route.points.length > 0
      ? createRouteWithCorners(movePointsPastCuts(cuts, route.points), insets)
      : selfLoopRoute(from, insets, middle)
}

/**
 * Returns the labels at their preferred positions, or undefined for relations without a label. `x` and `y` are the
 * center of a label.
 */
export function createRelationLabels(
  model: C4Model,
  relations: readonly RoutedC4Relation[],
  textSettings: C4TextSettings,
  useOffsets: boolean,
): (RelationLabel | undefined)[] {
  return relations.map((relation, index) => {
    const { rel, route } = relation
    const text = model.c4Type === 'C4Dynamic' ? `${index + 1}: ${rel.label}` : rel.label
    const measured = measureRelationLabel(text, rel, textSettings, route.room)
    return measured.h === 0
      ? undefined
      : Object.assign(measured, preferredPosition(relation, measured, useOffsets))
  })
}

function preferredPosition(
  { rel, route }: RoutedC4Relation,
  { w, h }: Pick<RelationLabel, 'w' | 'h'>,
  useOffsets: boolean,
) {
  const shift = labelShift(route, w, h)
  const userShift = useOffsets ? userOffset(rel) : ([0, 0] as const)
  const x = (route.x0 + route.x1) / 2 + shift[0] + userShift[0]
  const y = (route.y0 + route.y1) / 2 + shift[1] + userShift[1]
  return route.points.length > 0 ? { x, y } : { x, y, spots: spotsNextToLoop(x, y, h) }
}

function spotsNextToLoop(x: number, y: number, h: number) {
  const lift = h / 2 - LOOP_OVERLAP
  return lift > 0 ? [-lift, lift].map(shift => ({ x, y: y + shift })) : []
}

/** Returns how far the label moves off its segment, horizontally and vertically. */
function labelShift({ nx, ny, lean }: C4Route, w: number, h: number): readonly [number, number] {
  const reach = (Math.abs(nx) * w) / 2 + (Math.abs(ny) * h) / 2 + LABEL_GAP
  const distance = lean ? Math.max(0, Math.min(lean, reach - LEAN_OVERLAP)) : reach
  return [nx * distance, ny * distance]
}

function userOffset({ offsetX, offsetY }: C4Rel): readonly [number, number] {
  const limitOffset = (offset = 0) => Math.max(-MAX_OFFSET, Math.min(MAX_OFFSET, offset || 0))
  return [limitOffset(offsetX), limitOffset(offsetY)]
}
