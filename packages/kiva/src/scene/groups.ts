// Writes the groups of a diagram and their titles.
import type { IconResolver } from '../contract/options.ts'
import { decodeAndEscape, withCornerRadius } from '../drawing/escape.ts'
import { indexPointsByRow, titleBlockedByEdge } from '../layout/cluster/geometry.ts'
import type { LayoutNode } from '../layout/cluster/records.ts'
import { rectAt } from '../shapes/outlines.ts'
import { placeClusterTitleX, writeClusterTitle } from '../svg/regions.ts'
import {
  groundOf,
  hasFillDeclaration,
  hasVisibleFill,
  inkFillAttr,
  isClear,
  type SplitStyle,
} from '../svg/style.ts'
import type { LabelBlock } from '../text/label.ts'
import { writeLabelText } from '../text/writeLabel.ts'
import { addGround, boxEdges, type Grounds, groundAt, groupStyleOnGround } from './grounds.ts'
import type { Scene } from './scene.ts'

const TITLE_TOP = 8

const MOST_TITLE_ROOM = 240

/** A group that links cross is wider, so that its title finds room beside them. */
export const roomBesideTitle = (titleWidth: number) => Math.min(titleWidth + 24, MOST_TITLE_ROOM)

/** All groups around the ends of links that join two of them. `parents` holds the group around each node, -1 for none. */
export function crossedGroups(
  parents: readonly number[],
  links: readonly (readonly [src: number, dst: number])[],
): ReadonlySet<number> {
  const crossed = new Set<number>()
  for (const ends of links) {
    if (parents[ends[0]] === parents[ends[1]]) continue
    for (const end of ends)
      for (let at = parents[end]!; at >= 0 && !crossed.has(at); at = parents[at]!) crossed.add(at)
  }
  return crossed
}

interface GroupLook {
  id: string
  title: LabelBlock
  style: SplitStyle
  /** Classes besides "kiva-cluster". */
  kind: string
}

/** A group that holds nothing may be a plain box. `clusters` lie behind the edges. `titles` are those that an edge would cross, and lie before them. */
export function createGroupWriter(
  scene: Scene,
  padding: number,
  grounds: Grounds,
  icons: IconResolver | undefined,
): (index: number, look: GroupLook) => WrittenGroup {
  const boxes = scene.nodes.map(({ box }) => box)
  const rows = new Map<number, number[]>()
  if (boxes.some(({ isGroup }) => isGroup))
    for (const { link } of scene.edges) indexPointsByRow(rows, link.route)
  const write = createGroupPainter(boxes, grounds, icons)

  return (index, look) => {
    const box = boxes[index]!
    const { title } = look
    const x = box.isGroup ? placeClusterTitleX(box, title.width, rows, padding) : box.x
    const y = box.y - box.h / 2 + TITLE_TOP + title.height / 2
    const isCrossed = box.isGroup && titleBlockedByEdge(box, title.width, x, rows)
    return write(index, look, { x, y, isCrossed })
  }
}

interface WrittenGroup {
  cluster: string
  title: string
}

/** For groups whose titles have found their places. Groups come before those in them. */
export function createGroupPainter(
  boxes: readonly Pick<LayoutNode, 'x' | 'y' | 'w' | 'h' | 'parent'>[],
  grounds: Grounds,
  icons: IconResolver | undefined,
): (index: number, look: GroupLook, place: { x: number; y: number; isCrossed: boolean }) => WrittenGroup {
  // Where a fill of the user's can't be told, muted letters could be lost on it and in the groups that it shines through.
  const tinted = new Set<number>()

  return (index, { id, title, style: own, kind }, { x, y, isCrossed }) => {
    const box = boxes[index]!
    const [left, top] = boxEdges(box)
    const style = groupStyleOnGround(box, own, grounds)
    addGround(grounds, boxEdges(box), style.shape)
    if (tinted.has(box.parent) || hasVisibleFill(style.shape)) tinted.add(index)
    const isEmpty = isClear(style.shape)
    const ground = groundOf(style.shape) ?? (isEmpty ? groundAt(box.x, top, grounds) : undefined)
    // A title that lies on an edge has a halo, which is the app's colour unless the group's own can be told.
    const usualInk = tinted.has(index) ? 'var(--_fg)' : 'var(--_m)'
    const ink = isCrossed && !ground ? ` fill="${usualInk}"` : inkFillAttr(style, usualInk)
    const attrs = ` class="kiva-cluster-label"${ink}${style.text}`
    const opacity = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.5"'
    const look = ` fill="var(--_a)"${opacity} stroke="var(--_b)"${withCornerRadius(style.shape)}`
    const dataId = decodeAndEscape(id)
    const text = isCrossed ? '' : writeLabelText(title, x, y, attrs, icons)
    const halo = ground?.fill ?? (isEmpty ? 'var(--_bg)' : undefined)
    return {
      cluster: `<g class="kiva-cluster${kind}" data-id="${dataId}">${rectAt(left, top, box.w, box.h, look)}${text}</g>`,
      title: isCrossed ? writeClusterTitle(title, x, y, attrs, dataId, boxes, index, icons, halo) : '',
    }
  }
}
