// The groups that stand behind edges, labels and titles, and how these stay readable on a fill of the user's.
import type { LayoutNode } from '../layout/cluster/records.ts'
import { type FilledRegion, groupShade } from '../svg/regions.ts'
import {
  type Ground,
  groundOf,
  hasFillDeclaration,
  hasVisibleFill,
  isClear,
  type SplitStyle,
} from '../svg/style.ts'

export interface Grounds {
  /** The groups that the user filled. */
  filled: FilledRegion[]
  /** All groups but those that one sees through. */
  all: FilledRegion[]
  /** Whether the others have the fill that `createGroupWriter` gives them. */
  isShaded: boolean
}

export const noGrounds = (isShaded = true): Grounds => ({ filled: [], all: [], isShaded })

export function addGround(grounds: Grounds, box: FilledRegion['box'], shape: string, shade?: string): void {
  const region = { box, shape, shade }
  if (!isClear(shape)) grounds.all.push(region)
  if (hasVisibleFill(shape)) grounds.filled.push(region)
}

export function boxEdges({ x, y, w, h }: Pick<LayoutNode, 'x' | 'y' | 'w' | 'h'>): FilledRegion['box'] {
  return [x - w / 2, y - h / 2, x + w / 2, y + h / 2]
}

/** What a text at a point stands on. Nothing for the page, and where that can't be told. */
export function groundAt(x: number, y: number, grounds: Grounds, text?: string): Ground | undefined {
  if (grounds.all.length === 0) return undefined
  const around = grounds.all.filter(({ box }) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3])
  const areaOf = ({ box: [x0, y0, x1, y1] }: FilledRegion) => (x1 - x0) * (y1 - y0)
  const innermost = around.reduce<FilledRegion | undefined>(
    (least, region) => (least && areaOf(least) <= areaOf(region) ? least : region),
    undefined,
  )
  if (!innermost) return undefined
  if (hasVisibleFill(innermost.shape)) return groundOf(innermost.shape, text)
  if (around.some(({ shape }) => hasFillDeclaration(shape))) return undefined
  const fill = grounds.isShaded ? groupShade(around.length) : innermost.shade
  return fill === undefined ? undefined : { fill, ink: undefined }
}

/** The item's style, with a border and an ink that can be seen on the group behind it, where `isOpen` says that it shows. */
export function styleOnGround(
  { x, y }: Pick<LayoutNode, 'x' | 'y'>,
  style: SplitStyle,
  grounds: Grounds,
  isOpen = isClear(style.shape),
): SplitStyle {
  const ink = isOpen && grounds.filled.length > 0 ? groundAt(x, y, grounds)?.ink : undefined
  if (!ink) return style
  const border = style.stroke === undefined ? `stroke:${ink};stroke-opacity:0.5;` : ''
  const shape = isClear(style.shape) ? withDeclarations(border, style.shape) : style.shape
  return { ...style, shape, line: withDeclarations(border, style.line), ink }
}

/**
 * The style of a group, which has only a border where the user coloured the one around it and not this one: half of the
 * theme's fill over that colour would suit neither dark letters nor light ones.
 */
export function groupStyleOnGround(
  place: Pick<LayoutNode, 'x' | 'y'>,
  style: SplitStyle,
  grounds: Grounds,
): SplitStyle {
  const shape = hasFillDeclaration(style.shape) ? style.shape : withDeclarations('fill:none;', style.shape)
  const seen = styleOnGround(place, { ...style, shape }, grounds)
  return seen.ink ? seen : style
}

const withDeclarations = (first: string, attr: string) =>
  first ? ` style="${first}${attr.slice(' style="'.length) || '"'}` : attr
