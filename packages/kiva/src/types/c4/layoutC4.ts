// Places elements and boundaries in rows. Within a boundary, its elements come first, followed by the boundaries inside
// it.
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { MIN_DISTANT_BOXES_FOR_SHARED_CORRIDORS } from '../../layout/findRoutes.ts'
import { maxParallelLinesInRow, PARALLEL_LINE_SPACING } from '../../layout/routes.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { C4BoundaryBox, C4Box, C4Layout } from './boxes.ts'
import type { C4Model } from './c4Model.ts'
import type { C4Boundary } from './c4ModelTypes.ts'
import { type C4TextSettings, c4ShapeSize, DEFAULT_ELEMENT_WIDTH } from './measureC4Elements.ts'

const COLUMN_GAP = 120
const ROW_GAP = 88
const BOUNDARY_GAP = 48
/** Number of relations that fit into the usual gap between two boundaries. */
const RELATIONS_PER_GAP = 5
const PADDING = 28
const COMPACT_PADDING = 12
/** Space above and below the labels of a boundary. */
export const TITLE_TOP_MARGIN = 10
const TITLE_BOTTOM_MARGIN = 26
/** Space to the left and right of the labels. */
export const TITLE_SIDE_MARGIN = 16

/**
 * Limit for the number of relations times the number of elements. Above it, relations share corridors, because separate
 * tracks would take too long to find and be too close together.
 */
const CROWDED_PRODUCT = 1300

/**
 * Relations share the corridors between elements if there are at least this many elements. In smaller diagrams, each
 * relation gets a track of its own.
 */
export const minElementsForSharedCorridors = (relationCount: number) =>
  Math.min(MIN_DISTANT_BOXES_FOR_SHARED_CORRIDORS, CROWDED_PRODUCT / relationCount)

/** Settings for a drawing that has to fit into `width`. */
interface CompactLayoutSettings {
  width: number
  columnGap: number
}

/** Places boxes in rows, starting at (0, 0). Returns the total width and height. */
export function layoutC4Rows(
  boxes: readonly C4Box[],
  perRow: number,
  columnGap: number,
  rowGap: number,
  equalHeights: boolean,
): [width: number, height: number] {
  let [width, y] = [0, 0]
  for (let start = 0; start < boxes.length; start += perRow) {
    const row = boxes.slice(start, start + perRow)
    const height = row.reduce((max, { h }) => Math.max(max, h), 0)
    let x = 0
    for (const box of row) {
      box.x = x
      box.y = y
      if (equalHeights) box.h = height
      x += box.w + columnGap
    }
    width = Math.max(width, x - columnGap)
    y += height + rowGap
  }
  return [width, Math.max(0, y - rowGap)]
}

export function layoutC4Boundaries(
  model: C4Model,
  textSettings: C4TextSettings,
  compact?: CompactLayoutSettings,
): C4Layout {
  const padding = compact ? COMPACT_PADDING : PADDING
  const order = measureBoundaries(model, textSettings, padding, compact)
  const { shapeInRow, boundaryInRow } = model
  const perRow = (limit: number, boxes: readonly C4Box[], gap: number) => {
    if (!compact) return limit
    const widest = boxes.reduce((max, { w }) => Math.max(max, w), 1)
    return Math.max(1, Math.min(limit, Math.floor((compact.width + gap - 2 * padding) / (widest + gap))))
  }
  const columnGap = compact?.columnGap ?? COLUMN_GAP
  const [boundaryGap, boundaryRowGap] = boundaryGaps(model, order)

  /** For each boundary, the y coordinate where the boundaries inside it start, below its elements. */
  const kidsTopByBoundary = new Map<C4BoundaryBox, number>()
  for (const box of order.toReversed()) {
    const { nodes, kids } = box
    const nodesPerRow = perRow(shapeInRow, nodes, columnGap)
    const [nodesW, nodesH] = layoutC4Rows(nodes, nodesPerRow, columnGap, ROW_GAP, true)
    const kidsPerRow = perRow(boundaryInRow, kids, boundaryGap)
    const [kidsW, kidsH] = layoutC4Rows(kids, kidsPerRow, boundaryGap, boundaryRowGap, false)
    const between = nodesH > 0 && kidsH > 0 ? boundaryRowGap : 0
    const inset = box.boundary.parent ? padding : 0
    kidsTopByBoundary.set(box, nodesH + between)
    box.w = Math.max(nodesW, kidsW, box.headW + 2 * TITLE_SIDE_MARGIN - 2 * inset) + 2 * inset
    box.h = nodesH + between + kidsH + (box.boundary.parent ? box.head + padding : 0)
  }

  const boxes: C4Layout['boxes'] = new Map()
  for (const box of order) {
    const isRoot = !box.boundary.parent
    const [x, y] = isRoot ? [0, 0] : [box.x + padding, box.y + box.head]
    if (!isRoot) boxes.set(box.boundary, box)
    for (const node of box.nodes) {
      node.x += x
      node.y += y
      boxes.set(node.shape, node)
    }
    for (const kid of box.kids) {
      kid.x += x
      kid.y += y + kidsTopByBoundary.get(box)!
    }
  }
  return { order, boxes }
}

