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
  /** All groups. */
  all: FilledRegion[]
  /** Whether the others have the fill that `createGroupWriter` gives them. */
  isShaded: boolean
}

export const noGrounds = (isShaded = true): Grounds => ({ filled: [], all: [], isShaded })

export function addGround(grounds: Grounds, box: FilledRegion['box'], shape: string, shade?: string): void {
  const region = { box, shape, shade, isClear: isClear(shape) }
  grounds.all.push(region)
  if (hasVisibleFill(shape)) grounds.filled.push(region)
}

export function boxEdges({ x, y, w, h }: Pick<LayoutNode, 'x' | 'y' | 'w' | 'h'>): FilledRegion['box'] {
  return [x - w / 2, y - h / 2, x + w / 2, y + h / 2]
}

/** What a text at a point stands on. Nothing for the page, and where that can't be told. */
export function groundAt(x: number, y: number, grounds: Grounds, text?: string): Ground | undefined {
  if (grounds.all.length === 0) return undefined
  const around = grounds.all.filter(
    ({ box, isClear }) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3] && !isClear,
  )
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

/** The item's style, with an ink that can be read on the group behind it where its own fill lets see that. */
export function styleOnGround(
  { x, y }: Pick<LayoutNode, 'x' | 'y'>,
  style: SplitStyle,
  grounds: Grounds,
): SplitStyle {
  if (grounds.filled.length === 0 || !isClear(style.shape)) return style
  const ink = groundAt(x, y, grounds, style.text)?.ink
  return ink ? { ...style, text: ` style="fill:${ink};${style.text.slice(' style="'.length) || '"'}` } : style
}
