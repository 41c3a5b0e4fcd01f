// Lays the grid out and routes the edges. Where the labels between two blocks have too little room, the gap between
// them grows, and shrinks again when that didn't help or made a drawing too wide that fitted before.
import type { RenderOptions } from '../../contract/options.ts'
import { BoxRows } from '../../layout/boxRows.ts'
import { leadsAllBends } from '../../scene/leadAround.ts'
import {
  type Extents,
  groupLabels,
  isUpright,
  labelledEdge,
  labelOverlapArea,
  measureEdgeExtents,
  placeEdgeLabels,
  type RoutedEdge,
  spreadParallelLabels,
} from './edgeLabels.ts'
import {
  areaOf,
  type BlockItem,
  type BlockLayout,
  type BlockSettings,
  type Gaps,
  layoutBlockItems,
  NO_GAPS,
  stretchBlocks,
} from './items.ts'
import { routeAll } from './routeAll.ts'
import type { JoinedEdge } from './routeEdges.ts'
import type { Sketch } from './sketch.ts'

/** Beyond so many tests, edges and labels don't look where blocks are, and gaps stay as they are. */
const MOST_TESTS = 2_000_000
const MOST_PLACES = 100_000
const MOST_REPETITIONS = 3
/** Less is only what rounding left over, and no reason to route all edges again. */
const LEAST_MISSING = 0.001
/** So much of a line beside its label nobody misses, once gaps have grown. */
const HARDLY_MISSING = 4

interface ArrangedBlocks {
  routed: readonly RoutedEdge[]
  extents: Extents
}

export function arrangeBlocks(
  items: readonly BlockItem[],
  edges: readonly JoinedEdge[],
  settings: BlockSettings,
  { maxWidth = 0 }: RenderOptions,
): ArrangedBlocks {
  const { gap, padding } = settings
  let layout = layoutBlockItems(items, gap)
  let routed: readonly RoutedEdge[] = []
  /** Whether lines have to pass between blocks, and may have asked for room there. */
  let isSqueezed = false
  /** For as long as gaps grow. */
  let sketch: Sketch | undefined
  const route = (growth: Growth, isSketch = false) => {
    const next = routeAndSpread(edges, layout, settings, growth, isSketch, sketch)
    routed = next.routed
    sketch = next.sketch
    isSqueezed ||= next.isSqueezed
    return next.hasGrown
  }
  const measure = () => {
    const extents = measureEdgeExtents(layout, routed)
    // Gaps that grew for lines stay, whatever became of the labels.
    const overlap = isSqueezed ? 0 : labelOverlapArea(routed)
    return { overlap, width: extents.right - extents.left }
  }
  /** Whether the result may stay. */
  const grow = (growth: Growth) => {
    if (!route(growth, true) && !isSqueezed) return true
    const staysAnyway = isSqueezed && !(maxWidth > 0)
    const before = staysAnyway ? undefined : measure()
    for (let repetition = 1; repetition <= MOST_REPETITIONS; repetition++) {
      layout = layoutBlockItems(items, gap)
      if (!route(repetition < MOST_REPETITIONS ? growth : 'none')) break
    }
    if (!before) return true
    const after = measure()
    const isTooWide = maxWidth > 0 && Math.ceil(after.width + 2 * padding) > maxWidth
    return (isSqueezed || after.overlap <= before.overlap - 1) && !(after.width > before.width && isTooWide)
  }
  const shrink = () => {
    sketch = undefined
    for (const item of items) {
      item.rowGaps = NO_GAPS
      item.colGaps = NO_GAPS
    }
    layout = layoutBlockItems(items, gap)
  }
  if (edges.length ** 2 > MOST_TESTS) route('none')
  else if (!grow('any')) {
    shrink()
    // Where columns have no room to grow, rows mostly do.
    if (!isSqueezed || !grow('rows')) {
      shrink()
      route('none')
    }
  }
  if (edges.length * Math.max(edges.length, layout.blocks.length) <= MOST_PLACES)
    placeEdgeLabels(routed, layout, cuts => {
      layout = stretchBlocks(items, layout, cuts, gap)
      return layout
    })
  return { routed, extents: measureEdgeExtents(layout, routed) }
}

