// Measures states and notes, and lays out the text in them.
import type { TextMeasurer } from '../../contract/options.ts'
import { type LayoutNode, newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { clampToRange } from '../../reading/config.ts'
import type { MeasuredGraphNode } from '../../scene/graphLayout.ts'
import { diamondShape } from '../../shapes/polygonNodeShapes.ts'
import { fontStyleBits, type SplitStyle, splitStyle } from '../../svg/shapeAndTextStyles.ts'
import { EMPTY_LABEL, isIdentifier, layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { StateGraphNode } from './stateGraph.ts'

/** "hidden" items aren't drawn. They only affect the layout. */
export type StateBoxKind =
  | 'state'
  | 'described'
  | 'start'
  | 'end'
  | 'choice'
  | 'fork'
  | 'join'
  | 'note'
  | 'composite'
  | 'region'
  | 'hidden'

export interface StateBox extends MeasuredGraphNode {
  kind: StateBoxKind
  /** Undefined for hidden groups that the layout added. */
  node?: StateGraphNode
  style: SplitStyle
  label: LabelBlock
  /** Descriptions below the label. */
  lines: readonly LabelBlock[]
  /** Height of the title bar of a composite state. */
  titleH: number
  /**
   * Sort key: states that transitions mention earlier have lower numbers. Infinity if no transition mentions the state.
   */
  order: number
}

export interface StateDiagramTextSettings {
  measurer: TextMeasurer
  fontSize: number
  smallSize: number
  wrappingWidth: number
}

const STATE_SHAPE_KINDS = new Map<string | undefined, StateBoxKind>([
  ['rectWithTitle', 'described'],
  ['stateStart', 'start'],
  ['stateEnd', 'end'],
  ['choice', 'choice'],
  ['fork', 'fork'],
  ['join', 'join'],
  ['note', 'note'],
  ['divider', 'hidden'],
])

const FIXED_SIZES = new Map<StateBoxKind, number>([
  ['start', 14],
  ['end', 18],
  ['choice', 30],
  ['hidden', 0],
])

const COMPOSITE_PAD_PX = 16
const REGION_PAD_PX = 10
const BAR_THICKNESS_PX = 8
const NOTE_WRAP_MIN_PX = 320
const UNWRAPPED_WIDTH = 4000
/** Length that both rounded corners take up on a side of a state. No transition may start or end there. */
export const ROUNDED_CORNERS_LENGTH_PX = 24

export const isForkOrJoin = (kind: StateBoxKind) => kind === 'fork' || kind === 'join'

export function stateBoxKindOf({ shape, isGroup }: StateGraphNode): StateBoxKind {
  if (isGroup) return shape === 'divider' ? 'region' : 'composite'
  return STATE_SHAPE_KINDS.get(shape) ?? 'state'
}

/**
 * `hasVerticalFlow` means that transitions end at the top and bottom of the state, not at its left and right.
 * `maxEndsPerSide` is the number of its incoming or outgoing transitions, whichever is greater.
 */
export function measureState(
  node: StateGraphNode,
  style: SplitStyle,
  hasVerticalFlow: boolean,
  maxEndsPerSide: number,
  { measurer, fontSize, smallSize, wrappingWidth }: StateDiagramTextSettings,
): StateBox {
  const kind = stateBoxKindOf(node)
  const bits = fontStyleBits(style)
  // A state without a description shows its id.
  const hasMarkup = node.label !== node.id || !isIdentifier(node.id)
  const layoutText = (size: number, width: number, styleBits = bits) =>
    layoutLabel(node.label, hasMarkup, measurer, size, width, styleBits)
  const size = style.fontSize ?? fontSize

  if (kind === 'composite') {
    const label = layoutText(size, UNWRAPPED_WIDTH)
    const titleH = label.height > 0 ? label.height + 12 : 0
    const box = newGroupLayoutNode(COMPOSITE_PAD_PX, titleH + COMPOSITE_PAD_PX, COMPOSITE_PAD_PX)
    // Let the layout spread the ends of transitions over the complete side.
    const span = Number.POSITIVE_INFINITY
    const minW = label.width + 2 * COMPOSITE_PAD_PX
    Object.assign(box, { minW, span })
    return { ...createStateBox(kind, box), node, style, label, titleH }
  }
  if (kind === 'region') {
    const box = newGroupLayoutNode(REGION_PAD_PX, REGION_PAD_PX, REGION_PAD_PX)
    return { ...createStateBox(kind, box), node, style }
  }
  if (kind === 'note') {
    const label = layoutText(smallSize, Math.max(wrappingWidth, NOTE_WRAP_MIN_PX), 0)
    const box = newLayoutNode(label.width + 24, label.height + 16)
    return { ...createStateBox(kind, box), node, style, label }
  }
  if (isForkOrJoin(kind)) {
    const length = clampToRange(40 * maxEndsPerSide + 16, 72, 320)
    const [w, h] = hasVerticalFlow ? [length, BAR_THICKNESS_PX] : [BAR_THICKNESS_PX, length]
    return { ...createStateBox(kind, newLayoutNode(w, h)), node, style }
  }
  if (kind === 'choice' && node.label !== node.id) {
    const label = layoutText(size, wrappingWidth)
    const { w, h } = diamondShape.size(label.width, label.height)
    return { ...createStateBox(kind, newLayoutNode(w, h)), node, style, label }
  }
  const fixedSize = FIXED_SIZES.get(kind)
  if (fixedSize !== undefined)
    return { ...createStateBox(kind, newLayoutNode(fixedSize, fixedSize)), node, style }

  const label = layoutText(size, wrappingWidth)
  const descriptions = kind === 'described' ? node.description : []
  const lines = descriptions.map(text =>
    layoutLabel(text || ' ', true, measurer, style.fontSize ?? smallSize, wrappingWidth, bits),
  )
  const maxWidth = lines.reduce((max, { width }) => Math.max(max, width), label.width)
  const descriptionHeight = lines.reduce((sum, { height }) => sum + height, kind === 'described' ? 14 : 0)
  const box = newLayoutNode(Math.max(maxWidth + 32, 56), label.height + 20 + descriptionHeight)
  box.span = (hasVerticalFlow ? box.w : box.h) - ROUNDED_CORNERS_LENGTH_PX
  return { ...createStateBox(kind, box), node, style, label, lines }
}

/** Creates an item that is drawn at the current size of its box. For groups, the layout sets the size later. */
export function createStateBox(kind: StateBoxKind, box: LayoutNode): StateBox {
  const { w, h } = box
  return {
    kind,
    box,
    w,
    h,
    loops: 0,
    loopLabelsLength: 0,
    style: splitStyle([]),
    label: EMPTY_LABEL,
    lines: [],
    titleH: 0,
    order: Number.POSITIVE_INFINITY,
    ...(kind === 'choice' && { shape: 'diam' }),
  }
}

export function newGroupLayoutNode(padX: number, padTop: number, padBottom: number): LayoutNode {
  return { ...newLayoutNode(0, 0), isGroup: true, padX, padTop, padBottom }
}
