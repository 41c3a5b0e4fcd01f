// One record for each block of a drawing: what it looks like, how large it is by itself, and where it ends up.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import type { Rect } from '../../layout/routes.ts'
import { readConfigNumber, readConfigSection } from '../../reading/config.ts'
import { boxToRect } from '../../scene/backgrounds.ts'
import { type AddedSpace, shiftPointsByAddedSpace } from '../../scene/placeLabelsAndMakeSpace.ts'
import { cylinderLidRadius } from '../../shapes/shapeEntry.ts'
import { shapeSize } from '../../shapes/shapes.ts'
import { type DrawingSettings, resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import {
  compactLongDeclarationList,
  createStyleResolver,
  fontStyleBits,
  type SplitStyle,
  type StyleResolver,
} from '../../svg/style.ts'
import type { LabelBlock } from '../../text/label.ts'
import { EMPTY_LABEL, layoutLabel } from '../../text/layoutLabel.ts'
import { blockArrowDirections, blockArrowShape } from './blockArrow.ts'
import { layoutBlockTree } from './gridLayout.ts'
import type { BlockModel } from './model.ts'
import type { BlockDiagramNode } from './records.ts'

/** Extra room behind some rows or columns of a grid. */
export type ExtraGapByRowOrColumn = ReadonlyMap<number, number>
export const NO_EXTRA_GRID_GAPS: ExtraGapByRowOrColumn = new Map()

export interface BlockItem {
  kind: 'shape' | 'arrow' | 'composite' | 'space'
  block: BlockDiagramNode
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
  rowGaps: ExtraGapByRowOrColumn
  colGaps: ExtraGapByRowOrColumn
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

export interface EdgeObstacleBox {
  x: number
  y: number
  bw: number
  bh: number
}

export interface BlockDrawingSettings extends DrawingSettings {
  gap: number
  labelWidth: number
  titleWidth: number
  compact: boolean
}

export function blockSettings(
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): BlockDrawingSettings {
  const gap = readConfigNumber(readConfigSection(config, 'block'), 'padding', 12, 0, 200)
  return {
    ...resolveDrawingSettings(options),
    gap: compact ? Math.min(gap, 6) : gap,
    labelWidth: compact ? 80 : 200,
    titleWidth: compact ? contentWidthBudget(options) : 4000,
    compact,
  }
}

/** Any other type is a rectangle. */
const SHAPE_BY_TYPE = new Map([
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

const FIXED_SIZE_SHAPES = new Set(['circle', 'dbl-circ', 'diam'])
const FIXED_HEIGHT_SHAPES = new Set(['stadium', 'hex', 'odd', 'lean-r', 'lean-l', 'trap-b', 'trap-t'])

export const hasFixedSize = ({ shape }: BlockItem) => FIXED_SIZE_SHAPES.has(shape)
export const blockOutlineRect = ({ x, y, bw, bh }: EdgeObstacleBox): Rect => boxToRect({ x, y, w: bw, h: bh })

/** The root first, and every composite before what it holds. */
export function createBlockItems(model: BlockModel, settings: BlockDrawingSettings): BlockItem[] {
  const createItem = createItemFactory(model, settings)
  const root = { ...createItem(model.root, undefined), nw: 0, nh: 0, ownWidth: 0 }
  const items = [root]
  for (const item of items) {
    if (item.kind !== 'composite') continue
    for (const block of item.block.children) {
      const child = createItem(block, item)
      item.children.push(child)
      items.push(child)
    }
  }
  return items
}

function createItemFactory(model: BlockModel, settings: BlockDrawingSettings) {
  const { gap, measurer, fontSize, labelWidth } = settings
  const styleOf = createBlockStyleResolver(model)
  return (block: BlockDiagramNode, parent: BlockItem | undefined): BlockItem => {
    const item = createEmptyItem(block, parent)
    if (block.type === 'space') return item
    const style = styleOf(block)
    const isComposite = block.type === 'composite'
    const maxWidth = isComposite ? settings.titleWidth : labelWidth
    const label = layoutLabel(
      block.label,
      false,
      measurer,
      style.fontSize ?? fontSize,
      maxWidth,
      fontStyleBits(style),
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
      item.shape = SHAPE_BY_TYPE.get(block.type) ?? 'rect'
      const size = shapeSize(item.shape, label.width, label.height)
      item.nw = size.w
      item.nh = item.shape === 'cyl' ? Math.max(size.h, label.height + 40) : size.h
      item.dy = size.dy
    }
    item.ownWidth = item.nw
    return item
  }
}

const EMPTY_STYLE: SplitStyle = { shape: '', line: '', text: '', beside: '', bold: false, italic: false }

/** As one literal: a text may ask for 100,000 spaces, and to spread parts into each takes most of their time. */
function createEmptyItem(block: BlockDiagramNode, parent: BlockItem | undefined): BlockItem {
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
    rowGaps: NO_EXTRA_GRID_GAPS,
    colGaps: NO_EXTRA_GRID_GAPS,
    shape: '',
    mask: 0,
    label: EMPTY_LABEL,
    style: EMPTY_STYLE,
    dx: 0,
    dy: 0,
    bw: 0,
    bh: 0,
    loops: 0,
  }
}

/** A block without a class of its own has the one that is named "default". */
function createBlockStyleResolver({ classes }: BlockModel): (block: BlockDiagramNode) => SplitStyle {
  const resolveStyle: StyleResolver = createStyleResolver()
  const declarationsByKey = new Map<string, readonly string[]>()
  const splitDeclarations = (styles: readonly string[]) => styles.flatMap(each => each.split(';'))
  return ({ classes: names = ['default'], styles = [] }) => {
    const key = names.join('\n')
    let declarations = declarationsByKey.get(key)
    if (!declarations) {
      declarations = compactLongDeclarationList(
        names.flatMap(name => splitDeclarations(classes.get(name)?.styles ?? [])),
      )
      declarationsByKey.set(key, declarations)
    }
    return resolveStyle(declarations, splitDeclarations(styles), key)
  }
}

export interface BlockLayout {
  width: number
  height: number
  /** What edges and their labels keep clear of. */
  blocks: readonly BlockItem[]
  headings: readonly EdgeObstacleBox[]
}

/** May run again after gaps have changed. */
export function layoutBlockItems(items: readonly BlockItem[], gap: number): BlockLayout {
  for (const item of items) item.nw = item.ownWidth
  const size = layoutBlockTree(items, gap)
  for (const item of items) {
    const { kind, shape, w, h, nw, nh } = item
    const keepsWidth = kind === 'arrow' ? item.span <= 1 : FIXED_SIZE_SHAPES.has(shape)
    item.bw = keepsWidth ? nw : w
    item.bh = kind === 'arrow' || FIXED_SIZE_SHAPES.has(shape) || FIXED_HEIGHT_SHAPES.has(shape) ? nh : h
  }
  return createLayout(items, size, gap)
}

/** Blocks that reach over a cut grow with it. */
export function stretchBlocks(
  items: readonly BlockItem[],
  { width, height }: BlockLayout,
  cuts: readonly AddedSpace[],
  gap: number,
): BlockLayout {
  for (const item of items) {
    const [left, top, right, bottom] = shiftPointsByAddedSpace(cuts, blockOutlineRect(item))
    item.x = (left! + right!) / 2
    item.y = (top! + bottom!) / 2
    item.w += right! - left! - item.bw
    item.h += bottom! - top! - item.bh
    item.bw = right! - left!
    item.bh = bottom! - top!
  }
  const [grownWidth, grownHeight] = shiftPointsByAddedSpace(cuts, [width, height])
  return createLayout(items, { width: grownWidth!, height: grownHeight! }, gap)
}

function createLayout(
  items: readonly BlockItem[],
  size: { width: number; height: number },
  gap: number,
): BlockLayout {
  const blocks: BlockItem[] = []
  const headings: EdgeObstacleBox[] = []
  for (const item of items) {
    const { kind, shape, label } = item
    if (kind === 'space') continue
    if (shape === 'cyl') item.dy = cylinderLidRadius(item.bw) / 2
    if (kind !== 'composite') blocks.push(item)
    else if (item.head > 0)
      headings.push({ x: item.x, y: compositeHeadingY(item, gap), bw: label.width, bh: label.height })
  }
  return { ...size, blocks, headings }
}

export function compositeHeadingY({ y, h, head }: BlockItem, gap: number): number {
  return y - h / 2 + (head + gap) / 2 + 2
}
