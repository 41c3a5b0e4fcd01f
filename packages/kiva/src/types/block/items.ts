// One record for each block of a drawing: what it looks like, how large it is by itself, and where it ends up.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import type { Area } from '../../layout/ways.ts'
import { configNumber, configSection } from '../../reading/config.ts'
import { boxEdges } from '../../scene/grounds.ts'
import { type Cut, movedAll } from '../../scene/labelRoom.ts'
import { rimOf } from '../../shapes/entry.ts'
import { shapeSize } from '../../shapes/shapes.ts'
import { type Basics, drawingBasics } from '../../svg/basics.ts'
import {
  type SplitStyle,
  type StyleReader,
  shortDeclarations,
  styleBitsOf,
  styleReader,
} from '../../svg/style.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel, NO_LABEL } from '../../text/layoutLabel.ts'
import { blockArrowDirections, blockArrowShape } from './blockArrow.ts'
import { layoutBlockTree } from './gridLayout.ts'
import type { BlockModel } from './model.ts'
import type { BlockRecord } from './records.ts'

/** Extra room behind some rows or columns of a grid. */
export type Gaps = ReadonlyMap<number, number>
export const NO_GAPS: Gaps = new Map()

export interface BlockItem {
  kind: 'shape' | 'arrow' | 'composite' | 'space'
  block: BlockRecord
  parent: BlockItem | undefined
  children: BlockItem[]
  /** In each row of its own grid, -1 for as many as there are. */
  columns: number
  /** How many columns it takes. */
  span: number
  /** The height of a composite's heading. */
  head: number
  /** Its natural size. Of a composite, its grid's. */
  nw: number
  nh: number
  /** `nw` without the grid. */
  ownWidth: number
  /** Its cell in the grid around it: where, and the cell's centre and size. */
  col: number
  row: number
  x: number
  y: number
  w: number
  h: number
  /** Its own grid. */
  cols: number
  heights: readonly number[]
  rowGaps: Gaps
  colGaps: Gaps
  shape: string
  /** The directions of a block arrow, as bits. */
  mask: number
  label: LabelBlock
  style: SplitStyle
  /** From its centre to its label's. */
  dx: number
  dy: number
  /** What is drawn, which doesn't always fill the cell. */
  bw: number
  bh: number
  /** Edges that lead from it to itself. */
  loops: number
}

export interface Obstacle {
  x: number
  y: number
  bw: number
  bh: number
}

export interface BlockSettings extends Basics {
  gap: number
  labelWidth: number
  titleWidth: number
  compact: boolean
}

export function blockSettings(
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): BlockSettings {
  const gap = configNumber(configSection(config, 'block'), 'padding', 12, 0, 200)
  return {
    ...drawingBasics(options),
    gap: compact ? Math.min(gap, 6) : gap,
    labelWidth: compact ? 80 : 200,
    titleWidth: compact ? contentWidthBudget(options) : 4000,
    compact,
  }
}

/** Any other type is a rectangle. */
const SHAPES = new Map([
  ['round', 'rounded'],
  ['circle', 'circle'],
  ['doublecircle', 'dbl-circ'],
  ['diamond', 'diam'],
  ['hexagon', 'hex'],
  ['stadium', 'stadium'],
  ['subroutine', 'fr-rect'],
  ['cylinder', 'cyl'],
  ['rect_left_inv_arrow', 'odd'],
  ['lean_right', 'lean-r'],
  ['lean_left', 'lean-l'],
  ['trapezoid', 'trap-b'],
  ['inv_trapezoid', 'trap-t'],
])

const KEEP_SIZE = new Set(['circle', 'dbl-circ', 'diam'])
const KEEP_HEIGHT = new Set(['stadium', 'hex', 'odd', 'lean-r', 'lean-l', 'trap-b', 'trap-t'])

export const keepsSize = ({ shape }: BlockItem) => KEEP_SIZE.has(shape)
export const areaOf = ({ x, y, bw, bh }: Obstacle): Area => boxEdges({ x, y, w: bw, h: bh })

/** The root first, and every composite before what it holds. */
export function makeBlockItems(model: BlockModel, settings: BlockSettings): BlockItem[] {
  const make = itemMaker(model, settings)
  const root = { ...make(model.root, undefined), nw: 0, nh: 0, ownWidth: 0 }
  const items = [root]
  for (const item of items) {
    if (item.kind !== 'composite') continue
    for (const block of item.block.children) {
      const child = make(block, item)
      item.children.push(child)
      items.push(child)
    }
  }
  return items
}

