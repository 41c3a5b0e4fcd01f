// The blocks of a drawing: their appearance, their natural size, and their final position.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import type { Rect } from '../../layout/routes.ts'
import { readConfigNumber, readConfigSection } from '../../reading/config.ts'
import { rectAroundCenter } from '../../scene/diagramBackgrounds.ts'
import { type CutThroughDiagram, movePointsPastCuts } from '../../scene/placeLabelsAndMakeSpace.ts'
import { cylinderLidRadius } from '../../shapes/shapeGeometry.ts'
import { shapeSize } from '../../shapes/shapes.ts'
import { type DrawingSettings, resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import {
  compactLongDeclarationList,
  createElementStyleResolver,
  type ElementStyleResolver,
  fontStyleBits,
  type SplitStyle,
} from '../../svg/shapeAndTextStyles.ts'
import { EMPTY_LABEL, layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { blockArrowDirections, blockArrowShape } from './blockArrow.ts'
import type { BlockDiagramNode } from './blockDiagramElements.ts'
import type { BlockModel } from './blockDiagramModel.ts'
import { layoutBlockTree } from './gridLayout.ts'

/** Additional space after some rows or columns of a grid, by index. -1 is the space before the first row or column. */
export type ExtraGapByGridIndex = ReadonlyMap<number, number>
export const NO_EXTRA_GRID_GAPS: ExtraGapByGridIndex = new Map()

export interface BlockItem {
  kind: 'shape' | 'arrow' | 'composite' | 'space'
  block: BlockDiagramNode
  parent: BlockItem | undefined
  children: BlockItem[]
  /** Number of columns in the grid inside the block, or -1 to place all children in one row. */
  columns: number
  /** Number of columns that the block occupies. */
  span: number
  /** Height of a composite's heading. */
  head: number
  /** Natural width and height. For a composite, they include everything inside it. */
  nw: number
  nh: number
  /** Natural width of the block itself, without the grid inside it. */
  ownWidth: number
  /** Column and row in the grid around the block, followed by the center and size of its cell. */
  col: number
  row: number
  x: number
  y: number
  w: number
  h: number
  /**
   * The grid inside the block: the number of columns that are in use, the heights of the rows, and the additional space
   * between rows and between columns.
   */
  cols: number
  heights: readonly number[]
  rowGaps: ExtraGapByGridIndex
  colGaps: ExtraGapByGridIndex
  shape: string
  /** Directions of a block arrow, as bits. */
  mask: number
  label: LabelBlock
  style: SplitStyle
  /** Offset of the label from the center of the block. */
  dx: number
  dy: number
  /** Size of the visible outline, which may be smaller than the cell. */
  bw: number
  bh: number
  /** Number of edges from the block to itself. */
  loops: number
}

/** `x` and `y` are the center. */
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

const COMPACT_GAP = 6
/** Leaves space for an arrowhead and a short line. */
const COMPACT_GAP_WITH_EDGES = 10

export function blockSettings(
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
  hasEdges: boolean,
): BlockDrawingSettings {
  const gap = readConfigNumber(readConfigSection(config, 'block'), 'padding', 12, 0, 200)
  return {
    ...resolveDrawingSettings(options),
    gap: compact ? Math.min(gap, hasEdges ? COMPACT_GAP_WITH_EDGES : COMPACT_GAP) : gap,
    labelWidth: compact ? 80 : 200,
    titleWidth: compact ? contentWidthBudget(options) : 4000,
    compact,
  }
}

/** Maps block types to shapes. All other types are rectangles. */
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
export const blockOutlineRect = ({ x, y, bw, bh }: EdgeObstacleBox): Rect =>
  rectAroundCenter({ x, y, w: bw, h: bh })

/** Creates an item for each block. The root comes first, and each composite comes before its children. */
export function measureBlocks(model: BlockModel, settings: BlockDrawingSettings): BlockItem[] {
  const measureBlock = createBlockMeasurer(model, settings)
  const root = { ...measureBlock(model.root, undefined), nw: 0, nh: 0, ownWidth: 0 }
  const items = [root]
  for (const item of items) {
    if (item.kind !== 'composite') continue
    for (const block of item.block.children) {
      const child = measureBlock(block, item)
      item.children.push(child)
      items.push(child)
    }
  }
  return items
}

function createBlockMeasurer(model: BlockModel, settings: BlockDrawingSettings) {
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

const EMPTY_STYLE: SplitStyle = { shape: '', line: '', text: '', textOutside: '', bold: false, italic: false }

/**
 * Lists all properties instead of spreading shared ones. In a diagram with 100,000 "space" blocks, spreading would take
 * most of the time.
 */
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

/** Returns a function that resolves the style of a block. Blocks without a class use the class "default". */
function createBlockStyleResolver({ classes }: BlockModel): (block: BlockDiagramNode) => SplitStyle {
  const resolveStyle: ElementStyleResolver = createElementStyleResolver()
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
  /** Edges and their labels avoid these blocks and headings. */
  blocks: readonly BlockItem[]
  headings: readonly EdgeObstacleBox[]
}

/** Calculates the sizes and positions of all blocks. Can be called again after gaps have changed. */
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

/** Inserts space into a finished layout. A block that extends across the inserted space grows. */
export function stretchBlocks(
  items: readonly BlockItem[],
  { width, height }: BlockLayout,
  cuts: readonly CutThroughDiagram[],
  gap: number,
): BlockLayout {
  for (const item of items) {
    const [left, top, right, bottom] = movePointsPastCuts(cuts, blockOutlineRect(item))
    item.x = (left! + right!) / 2
    item.y = (top! + bottom!) / 2
    item.w += right! - left! - item.bw
    item.h += bottom! - top! - item.bh
    item.bw = right! - left!
    item.bh = bottom! - top!
  }
  const [grownWidth, grownHeight] = movePointsPastCuts(cuts, [width, height])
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
