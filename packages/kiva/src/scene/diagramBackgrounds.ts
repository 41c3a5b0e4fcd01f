// Finds the fill of the group behind edges, labels and titles, and adapts their colors so that they stay readable on
// it.
import type { LayoutNode } from '../layout/cluster/clusterLayoutTypes.ts'
import { type FilledRegion, nestedGroupColor } from '../svg/edgeAndTitleContrast.ts'
import {
  type Background,
  hasFillDeclaration,
  hasVisibleFill,
  isFillTransparent,
  type SplitStyle,
  textBackgroundOf,
} from '../svg/shapeAndTextStyles.ts'

export interface GroupBackgroundRegions {
  /** Groups with a visible fill that the user chose. */
  filled: FilledRegion[]
  /** All groups except those that the user made transparent. */
  all: FilledRegion[]
  /**
   * Whether groups without a fill from the user get the default fill. If not, the `shade` of a group says which color
   * is visible there.
   */
  usesDefaultFill: boolean
}

export const createGroupBackgroundRegions = (usesDefaultFill = true): GroupBackgroundRegions => ({
  filled: [],
  all: [],
  usesDefaultFill,
})

export function addBackground(
  backgrounds: GroupBackgroundRegions,
  box: FilledRegion['box'],
  shapeStyle: string,
  shade?: string,
): void {
  const region = { box, shape: shapeStyle, shade }
  if (!isFillTransparent(shapeStyle)) backgrounds.all.push(region)
  if (hasVisibleFill(shapeStyle)) backgrounds.filled.push(region)
}

export function rectAroundCenter({
  x,
  y,
  w,
  h,
}: Pick<LayoutNode, 'x' | 'y' | 'w' | 'h'>): FilledRegion['box'] {
  return [x - w / 2, y - h / 2, x + w / 2, y + h / 2]
}

/**
 * Returns the fill behind a text at this point, and a readable color for the text. Returns undefined on the page
 * itself, and if the visible color can't be determined.
 */
export function backgroundAt(
  x: number,
  y: number,
  backgrounds: GroupBackgroundRegions,
  textStyle?: string,
): Background | undefined {
  if (backgrounds.all.length === 0) return undefined
  const enclosing = backgrounds.all.filter(
    ({ box }) => x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3],
  )
  const areaOf = ({ box: [x0, y0, x1, y1] }: FilledRegion) => (x1 - x0) * (y1 - y0)
  const innermost = enclosing.reduce<FilledRegion | undefined>(
    (smallest, region) => (smallest && areaOf(smallest) <= areaOf(region) ? smallest : region),
    undefined,
  )
  if (!innermost) return undefined
  if (hasVisibleFill(innermost.shape)) return textBackgroundOf(innermost.shape, textStyle)
  if (enclosing.some(({ shape }) => hasFillDeclaration(shape))) return undefined
  const fill = backgrounds.usesDefaultFill ? nestedGroupColor(enclosing.length) : innermost.shade
  return fill === undefined ? undefined : { fill, ink: undefined }
}

/**
 * Adapts an item's border and text color to the filled group behind it. `showsBackground` says whether that group is
 * visible through the item.
 */
export function styleOnBackground(
  { x, y }: Pick<LayoutNode, 'x' | 'y'>,
  style: SplitStyle,
  backgrounds: GroupBackgroundRegions,
  showsBackground = isFillTransparent(style.shape),
): SplitStyle {
  const ink =
    showsBackground && backgrounds.filled.length > 0 ? backgroundAt(x, y, backgrounds)?.ink : undefined
  if (!ink) return style
  const border = style.stroke === undefined ? `stroke:${ink};stroke-opacity:0.5;` : ''
  const shape = isFillTransparent(style.shape) ? prependDeclarations(border, style.shape) : style.shape
  return { ...style, shape, line: prependDeclarations(border, style.line), ink }
}

/**
 * Returns the style of a group on top of the groups around it. If the user filled only an outer group, this one just
 * gets a border, because text on a mix of both fills would be unreadable.
 */
export function groupStyleOnBackground(
  center: Pick<LayoutNode, 'x' | 'y'>,
  style: SplitStyle,
  backgrounds: GroupBackgroundRegions,
): SplitStyle {
  const shape = hasFillDeclaration(style.shape) ? style.shape : prependDeclarations('fill:none;', style.shape)
  const adapted = styleOnBackground(center, { ...style, shape }, backgrounds)
  return adapted.ink ? adapted : style
}

const prependDeclarations = (declarations: string, styleAttr: string) =>
  declarations ? ` style="${declarations}${styleAttr.slice(' style="'.length) || '"'}` : styleAttr
