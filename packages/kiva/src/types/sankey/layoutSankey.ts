// Puts nodes into columns, as high as what flows through them, and moves them until the bands run as level as
// possible.
import { addWaypoints, needsWaypoints } from './addWaypoints.ts'
import { assignColumns, type SankeyAlignment } from './assignColumns.ts'
import type { SankeyModel } from './model.ts'

export interface SankeyFlowNode {
  index: number
  outgoing: SankeyFlowEnd[]
  incoming: SankeyFlowEnd[]
  /** The larger one of what comes and what goes. */
  value: number
  /** The column, from 0. */
  layer: number
  x: number
  y: number
  height: number
  /** Kept free above and below, so that the label of a low node has room. Less than nothing where bands may come near. */
  margin: number
  /** Nobody sees it: a band passes its column there. */
  isWaypoint?: boolean
}

export interface SankeyFlow {
  index: number
  value: number
  thickness: number
  source: SankeyFlowEnd
  target: SankeyFlowEnd
  /** Where it passes the columns between its ends, if that was asked for. */
  waypoints: SankeyFlowNode[]
}

/** Where a band meets a node. */
export interface SankeyFlowEnd {
  flow: SankeyFlow
  node: SankeyFlowNode
  /** From the top of the node to the middle of the band. */
  offset: number
}

interface SankeyLayoutOptions {
  width: number
  height: number
  nodeWidth: number
  nodePadding: number
  /** Labels are as small as the fullest column needs. */
  labelHeightFor(maxNodesPerColumn: number): number
  alignment: SankeyAlignment
}

export interface SankeyLayout {
  nodes: SankeyFlowNode[]
  flows: SankeyFlow[]
  columns: readonly (readonly SankeyFlowNode[])[]
  /** How many nodes the fullest column holds. */
  maxNodesPerColumn: number
}

const ROUND_COUNT = 6
/** Where bands got places of their own. */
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

/** Nothing else in a layout changes with its width. */
export function spreadColumns(
  columns: SankeyLayout['columns'],
  { width, nodeWidth }: Pick<SankeyLayoutOptions, 'width' | 'nodeWidth'>,
): void {
  const spacing = columns.length > 1 ? (width - nodeWidth) / (columns.length - 1) : 0
  for (const [layer, column] of columns.entries()) for (const node of column) node.x = layer * spacing
}

/** Half of the height is for what flows, however many nodes there are. */
function nodeGap(columns: readonly SankeyFlowNode[][], { height, nodePadding }: SankeyLayoutOptions): number {
  const maxGaps = columns.reduce((most, column) => Math.max(most, totalGap(column, 1)), 1)
  return Math.min(nodePadding, height / 2 / maxGaps)
}

/** Moves the nodes until the bands run as level as possible. */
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

/** A sum of more than a number holds would leave no measure for the others. */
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

/** Bands that only pass need less room than nodes. */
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

/** In its order, with the room that is left shared out between the nodes. */
function placeColumn(column: readonly SankeyFlowNode[], height: number, gap: number): void {
  let cursor = 0
  for (const node of column) {
    node.y = cursor + node.margin
    cursor = node.y + node.height + node.margin + gap
  }
  const freeSpace = (height - cursor + gap) / (column.length + 1)
  for (const [index, node] of column.entries()) node.y += freeSpace * (index + 1)
}

const centreOf = ({ y, height }: SankeyFlowNode) => y + height / 2

const byPosition = (a: SankeyFlowNode, b: SankeyFlowNode) => centreOf(a) - centreOf(b) || a.index - b.index
const byTarget = ({ flow: a }: SankeyFlowEnd, { flow: b }: SankeyFlowEnd) =>
  centreOf(a.target.node) - centreOf(b.target.node) || a.index - b.index
const bySource = ({ flow: a }: SankeyFlowEnd, { flow: b }: SankeyFlowEnd) =>
  centreOf(a.source.node) - centreOf(b.source.node) || a.index - b.index

/** Most lists are in order already: the nodes move less from round to round. */
function sortIfNeeded<T>(list: T[], compare: (a: T, b: T) => number): void {
  for (let at = 1; at < list.length; at++)
    if (compare(list[at - 1]!, list[at]!) > 0) {
      list.sort(compare)
      return
    }
}

/** Stacks the bands of a side in the order of the nodes that they lead to. */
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

/** Moves each node of a column towards where its bands of one side would run level. */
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
    let centreSum = 0
    for (const { flow, offset } of ends) {
      const otherEnd = isOutgoing ? flow.target : flow.source
      total += flow.thickness
      weightedPositions += flow.thickness * (otherEnd.node.y + otherEnd.offset - offset)
      centreSum += centreOf(otherEnd.node)
    }
    const levelY = total > 0 ? weightedPositions / total : centreSum / ends.length - node.height / 2
    node.y += (levelY - node.y) * force
  }
  sortIfNeeded(column, byPosition)
  separateNodes(column, height, gap)
}

function separateNodes(column: readonly SankeyFlowNode[], height: number, gap: number): void {
  let cursor = 0
  for (const node of column) {
    node.y = Math.max(node.y, cursor + node.margin, 0)
    cursor = node.y + node.height + node.margin + gap
  }
  let limit = height
  for (const node of column.slice().reverse()) {
    node.y = Math.min(node.y, limit - node.height - node.margin, height - node.height)
    limit = node.y - node.margin - gap
  }
}
