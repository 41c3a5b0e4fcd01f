// Lays out the blocks and routes the edges. Gaps between blocks grow if labels need space, unless that doesn't help or
// makes the drawing wider than `maxWidth`.
import type { RenderOptions } from '../../contract/options.ts'
import { SpatialBoxIndex } from '../../layout/spatialBoxIndex.ts'
import { shouldRerouteBentLines } from '../../scene/routeAround.ts'
import {
  type BlockDrawingSettings,
  type BlockItem,
  type BlockLayout,
  blockOutlineRect,
  type ExtraGapByGridIndex,
  layoutBlockItems,
  NO_EXTRA_GRID_GAPS,
  stretchBlocks,
} from './blockDiagramLayout.ts'
import {
  type BlockDrawingBounds,
  createRoutedEdge,
  groupEdgesByBlockPair,
  isLabelOnVerticalSegment,
  labelOverlapArea,
  measureEdgeExtents,
  placeEdgeLabels,
  type RoutedEdge,
  spreadParallelLabels,
} from './edgeLabels.ts'
import { routeAllEdges } from './routeAllEdges.ts'
import type { BlockConnection } from './routeBlockEdge.ts'
import type { EdgeRouteGetters } from './trackRoute.ts'

/**
 * Limits for comparisons between edges, labels and blocks. Above the first, edges ignore the blocks in their way, and
 * gaps don't grow. Above the second, labels don't move to free positions.
 */
const MAX_COMPARISONS = 2_000_000
const MAX_LABEL_COMPARISONS = 100_000
const MAX_GROWTH_PASSES = 3
/** Smaller differences are rounding errors, and no reason to route all edges again. */
const ROUNDING_TOLERANCE = 0.001
/** After the first pass, a single edge doesn't widen a gap if its line is less than this too short for its label. */
const TOLERATED_MISSING_LENGTH = 4

interface ArrangedBlocks {
  routed: readonly RoutedEdge[]
  extents: BlockDrawingBounds
}

export function arrangeBlocks(
  items: readonly BlockItem[],
  edges: readonly BlockConnection[],
  settings: BlockDrawingSettings,
  { maxWidth = 0 }: RenderOptions,
): ArrangedBlocks {
  const { gap, padding } = settings
  let layout = layoutBlockItems(items, gap)
  let routed: readonly RoutedEdge[] = []
  /** Whether lines run through the gaps between blocks. If so, gaps may have grown to make space for these lines. */
  let hasPassingLines = false
  /** In large diagrams, the routes from the first pass. Later passes only adapt them to the wider gaps. */
  let sketch: EdgeRouteGetters | undefined
  /**
   * Routes all edges, and widens gaps that are too small for them. Returns whether a gap has grown, so that the blocks
   * have to be placed again.
   */
  const route = (growth: GapGrowth, isSketch = false) => {
    const next = routeAndSpread(edges, layout, settings, growth, isSketch, sketch)
    routed = next.routed
    sketch = next.sketch
    hasPassingLines ||= next.hasPassingLines
    return next.hasGrown
  }
  const measure = () => {
    const extents = measureEdgeExtents(layout, routed)
    // If gaps grew to make space for lines, overlapping labels are no reason to reset the gaps.
    const overlap = hasPassingLines ? 0 : labelOverlapArea(routed)
    return { overlap, width: extents.right - extents.left }
  }
  /** Lets gaps grow, and returns whether to keep the result. */
  const growGaps = (growth: GapGrowth) => {
    if (!route(growth, true) && !hasPassingLines) return true
    const keepAlways = hasPassingLines && !(maxWidth > 0)
    const before = keepAlways ? undefined : measure()
    for (let pass = 1; pass <= MAX_GROWTH_PASSES; pass++) {
      layout = layoutBlockItems(items, gap)
      if (!route(pass < MAX_GROWTH_PASSES ? growth : 'none')) break
    }
    if (!before) return true
    const after = measure()
    const isTooWide = maxWidth > 0 && Math.ceil(after.width + 2 * padding) > maxWidth
    return (
      (hasPassingLines || after.overlap <= before.overlap - 1) && !(after.width > before.width && isTooWide)
    )
  }
  const resetGaps = () => {
    sketch = undefined
    for (const item of items) {
      item.rowGaps = NO_EXTRA_GRID_GAPS
      item.colGaps = NO_EXTRA_GRID_GAPS
    }
    layout = layoutBlockItems(items, gap)
  }
  if (edges.length ** 2 > MAX_COMPARISONS) route('none')
  else if (!growGaps('any')) {
    resetGaps()
    // If lines run between blocks, the result was only rejected because it is too wide. The gaps between rows can
    // usually still grow.
    if (!hasPassingLines || !growGaps('rows')) {
      resetGaps()
      route('none')
    }
  }
  if (edges.length * Math.max(edges.length, layout.blocks.length) <= MAX_LABEL_COMPARISONS)
    placeEdgeLabels(routed, layout, cuts => {
      layout = stretchBlocks(items, layout, cuts, gap)
      return layout
    })
  return { routed, extents: measureEdgeExtents(layout, routed) }
}