/**
 * Returns the gaps between boundaries. If a relation ends at a boundary, they are as large as between elements, to make
 * space for its arrowhead and label.
 */
function boundaryGaps(model: C4Model, order: readonly C4BoundaryBox[]): [column: number, row: number] {
  const extraGap = extraBoundaryGap(model, order)
  const hasRelationToBoundary = model.rels.some(({ from, to }) =>
    [from, to].some(alias => !model.shapeIndex.has(alias)),
  )
  return hasRelationToBoundary
    ? [COLUMN_GAP + extraGap, ROW_GAP + extraGap]
    : [BOUNDARY_GAP + extraGap, BOUNDARY_GAP + extraGap]
}

/** Returns the additional space that the relations between boundaries need. */
function extraBoundaryGap(model: C4Model, order: readonly C4BoundaryBox[]): number {
  const indexByShape = new Map<unknown, number>()
  for (const { nodes } of order) for (const { shape } of nodes) indexByShape.set(shape, indexByShape.size)
  if (indexByShape.size < minElementsForSharedCorridors(model.rels.length)) return 0
  const ends = model.rels.flatMap(({ from, to }) => {
    const [start, end] = [model.getC4Shape(from), model.getC4Shape(to)]
    const [a, b] = [indexByShape.get(start), indexByShape.get(end)]
    return a === undefined || b === undefined || start!.parent === end!.parent ? [] : [{ from: a, to: b }]
  })
  return (
    PARALLEL_LINE_SPACING *
    Math.max(0, Math.ceil(maxParallelLinesInRow(ends, indexByShape.size) / 2) - RELATIONS_PER_GAP)
  )
}

/** Measures all boundaries and their elements, without placing them. */
function measureBoundaries(
  model: C4Model,
  textSettings: C4TextSettings,
  padding: number,
  compact: CompactLayoutSettings | undefined,
): C4BoundaryBox[] {
  const wrapWidth = compact ? Math.max(80, compact.width - 144) : 4000
  const boxOf = new Map(
    model.boundaries.map(each => [each, measureBoundary(each, textSettings, padding, wrapWidth)]),
  )
  for (const box of boxOf.values()) if (box.boundary.parent) boxOf.get(box.boundary.parent)!.kids.push(box)

  const order = [boxOf.get(model.boundaries[0]!)!]
  const depths = new Map([[order[0]!, 0]])
  for (const box of order)
    for (const kid of box.kids) {
      depths.set(kid, depths.get(box)! + 1)
      order.push(kid)
    }

  for (const shape of model.shapes) {
    const parent = boxOf.get(shape.parent)!
    const availableWidth = compact
      ? compact.width - 2 * depths.get(parent)! * padding - 32
      : DEFAULT_ELEMENT_WIDTH
    parent.nodes.push(
      c4ShapeSize(shape, textSettings, Math.max(100, Math.min(DEFAULT_ELEMENT_WIDTH, availableWidth))),
    )
  }
  return order
}

function measureBoundary(
  boundary: C4Boundary,
  { measurer, fontSize, smallSize }: C4TextSettings,
  padding: number,
  wrapWidth: number,
): C4BoundaryBox {
  const layoutText = (text: string | undefined, size: number, style = 0) =>
    layoutLabel(text, false, measurer, size, wrapWidth, style)
  const { label: name, type, descr } = boundary
  const labels = boundary.parent
    ? [
        layoutText(name, fontSize, BOLD_BIT),
        layoutText(type && `[${type}]`, smallSize),
        layoutText(descr, smallSize),
      ]
    : []
  const textH = labels.reduce((sum, { height }) => sum + height, 0)
  return {
    boundary,
    form: 'rect',
    kids: [],
    nodes: [],
    labels,
    head: textH > 0 ? TITLE_TOP_MARGIN + textH + TITLE_BOTTOM_MARGIN : padding,
    headW: labels.reduce((max, { width }) => Math.max(max, width), 0),
    ...{ x: 0, y: 0, w: 0, h: 0 },
  }
}
