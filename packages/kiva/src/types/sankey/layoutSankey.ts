// Lays out a Sankey diagram. Nodes are in columns, and their height represents the amount that flows through them. They
// are moved until the bands between them are as horizontal as possible.
import { addWaypoints, needsWaypoints } from './addWaypoints.ts'
import { assignColumns, type SankeyAlignment } from './assignColumns.ts'
import type { SankeyModel } from './sankeyModel.ts'

export interface SankeyFlowNode {
  index: number
  outgoing: SankeyFlowEnd[]
  incoming: SankeyFlowEnd[]
  /** The sum of the incoming flows or the sum of the outgoing flows, whichever is larger. */
  value: number
  /** Index of the column. */
  layer: number
  x: number
  y: number
  height: number
  /**
   * Free space above and below the node, for a label that is higher than the node. Negative for waypoints, because
   * bands can be closer to each other than nodes.
   */
  margin: number
  /** True for an invisible node that marks where a band passes a column. */
  isWaypoint?: boolean
}

export interface SankeyFlow {
  index: number
  value: number
  thickness: number
  source: SankeyFlowEnd
  target: SankeyFlowEnd
  /** Where the band passes the columns between its ends. Empty if the layout needs no waypoints. */
  waypoints: SankeyFlowNode[]
}

/** The end of a band at a node. */
export interface SankeyFlowEnd {
  flow: SankeyFlow
  node: SankeyFlowNode
  /** Distance from the top of the node to the middle of the band. */
  offset: number
}

interface SankeyLayoutOptions {
  width: number
  height: number
  nodeWidth: number
  nodePadding: number
  /** Labels are smaller if a column contains many nodes. */
  labelHeightFor(maxNodesPerColumn: number): number
  alignment: SankeyAlignment
}

export interface SankeyLayout {
  nodes: SankeyFlowNode[]
  flows: SankeyFlow[]
  columns: readonly (readonly SankeyFlowNode[])[]
  /** Number of nodes in the column with the most nodes. */
  maxNodesPerColumn: number
}

const ROUND_COUNT = 6
const ROUNDS_AFTER_WAYPOINTS = 2
const FORCE_DECAY = 0.99

export function layoutSankey(model: SankeyModel, options: SankeyLayoutOptions): SankeyLayout {
  const { nodes, flows } = createFlowGraph(model)
  const columns = assignColumns(model, nodes, options.alignment)
  spreadColumns(columns, options)
  const maxNodesPerColumn = columns.reduce((max, column) => Math.max(max, column.length), 0)
  const labelHeight = options.labelHeightFor(maxNodesPerColumn)

  let gap = nodeGap(columns, options)
  sizeNodes(flows, columns, options.height, gap, labelHeight)
  for (const column of columns) placeColumn(column, options.height, gap)
  relaxColumns(columns, options.height, gap, ROUND_COUNT)
  if (needsWaypoints(flows, columns)) {
    const segments = addWaypoints(flows, columns)
    gap = nodeGap(columns, options)
    sizeNodes([...flows, ...segments], columns, options.height, gap, labelHeight)
    for (const column of columns) {
      column.sort(byPosition)
      separateNodes(column, options.height, gap)
    }
    relaxColumns(columns, options.height, gap, ROUNDS_AFTER_WAYPOINTS)
  }
  return { nodes, flows, columns, maxNodesPerColumn }
}

/** Sets the x coordinates of all nodes. This is the only part of a layout that depends on the width. */
export function spreadColumns(
  columns: SankeyLayout['columns'],
  { width, nodeWidth }: Pick<SankeyLayoutOptions, 'width' | 'nodeWidth'>,
): void {
  const spacing = columns.length > 1 ? (width - nodeWidth) / (columns.length - 1) : 0
  for (const [layer, column] of columns.entries()) for (const node of column) node.x = layer * spacing
}

/**
 * Returns the gap between the nodes of a column. All gaps together take at most half of the height, to leave enough
 * space for the flows.
 */
