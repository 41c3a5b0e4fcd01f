// Writes the groups of a diagram and their titles.
import type { IconResolver } from '../contract/options.ts'
import { decodeAndEscape, withCornerRadius } from '../drawing/escapeXml.ts'
import type { LayoutNode } from '../layout/cluster/clusterLayoutTypes.ts'
import { indexPointsByRow, titleBlockedByEdge } from '../layout/cluster/layoutGeometry.ts'
import { rectElement } from '../shapes/shapeSvgElements.ts'
import { placeClusterTitleX, writeClusterTitle } from '../svg/edgeAndTitleContrast.ts'
import {
  hasFillDeclaration,
  hasVisibleFill,
  inkFillAttr,
  isFillTransparent,
  type SplitStyle,
  textBackgroundOf,
} from '../svg/shapeAndTextStyles.ts'
import type { LabelBlock } from '../text/measuredLabel.ts'
import { writeLabelText } from '../text/writeLabel.ts'
import {
  addBackground,
  backgroundAt,
  type GroupBackgroundRegions,
  groupStyleOnBackground,
  rectAroundCenter,
} from './diagramBackgrounds.ts'
import type { GraphLayout } from './graphLayout.ts'
import { placeTitle } from './placeTitle.ts'

const TITLE_TOP = 8

const MAX_TITLE_SPACE = 240

/** Returns the extra width that a group needs if links cross its border, so that its title fits next to them. */
export const extraWidthForGroupTitle = (titleWidth: number) => Math.min(titleWidth + 24, MAX_TITLE_SPACE)

/**
 * Returns all groups around the ends of links that connect different groups, even groups that contain both ends.
 * `parents` contains the index of the group around each node, -1 for none.
 */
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

/**
 * Returns the indices of all nodes, with each group before its members. Otherwise, a group could cover its inner groups:
 * a link inside one group can make it contain a group that is declared later.
 */
export function outerGroupsFirst(nodes: readonly { box: Pick<LayoutNode, 'parent'> }[]): number[] {
  const order: number[] = []
  const visited = new Set<number>()
  for (const index of nodes.keys()) {
    const path: number[] = []
    for (let at = index; at >= 0 && !visited.has(at); at = nodes[at]!.box.parent) {
      visited.add(at)
      path.push(at)
    }
    for (const at of path.reverse()) order.push(at)
  }
  return order
}

interface GroupAppearance {
  id: string
  title: LabelBlock
  style: SplitStyle
  /** CSS classes in addition to "kiva-cluster", each with a space before it. */
  classNames: string
}

/**
 * Creates a function that places the title of a group, and writes the group and its title. An empty group may be a
 * plain node for the layout. In the result, `cluster` has to be drawn below the edges. `title` has to be drawn above
 * them, and is set only if an edge crosses it.
 *
 * `lines` contains the points of everything that titles should avoid. It is only needed if edges can run sideways through
 * a title. Other layouts let them cross the upper border of a group and continue straight down.
 */
export function createGroupWriter(
  layout: GraphLayout,
  padding: number,
  backgrounds: GroupBackgroundRegions,
  icons: IconResolver | undefined,
  lines?: readonly (readonly number[])[],
): (index: number, appearance: GroupAppearance) => GroupSvg {
  const boxes = layout.nodes.map(({ box }) => box)
  const xsByRoundedY = new Map<number, number[]>()
  if (boxes.some(({ isGroup }) => isGroup))
    for (const { link } of layout.edges) indexPointsByRow(xsByRoundedY, link.route)
  const write = createPlacedGroupWriter(boxes, backgrounds, icons)

  return (index, appearance) => {
    const box = boxes[index]!
    const { title } = appearance
    const x = box.isGroup ? placeClusterTitleX(box, title.width, xsByRoundedY, padding) : box.x
    const y = box.y - box.h / 2 + TITLE_TOP + title.height / 2
    if (lines && title.width > 0) {
      const otherSide = 2 * box.x - x
      return write(index, appearance, { ...placeTitle([x, box.x, otherSide], y, title, lines), y })
    }
    const isCrossed = box.isGroup && titleBlockedByEdge(box, title.width, x, xsByRoundedY)
    return write(index, appearance, { x, y, isCrossed })
  }
}

interface GroupSvg {
  cluster: string
  title: string
}

/**
 * Like `createGroupWriter`, but the caller has already placed the titles. Outer groups have to be written before the
 * groups inside them.
 */
export function createPlacedGroupWriter(
  boxes: readonly Pick<LayoutNode, 'x' | 'y' | 'w' | 'h' | 'parent'>[],
  backgrounds: GroupBackgroundRegions,
  icons: IconResolver | undefined,
): (
  index: number,
  appearance: GroupAppearance,
  titlePosition: { x: number; y: number; isCrossed: boolean },
) => GroupSvg {
  // Groups that the user filled, and the groups inside them, where that fill may be visible. Muted text could be
  // unreadable there.
  const groupsWithUserFill = new Set<number>()

  return (index, { id, title, style: ownStyle, classNames }, { x, y, isCrossed }) => {
    const box = boxes[index]!
    const [left, top] = rectAroundCenter(box)
    const style = groupStyleOnBackground(box, ownStyle, backgrounds)
    addBackground(backgrounds, rectAroundCenter(box), style.shape)
    if (groupsWithUserFill.has(box.parent) || hasVisibleFill(style.shape)) groupsWithUserFill.add(index)
    const hasTransparentFill = isFillTransparent(style.shape)
    const background =
      textBackgroundOf(style.shape) ??
      (hasTransparentFill ? backgroundAt(box.x, top, backgrounds) : undefined)
    // A title on top of an edge gets a halo. If the group's color is unknown, the halo has a color of the theme, so the
    // text needs a color that is readable on it.
    const defaultInk = groupsWithUserFill.has(index) ? 'var(--_fg)' : 'var(--_m)'
    const ink = isCrossed && !background ? ` fill="${defaultInk}"` : inkFillAttr(style, defaultInk)
    const attrs = ` class="kiva-cluster-label"${ink}${style.text}`
    const opacity = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.5"'
    const rectAttrs = ` fill="var(--_a)"${opacity} stroke="var(--_b)"${withCornerRadius(style.shape)}`
    const dataId = decodeAndEscape(id)
    const text = isCrossed ? '' : writeLabelText(title, x, y, attrs, icons)
    const halo = background?.fill ?? (hasTransparentFill ? 'var(--_bg)' : undefined)
    return {
      cluster: `<g class="kiva-cluster${classNames}" data-id="${dataId}">${rectElement(left, top, box.w, box.h, rectAttrs)}${text}</g>`,
      title: isCrossed ? writeClusterTitle(title, x, y, attrs, dataId, boxes, index, icons, halo) : '',
    }
  }
}
