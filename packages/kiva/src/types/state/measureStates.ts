// How large what a state diagram shows is, and what stands in it.
import type { TextMeasurer } from '../../contract/options.ts'
import { type LayoutNode, newLayoutNode } from '../../layout/cluster/records.ts'
import { clampToRange } from '../../reading/config.ts'
import type { SceneBox } from '../../scene/scene.ts'
import { type SplitStyle, splitStyle, styleBitsOf } from '../../svg/style.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel, NO_LABEL } from '../../text/layoutLabel.ts'
import type { StateGraphNode } from './stateGraph.ts'

/** "hidden" ones are places that only the layout needs. */
export type StateKind =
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

export interface StateItem extends SceneBox {
  kind: StateKind
  /** Nothing for hidden ones that no statement made. */
  node?: StateGraphNode
  style: SplitStyle
  label: LabelBlock
  /** What stands below the label. */
  lines: readonly LabelBlock[]
  /** Of the band that holds a composite state's label. */
  titleH: number
  /** Among its siblings. */
  order: number
}

export interface TextRoom {
  measurer: TextMeasurer
  fontSize: number
  smallSize: number
  wrappingWidth: number
}

const STATE_SHAPE_KINDS = new Map<string | undefined, StateKind>([
  ['rectWithTitle', 'described'],
  ['stateStart', 'start'],
  ['stateEnd', 'end'],
  ['choice', 'choice'],
  ['fork', 'fork'],
  ['join', 'join'],
  ['note', 'note'],
  ['divider', 'hidden'],
])

const FIXED_SIZES = new Map<StateKind, number>([
  ['start', 14],
  ['end', 18],
  ['choice', 30],
  ['hidden', 0],
])

const COMPOSITE_PAD_PX = 16
const REGION_PAD_PX = 10
const BAR_THICKNESS_PX = 8
const NOTE_WRAP_MIN_PX = 320
const NO_WRAP = 4000
/** Keeps the ends of transitions off a state's round corners. */
export const CORNERS = 24

export const isBar = (kind: StateKind) => kind === 'fork' || kind === 'join'

export function kindOf({ shape, isGroup }: StateGraphNode): StateKind {
  if (isGroup) return shape === 'divider' ? 'region' : 'composite'
  return STATE_SHAPE_KINDS.get(shape) ?? 'state'
}

/** `isUpright` when transitions meet it at its top and bottom. `degree` is how many do on the busier side. */
export function measureState(
  node: StateGraphNode,
  style: SplitStyle,
  isUpright: boolean,
  degree: number,
  { measurer, fontSize, smallSize, wrappingWidth }: TextRoom,
): StateItem {
  const kind = kindOf(node)
  const bits = styleBitsOf(style)
  const labelled = (size: number, width: number, styleBits = bits) =>
    layoutLabel(node.label, true, measurer, size, width, styleBits)
  const size = style.fontSize ?? fontSize

  if (kind === 'composite') {
    const label = labelled(size, NO_WRAP)
    const titleH = label.height > 0 ? label.height + 12 : 0
    const box = newGroupLayoutNode(COMPOSITE_PAD_PX, titleH + COMPOSITE_PAD_PX, COMPOSITE_PAD_PX)
    // Transitions that come, go or pass through meet its border side by side.
    const span = Number.POSITIVE_INFINITY
    const minW = label.width + 2 * COMPOSITE_PAD_PX
    Object.assign(box, { minW, span })
    return { ...newItem(kind, box), node, style, label, titleH }
  }
  if (kind === 'region') {
    const box = newGroupLayoutNode(REGION_PAD_PX, REGION_PAD_PX, REGION_PAD_PX)
    return { ...newItem(kind, box), node, style }
  }
  if (kind === 'note') {
    const label = labelled(smallSize, Math.max(wrappingWidth, NOTE_WRAP_MIN_PX), 0)
    const box = newLayoutNode(label.width + 24, label.height + 16)
    return { ...newItem(kind, box), node, style, label }
  }
  if (isBar(kind)) {
    const length = clampToRange(40 * degree + 16, 72, 320)
    const [w, h] = isUpright ? [length, BAR_THICKNESS_PX] : [BAR_THICKNESS_PX, length]
    return { ...newItem(kind, newLayoutNode(w, h)), node, style }
  }
  const side = FIXED_SIZES.get(kind)
  if (side !== undefined) return { ...newItem(kind, newLayoutNode(side, side)), node, style }

  const label = labelled(size, wrappingWidth)
  const described = kind === 'described' ? node.description : []
  const lines = described.map(text =>
    layoutLabel(text || ' ', true, measurer, style.fontSize ?? smallSize, wrappingWidth, bits),
  )
  const widest = lines.reduce((most, { width }) => Math.max(most, width), label.width)
  const below = lines.reduce((sum, { height }) => sum + height, kind === 'described' ? 14 : 0)
  const box = newLayoutNode(Math.max(widest + 32, 56), label.height + 20 + below)
  box.span = (isUpright ? box.w : box.h) - CORNERS
  return { ...newItem(kind, box), node, style, label, lines }
}

/** Drawn as large as its box is now; the layout gives groups their size. */
export function newItem(kind: StateKind, box: LayoutNode): StateItem {
  const { w, h } = box
  return {
    kind,
    box,
    w,
    h,
    loops: 0,
    loopLabels: 0,
    style: splitStyle([]),
    label: NO_LABEL,
    lines: [],
    titleH: 0,
    order: Number.POSITIVE_INFINITY,
    ...(kind === 'choice' && { shape: 'diam' }),
  }
}

export function newGroupLayoutNode(padX: number, padTop: number, padBottom: number): LayoutNode {
  return { ...newLayoutNode(0, 0), isGroup: true, padX, padTop, padBottom }
}