function nodeGap(columns: readonly SankeyFlowNode[][], { height, nodePadding }: SankeyLayoutOptions): number {
  const maxGaps = columns.reduce((max, column) => Math.max(max, totalGap(column, 1)), 1)
  return Math.min(nodePadding, height / 2 / maxGaps)
}

/** Moves the nodes until the bands are as horizontal as possible. */
function relaxColumns(
  columns: readonly SankeyFlowNode[][],
  height: number,
  gap: number,
  roundCount: number,
): void {
  const nodes = columns.flat()
  alignBands(nodes)
  for (let round = 0; round < roundCount; round++) {
    const force = FORCE_DECAY ** round
    for (const column of columns.slice(0, -1).reverse()) relaxColumn(column, 'outgoing', force, height, gap)
    for (const column of columns.slice(1)) relaxColumn(column, 'incoming', force, height, gap)
  }
  alignBands(nodes)
}

/**
 * Very large values can add up to Infinity. Such a sum counts as 0, because all other flows would have no height
 * otherwise.
 */
const finiteOrZero = (value: number) => (Number.isFinite(value) ? value : 0)

function createFlowGraph(model: SankeyModel): { nodes: SankeyFlowNode[]; flows: SankeyFlow[] } {
  const nodes = model.nodes.map(({ index }): SankeyFlowNode => {
    const links = { outgoing: [], incoming: [] }
    return { index, ...links, value: 0, layer: 0, x: 0, y: 0, height: 0, margin: 0 }
  })
  const flows = model.links.map((link, index): SankeyFlow => {
    const value = Math.max(0, finiteOrZero(link.value))
    const flow = { index, value, thickness: 0, waypoints: [] as SankeyFlowNode[] } as SankeyFlow
    flow.source = { flow, node: nodes[link.source.index]!, offset: 0 }
    flow.target = { flow, node: nodes[link.target.index]!, offset: 0 }
    flow.source.node.outgoing.push(flow.source)
    flow.target.node.incoming.push(flow.target)
    return flow
  })
  const total = (ends: readonly SankeyFlowEnd[]) => ends.reduce((sum, { flow }) => sum + flow.value, 0)
  for (const node of nodes) node.value = finiteOrZero(Math.max(total(node.incoming), total(node.outgoing)))
  return { nodes, flows }
}

function sizeNodes(
  flows: readonly SankeyFlow[],
  columns: readonly SankeyFlowNode[][],
  height: number,
  gap: number,
  labelHeight: number,
): void {
  const largest = flows.reduce((max, { value }) => Math.max(max, value), 0)
  const weightOf = (value: number) => (largest > 0 ? value / largest : 0)
  let scale = Infinity
  for (const column of columns) {
    const weight = column.reduce((sum, { value }) => sum + weightOf(value), 0)
    if (weight > 0) scale = Math.min(scale, (height - totalGap(column, gap)) / weight)
  }
  if (scale === Infinity) scale = 0

  let labelSpace = Math.max(0, labelHeight - gap)
  const fitsAtScale = (testedScale: number) =>
    columns.every(column => {
      const neededHeight = ({ value, isWaypoint }: SankeyFlowNode) =>
        Math.max(weightOf(value) * testedScale, isWaypoint ? 0 : labelSpace)
      const heights = column.reduce((sum, node) => sum + neededHeight(node), 0)
      return totalGap(column, gap) + heights <= height + 1e-6
    })
  if (labelSpace > 0 && !fitsAtScale(scale)) {
    if (fitsAtScale(0)) scale = findLargestScale(scale, fitsAtScale)
    else labelSpace = 0
  }
  for (const flow of flows) flow.thickness = weightOf(flow.value) * scale
  for (const column of columns)
    for (const node of column) {
      node.height = weightOf(node.value) * scale
      node.margin = node.isWaypoint ? -waypointGapReduction(gap) : Math.max(0, labelSpace - node.height) / 2
    }
}

/** Returns how much smaller the gaps above and below a waypoint are than those of a node. */
const waypointGapReduction = (gap: number) => 0.4 * gap