/** Which gaps may grow. */
type Growth = 'any' | 'rows' | 'none'

function routeAndSpread(
  edges: readonly JoinedEdge[],
  layout: BlockLayout,
  { smallSize, gap, compact }: BlockSettings,
  growth: Growth,
  isSketch: boolean,
  known: Sketch | undefined,
): { routed: readonly RoutedEdge[]; hasGrown: boolean; isSqueezed: boolean; sketch: Sketch | undefined } {
  const { blocks, headings } = layout
  const isFew = edges.length * blocks.length <= MOST_TESTS
  const obstacles = isFew ? blocks : []
  // Where lines with a corner are led in any case, they needn't choose one.
  const inTheWay = new BoxRows(leadsAllBends(edges.length, blocks.length) ? [] : obstacles, areaOf)
  const {
    ways,
    squeezes,
    sketch = known,
  } = routeAll(edges, layout, smallSize, inTheWay, gap, compact, isSketch, known)
  const isSqueezed = squeezes.length > 0 || (isSketch && ways.some(({ isLed }) => isLed))
  const routed = edges.map((edge, index) => labelledEdge(edge, ways[index]!))
  const baselines = new Map<Gaps, Gaps>()
  let hasGrown = false
  const mayWiden = (upright: boolean) => growth === 'any' || (growth === 'rows' && upright)
  for (const { first, second, upright, missing } of squeezes)
    if (mayWiden(upright) && widenGridGap(first, second, upright, Math.ceil(missing), baselines))
      hasGrown = true
  for (const group of groupLabels(routed)) {
    const missing = spreadParallelLabels(group, obstacles, isFew ? headings : [])
    const upright = isUpright(group[0]!)
    const least = isSketch || group.length > 1 ? LEAST_MISSING : HARDLY_MISSING
    if (!mayWiden(upright) || missing < least || (compact && !upright)) continue
    const { start, end } = group[0]!.joined
    if (widenGridGap(start, end, upright, Math.ceil(missing), baselines)) hasGrown = true
  }
  return { routed, hasGrown, isSqueezed, sketch }
}

/** `baselines` holds what the gaps were before this run: several labels share the same new room. */
function widenGridGap(
  start: BlockItem,
  end: BlockItem,
  upright: boolean,
  amount: number,
  baselines: Map<Gaps, Gaps>,
): boolean {
  /** Of each block around the start, the one in it that holds the start. */
  const towardsStart = new Map<BlockItem, BlockItem>()
  for (let item = start; item.parent; item = item.parent) towardsStart.set(item.parent, item)
  let last = end
  while (last.parent && last.parent !== start && !towardsStart.has(last.parent)) last = last.parent
  const around = towardsStart.has(end) ? end : last.parent
  if (!around) return false
  const first = towardsStart.get(around)

  let behind: number
  const before = (item: BlockItem) => (upright ? item.row : item.col) - 1
  // Between the border of a composite and what stands in it.
  if (around === start) behind = before(last)
  else if (around === end) behind = before(first!) + (upright ? 1 : first!.span)
  else if (!first) return false
  else if (upright) {
    if (first.row === last.row) return false
    behind = Math.max(first.row, last.row) - 1
  } else {
    const [left, right] = first.col < last.col ? [first, last] : [last, first]
    if (right.col < left.col + left.span) return false
    behind = right.col - 1
  }
  const grid = around
  const key = upright ? 'rowGaps' : 'colGaps'
  const baseline = baselines.get(grid[key]) ?? grid[key]
  const wanted = (baseline.get(behind) ?? 0) + amount
  if ((grid[key].get(behind) ?? 0) >= wanted) return true
  const gaps = new Map(grid[key]).set(behind, wanted)
  grid[key] = gaps
  baselines.set(gaps, baseline)
  return true
}
