// Finds places for the labels of relations and the titles of boundaries on which as little as possible stands.
import { ITALIC } from '../../drawing/styleBits.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { C4BoundaryBox } from './boxes.ts'
import { HEAD_MARGIN, HEAD_TOP } from './layoutC4.ts'
import type { TextSizes } from './measureC4.ts'
import { polylineHitsBox } from './outline.ts'
import type { C4Rel } from './records.ts'
import type { RoutedRelation } from './relations.ts'
import type { C4Route } from './route.ts'

type Rect = readonly [x0: number, y0: number, x1: number, y1: number]

/** What no label should cover. */
export class LabelObstacles {
  /** Four sides of each. */
  private readonly sides: number[] = []

  add(...rect: Rect): void {
    this.sides.push(...rect)
  }

  overlapArea(x0: number, y0: number, x1: number, y1: number): number {
    const { sides } = this
    let area = 0
    for (let at = 0; at < sides.length; at += 4) {
      const left = sides[at]!
      const right = sides[at + 2]!
      if (left >= x1 || right <= x0) continue
      const h = Math.min(y1, sides[at + 3]!) - Math.max(y0, sides[at + 1]!)
      if (h > 0) area += (Math.min(x1, right) - Math.max(x0, left)) * h
    }
    return area
  }
}

const TITLE_ROOM = 4
/** Of a boundary's head, below its texts. */
const BELOW_TITLE = 20

export interface TitlePlace {
  /** How far from a boundary's left side its texts begin. */
  x: number
  isCrossed: boolean
  band: Rect
}

/** Left, centred or right, where the fewest relations run. */
export function placeBoundaryTitle(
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
    let count = 0
    for (const { route } of relations) if (polylineHitsBox(route.points, ...band)) count++
    if (count >= fewest) continue
    best = { x: offset, isCrossed: count > 0, band }
    fewest = count
    if (count === 0) break
  }
  return best!
}

/** Where each of a boundary's texts will stand, once it is known how all relations run. */
export function titleAreas(box: C4BoundaryBox, title: TitlePlace): Rect[] {
  const left = box.x + title.x
  let bottom = box.y + HEAD_TOP
  return box.labels
    .filter(({ height }) => height > 0)
    .map(({ width, height }): Rect => {
      const top = bottom
      bottom += height
      return [left, top, left + width, bottom]
    })
}

/** Where it stands along its stretch, the best place first. */
const labelSlotFractions = [0.5, 0.4, 0.6, 0.3, 0.7, 0.2, 0.8]
/** Where a place was found already, or only one is possible. */
const ONLY_MIDDLE = [0.5]
const MOST_OFFSET = 2000
const LABEL_ROOM = 8
const GAP = 2
/** What of a label stays beside the middle of its loop where it has to move up or down. */
const BESIDE_LOOP = 8
/** What of a label may stay over its stretch when it leans away from it. */
const LEAN_OVERLAP = 14

export interface RelationLabel {
  label: LabelBlock
  techn: LabelBlock
  /** Its top left corner. */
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

/** Nothing when it says nothing. `obstacles` only where there is time to look for a place. */
export function placeRelationLabel(
  text: string,
  { rel, route }: RoutedRelation,
  sizes: TextSizes,
  takesOffset: boolean,
  obstacles?: LabelObstacles,
  relations: readonly RoutedRelation[] = [],
): RelationLabel | undefined {
  const measured = measureRelationLabel(text, rel, sizes, route.room)
  const { w, h } = measured
  if (h === 0) return undefined

  const isPushed = route.nx !== 0 || route.ny !== 0
  const push = pushOf(route, w, h)
  const own = takesOffset ? ownOffset(rel) : ([0, 0] as const)
  const placeAt = (fraction: number, [dx, dy]: readonly [number, number]): [x: number, y: number] => [
    route.x0 + (route.x1 - route.x0) * fraction + dx - w / 2,
    route.y0 + (route.y1 - route.y0) * fraction + dy - h / 2,
  ]
  const wanted = [push[0] + own[0], push[1] + own[1]] as const
  let place = placeAt(0.5, wanted)
  if (obstacles) {
    let least = Number.POSITIVE_INFINITY
    // A loop has nothing but its element on its other side.
    const otherSide = route.points.length > 0 ? ([-push[0], -push[1]] as const) : push
    const offsets = [wanted, own[0] || own[1] ? push : otherSide]
    // Of two relations that run side by side it covers only its own.
    const onOwn = isPushed && route.points.length > 0 && pushOf({ ...route, lean: MOST_OFFSET }, w, h)
    if (onOwn) offsets.push(onOwn)
    const lift = h / 2 - BESIDE_LOOP
    if (route.points.length === 0 && lift > 0)
      for (const way of [-lift, lift]) offsets.push([push[0], push[1] + way])
    const fractions = route.x0 === route.x1 && route.y0 === route.y1 ? ONLY_MIDDLE : labelSlotFractions
    for (const offset of offsets)
      for (const fraction of fractions) {
        if (least === 0) break
        const [x, y] = placeAt(fraction, offset)
        const isOnOther =
          isPushed &&
          relations.some(
            ({ route: { points } }) => points !== route.points && polylineHitsBox(points, x, y, x + w, y + h),
          )
        // Beside its own line it would seem to belong to the one that it lies on. Other texts are worse.
        const mistaken = isOnOther ? (offset === onOwn ? 0.5 : 1) : 0
        const area = obstacles.overlapArea(x, y, x + w, y + h) + mistaken
        if (area >= least) continue
        least = area
        place = [x, y]
      }
    obstacles.add(place[0], place[1], place[0] + w, place[1] + h)
  }
  return { ...measured, x: place[0], y: place[1] }
}

/** Off its stretch, as far as the route asks for. */
export function pushOf({ nx, ny, lean }: C4Route, w: number, h: number): readonly [number, number] {
  const reach = (Math.abs(nx) * w) / 2 + (Math.abs(ny) * h) / 2 + GAP
  const distance = lean ? Math.max(0, Math.min(lean, reach - LEAN_OVERLAP)) : reach
  return [nx * distance, ny * distance]
}

function ownOffset({ offsetX, offsetY }: C4Rel): readonly [number, number] {
  const within = (offset = 0) => Math.max(-MOST_OFFSET, Math.min(MOST_OFFSET, offset || 0))
  return [within(offsetX), within(offsetY)]
}