function totalGap(column: readonly SankeyFlowNode[], gap: number): number {
  const waypointCount = column.reduce((count, { isWaypoint }) => count + (isWaypoint ? 1 : 0), 0)
  return (column.length - 1) * gap - 2 * waypointGapReduction(gap) * Math.max(0, waypointCount - 1)
}

function findLargestScale(max: number, fitsAtScale: (factor: number) => boolean): number {
  let [low, high] = [0, max]
  for (let halving = 0; halving < 40; halving++) {
    const middle = (low + high) / 2
    if (fitsAtScale(middle)) low = middle
    else high = middle
  }
  return low
}

/** Places the nodes in their current order, and distributes the free space evenly between them. */
function placeColumn(column: readonly SankeyFlowNode[], height: number, gap: number): void {
  let nextTop = 0
  for (const node of column) {
    node.y = nextTop + node.margin
    nextTop = node.y + node.height + node.margin + gap
  }
  const freeSpace = (height - nextTop + gap) / (column.length + 1)
  for (const [index, node] of column.entries()) node.y += freeSpace * (index + 1)
}

const centerOf = ({ y, height }: SankeyFlowNode) => y + height / 2

const byPosition = (a: SankeyFlowNode, b: SankeyFlowNode) => centerOf(a) - centerOf(b) || a.index - b.index
const byTarget = ({ flow: a }: SankeyFlowEnd, { flow: b }: SankeyFlowEnd) =>
  centerOf(a.target.node) - centerOf(b.target.node) || a.index - b.index
const bySource = ({ flow: a }: SankeyFlowEnd, { flow: b }: SankeyFlowEnd) =>
  centerOf(a.source.node) - centerOf(b.source.node) || a.index - b.index

/** Sorts a list unless it is already sorted. Most lists are, because the nodes move less in each round. */
function sortIfNeeded<T>(list: T[], compare: (a: T, b: T) => number): void {
  for (let at = 1; at < list.length; at++)
    if (compare(list[at - 1]!, list[at]!) > 0) {
      list.sort(compare)
      return
    }
}

/**
 * Places the bands on one side of a node below each other. They have the same order as the nodes at their other ends.
 */
function stackBands(ends: SankeyFlowEnd[], compare: typeof byTarget): void {
  sortIfNeeded(ends, compare)
  let top = 0
  for (const end of ends) {
    const { thickness } = end.flow
    end.offset = top + thickness / 2
    top += thickness
  }
}

function alignBands(nodes: readonly SankeyFlowNode[]): void {
  for (const node of nodes) {
    stackBands(node.outgoing, byTarget)
    stackBands(node.incoming, bySource)
  }
}

/** Moves each node of a column towards the position where its bands on one side would be horizontal. */
function relaxColumn(
  column: SankeyFlowNode[],
  side: 'outgoing' | 'incoming',
  force: number,
  height: number,
  gap: number,
): void {
  const isOutgoing = side === 'outgoing'
  for (const node of column) {
    const ends = node[side]
    if (ends.length === 0) continue
    stackBands(ends, isOutgoing ? byTarget : bySource)
    let total = 0
    let weightedPositions = 0
    let centerSum = 0
    for (const { flow, offset } of ends) {
      const otherEnd = isOutgoing ? flow.target : flow.source
      total += flow.thickness
      weightedPositions += flow.thickness * (otherEnd.node.y + otherEnd.offset - offset)
      centerSum += centerOf(otherEnd.node)
    }
    const levelY = total > 0 ? weightedPositions / total : centerSum / ends.length - node.height / 2
    node.y += (levelY - node.y) * force
  }
  sortIfNeeded(column, byPosition)
  separateNodes(column, height, gap)
}

function separateNodes(column: readonly SankeyFlowNode[], height: number, gap: number): void {
  let nextTop = 0
  for (const node of column) {
    node.y = Math.max(node.y, nextTop + node.margin, 0)
    nextTop = node.y + node.height + node.margin + gap
  }
  let limit = height
  for (const node of column.slice().reverse()) {
    node.y = Math.min(node.y, limit - node.height - node.margin, height - node.height)
    limit = node.y - node.margin - gap
  }
}