function itemMaker(model: BlockModel, settings: BlockSettings) {
  const { gap, measurer, fontSize, labelWidth } = settings
  const styleOf = blockStyles(model)
  return (block: BlockRecord, parent: BlockItem | undefined): BlockItem => {
    const item = newItem(block, parent)
    if (block.type === 'space') return item
    const style = styleOf(block)
    const isComposite = block.type === 'composite'
    const most = isComposite ? settings.titleWidth : labelWidth
    const label = layoutLabel(
      block.label,
      false,
      measurer,
      style.fontSize ?? fontSize,
      most,
      styleBitsOf(style),
    )
    item.style = style
    item.label = label
    item.span = block.widthInColumns ?? 1
    if (isComposite) {
      item.kind = 'composite'
      item.columns = block.columns ?? -1
      item.head = label.height > 0 ? label.height + 4 : 0
      item.nw = label.width + 2 * gap
      item.nh = item.head + 2 * gap
    } else if (block.type === 'block_arrow') {
      item.kind = 'arrow'
      item.mask = blockArrowDirections(block.directions)
      const isBlank = label.lines.every(line =>
        line.every(run => run.icon === undefined && !run.math && !run.text.trim()),
      )
      const size = isBlank
        ? blockArrowShape(item.mask, 0, 0)
        : blockArrowShape(item.mask, label.width, label.height)
      item.nw = size.w
      item.nh = size.h
      item.dx = size.dx
      item.dy = size.dy
    } else {
      item.kind = 'shape'
      item.shape = SHAPES.get(block.type) ?? 'rect'
      const size = shapeSize(item.shape, label.width, label.height)
      item.nw = size.w
      item.nh = item.shape === 'cyl' ? Math.max(size.h, label.height + 40) : size.h
      item.dy = size.dy
    }
    item.ownWidth = item.nw
    return item
  }
}

const PLAIN: SplitStyle = { shape: '', line: '', text: '', beside: '', bold: false, italic: false }

/** As one literal: a text may ask for 100,000 spaces, and to spread parts into each takes most of their time. */
function newItem(block: BlockRecord, parent: BlockItem | undefined): BlockItem {
  return {
    kind: 'space',
    block,
    parent,
    children: [],
    columns: -1,
    span: 1,
    head: 0,
    nw: 0,
    nh: 0,
    ownWidth: 0,
    col: 0,
    row: 0,
    x: 0,
    y: 0,
    w: 0,
    h: 0,
    cols: 0,
    heights: [],
    rowGaps: NO_GAPS,
    colGaps: NO_GAPS,
    shape: '',
    mask: 0,
    label: NO_LABEL,
    style: PLAIN,
    dx: 0,
    dy: 0,
    bw: 0,
    bh: 0,
    loops: 0,
  }
}

/** A block without a class of its own has the one that is named "default". */
function blockStyles({ classes }: BlockModel): (block: BlockRecord) => SplitStyle {
  const read: StyleReader = styleReader()
  const known = new Map<string, readonly string[]>()
  const split = (styles: readonly string[]) => styles.flatMap(each => each.split(';'))
  return ({ classes: names = ['default'], styles = [] }) => {
    const key = names.join('\n')
    let declared = known.get(key)
    if (!declared) {
      declared = shortDeclarations(names.flatMap(name => split(classes.get(name)?.styles ?? [])))
      known.set(key, declared)
    }
    return read(declared, split(styles), key)
  }
}

export interface BlockLayout {
  width: number
  height: number
  /** What edges and their labels keep clear of. */
  blocks: readonly BlockItem[]
  headings: readonly Obstacle[]
}

/** May run again after gaps have changed. */
export function layoutBlockItems(items: readonly BlockItem[], gap: number): BlockLayout {
  for (const item of items) item.nw = item.ownWidth
  const size = layoutBlockTree(items, gap)
  for (const item of items) {
    const { kind, shape, w, h, nw, nh } = item
    const keepsWidth = kind === 'arrow' ? item.span <= 1 : KEEP_SIZE.has(shape)
    item.bw = keepsWidth ? nw : w
    item.bh = kind === 'arrow' || KEEP_SIZE.has(shape) || KEEP_HEIGHT.has(shape) ? nh : h
  }
  return layoutOf(items, size, gap)
}

/** Blocks that reach over a cut grow with it. */
export function stretchBlocks(
  items: readonly BlockItem[],
  { width, height }: BlockLayout,
  cuts: readonly Cut[],
  gap: number,
): BlockLayout {
  for (const item of items) {
    const [left, top, right, bottom] = movedAll(cuts, areaOf(item))
    item.x = (left! + right!) / 2
    item.y = (top! + bottom!) / 2
    item.w += right! - left! - item.bw
    item.h += bottom! - top! - item.bh
    item.bw = right! - left!
    item.bh = bottom! - top!
  }
  const [grownWidth, grownHeight] = movedAll(cuts, [width, height])
  return layoutOf(items, { width: grownWidth!, height: grownHeight! }, gap)
}

function layoutOf(
  items: readonly BlockItem[],
  size: { width: number; height: number },
  gap: number,
): BlockLayout {
  const blocks: BlockItem[] = []
  const headings: Obstacle[] = []
  for (const item of items) {
    const { kind, shape, label } = item
    if (kind === 'space') continue
    if (shape === 'cyl') item.dy = rimOf(item.bw) / 2
    if (kind !== 'composite') blocks.push(item)
    else if (item.head > 0)
      headings.push({ x: item.x, y: headingY(item, gap), bw: label.width, bh: label.height })
  }
  return { ...size, blocks, headings }
}

export function headingY({ y, h, head }: BlockItem, gap: number): number {
  return y - h / 2 + (head + gap) / 2 + 2
}