/** Which gaps may grow. */
type GapGrowth = 'any' | 'rows' | 'none'

function routeAndSpread(
  edges: readonly BlockConnection[],
  layout: BlockLayout,
  { smallSize, gap, compact }: BlockDrawingSettings,
  growth: GapGrowth,
  isSketch: boolean,
  previousSketch: EdgeRouteGetters | undefined,
): {
  routed: readonly RoutedEdge[]
  hasGrown: boolean
  hasPassingLines: boolean
  sketch: EdgeRouteGetters | undefined
} {
  const { blocks, headings } = layout
  const canAvoidBlocks = edges.length * blocks.length <= MAX_COMPARISONS
  const obstacles = canAvoidBlocks ? blocks : []
  // If all lines with a bend are rerouted anyway, their initial routes don't have to avoid blocks.
  const obstacleIndex = new SpatialBoxIndex(
    shouldRerouteBentLines(edges.length, blocks.length) ? [] : obstacles,
    blockOutlineRect,
  )
  const {
    results,
    narrowGaps,
    sketch = previousSketch,
  } = routeAllEdges(edges, layout, smallSize, obstacleIndex, gap, compact, isSketch, previousSketch)
  const hasPassingLines = narrowGaps.length > 0 || (isSketch && results.some(({ isRerouted }) => isRerouted))
  const routed = edges.map((edge, index) => createRoutedEdge(edge, results[index]!))
  const baselines = new Map<ExtraGapByGridIndex, ExtraGapByGridIndex>()
  let hasGrown = false
  const canWiden = (isBetweenRows: boolean) => growth === 'any' || (growth === 'rows' && isBetweenRows)
  for (const { first, second, isBetweenRows, missing } of narrowGaps)
    if (canWiden(isBetweenRows) && widenGridGap(first, second, isBetweenRows, Math.ceil(missing), baselines))
      hasGrown = true
  for (const group of groupEdgesByBlockPair(routed)) {
    const missing = spreadParallelLabels(group, obstacles, canAvoidBlocks ? headings : [])
    const isBetweenRows = isLabelOnVerticalSegment(group[0]!)
    const minMissing = isSketch || group.length > 1 ? ROUNDING_TOLERANCE : TOLERATED_MISSING_LENGTH
    if (!canWiden(isBetweenRows) || missing < minMissing || (compact && !isBetweenRows)) continue
    const { start, end } = group[0]!.connection
    if (widenGridGap(start, end, isBetweenRows, Math.ceil(missing), baselines)) hasGrown = true
  }
  return { routed, hasGrown, hasPassingLines, sketch }
}

/**
 * Widens the gap between two blocks by `amount`. Labels in the same gap share the additional space, so `baselines`
 * stores the size of each gap before this pass. Returns false if the blocks have no such gap between them.
 */
function widenGridGap(
  start: BlockItem,
  end: BlockItem,
  isBetweenRows: boolean,
  amount: number,
  baselines: Map<ExtraGapByGridIndex, ExtraGapByGridIndex>,
): boolean {
  /** Maps each block around `start` to its child that is `start` or contains it. */
  const childWithStart = new Map<BlockItem, BlockItem>()
  for (let item = start; item.parent; item = item.parent) childWithStart.set(item.parent, item)
  let last = end
  while (last.parent && last.parent !== start && !childWithStart.has(last.parent)) last = last.parent
  const enclosingBlock = childWithStart.has(end) ? end : last.parent
  if (!enclosingBlock) return false
  const first = childWithStart.get(enclosingBlock)

  let gapIndex: number
  const gapIndexBefore = (item: BlockItem) => (isBetweenRows ? item.row : item.col) - 1
  // If one block contains the other, the gap is between the border of the outer block and its content.
  if (enclosingBlock === start) gapIndex = gapIndexBefore(last)
  else if (enclosingBlock === end) gapIndex = gapIndexBefore(first!) + (isBetweenRows ? 1 : first!.span)
  else if (!first) return false
  else if (isBetweenRows) {
    if (first.row === last.row) return false
    gapIndex = Math.max(first.row, last.row) - 1
  } else {
    const [left, right] = first.col < last.col ? [first, last] : [last, first]
    if (right.col < left.col + left.span) return false
    gapIndex = right.col - 1
  }
  const grid = enclosingBlock
  const key = isBetweenRows ? 'rowGaps' : 'colGaps'
  const baseline = baselines.get(grid[key]) ?? grid[key]
  const newSize = (baseline.get(gapIndex) ?? 0) + amount
  if ((grid[key].get(gapIndex) ?? 0) >= newSize) return true
  const gaps = new Map(grid[key]).set(gapIndex, newSize)
  grid[key] = gaps
  baselines.set(gaps, baseline)
  return true
}
