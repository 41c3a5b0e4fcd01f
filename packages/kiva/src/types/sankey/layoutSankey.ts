// Puts nodes into columns, as high as what flows through them, and moves them until the bands run as level as
// possible.
import { addWays, needsWays } from './addWays.ts'
import { columnsOf, type SankeyAlignment } from './columns.ts'
import type { SankeyModel } from './model.ts'

export interface FlowNode {
  index: number
  outgoing: BandEnd[]
  incoming: BandEnd[]
  /** The larger one of what comes and what goes. */
  value: number
  /** The column, from 0. */
  layer: number
  x: number
  y: number
  height: number
  /** Kept free above and below, so that the label of a low node has room. Less than nothing where bands may come near. */
  reserve: number
  /** Nobody sees it: a band passes its column there. */
  isWay?: boolean
}

export interface Flow {
  index: number
  value: number
  thickness: number
  source: BandEnd
  target: BandEnd
  /** Where it passes the columns between its ends, if that was asked for. */
  ways: FlowNode[]
}

/** Where a band meets a node. */
export interface BandEnd {
  flow: Flow
  node: FlowNode
  /** From the top of the node to the middle of the band. */
  offset: number
}

interface SankeyArea {
  width: number
  height: number
  nodeWidth: number
  nodePadding: number
  /** Labels are as small as the fullest column needs. */
  labelHeightFor(mostInColumn: number): number
  alignment: SankeyAlignment
}

export interface SankeyLayout {
  nodes: FlowNode[]
  flows: Flow[]
  columns: readonly (readonly FlowNode[])[]
  /** How many nodes the fullest column holds. */
  mostInColumn: number
}

const ROUNDS = 6
/** Where bands got places of their own. */
const MORE_ROUNDS = 2
const COOLING = 0.99

export function layoutSankey(model: SankeyModel, area: SankeyArea): SankeyLayout {
  const { nodes, flows } = flowGraph(model)
  const columns = columnsOf(model, nodes, area.alignment)
  spreadColumns(columns, area)
  const mostInColumn = columns.reduce((most, column) => Math.max(most, column.length), 0)
  const labelHeight = area.labelHeightFor(mostInColumn)

  let gap = gapFor(columns, area)
  sizeNodes(flows, columns, area.height, gap, labelHeight)
  for (const column of columns) placeColumn(column, area.height, gap)
  settle(columns, area.height, gap, ROUNDS)
  if (needsWays(flows, columns)) {
    const stretches = addWays(flows, columns)
    gap = gapFor(columns, area)
    sizeNodes([...flows, ...stretches], columns, area.height, gap, labelHeight)
    for (const column of columns) {
      column.sort(byPlace)
      separate(column, area.height, gap)
    }
    settle(columns, area.height, gap, MORE_ROUNDS)
  }
  return { nodes, flows, columns, mostInColumn }
}

/** Nothing else in a layout changes with its width. */
export function spreadColumns(
  columns: SankeyLayout['columns'],
  { width, nodeWidth }: Pick<SankeyArea, 'width' | 'nodeWidth'>,
): void {
  const spacing = columns.length > 1 ? (width - nodeWidth) / (columns.length - 1) : 0
  for (const [layer, column] of columns.entries()) for (const node of column) node.x = layer * spacing
}

/** Half of the height is for what flows, however many nodes there are. */
function gapFor(columns: readonly FlowNode[][], { height, nodePadding }: SankeyArea): number {
  const most = columns.reduce((most, column) => Math.max(most, gapsIn(column, 1)), 1)
  return Math.min(nodePadding, height / 2 / most)
}

/** Moves the nodes until the bands run as level as possible. */
function settle(columns: readonly FlowNode[][], height: number, gap: number, rounds: number): void {
  const nodes = columns.flat()
  alignBands(nodes)
  for (let round = 0; round < rounds; round++) {
    const force = COOLING ** round
    for (const column of columns.slice(0, -1).reverse()) relax(column, 'outgoing', force, height, gap)
    for (const column of columns.slice(1)) relax(column, 'incoming', force, height, gap)
  }
  alignBands(nodes)
}

/** A sum of more than a number holds would leave no measure for the others. */
const finiteOrZero = (value: number) => (Number.isFinite(value) ? value : 0)

function flowGraph(model: SankeyModel): { nodes: FlowNode[]; flows: Flow[] } {
  const nodes = model.nodes.map(({ index }): FlowNode => {
    const links = { outgoing: [], incoming: [] }
    return { index, ...links, value: 0, layer: 0, x: 0, y: 0, height: 0, reserve: 0 }
  })
  const flows = model.links.map((link, index): Flow => {
    const value = Math.max(0, finiteOrZero(link.value))
    const flow = { index, value, thickness: 0, ways: [] as FlowNode[] } as Flow
    flow.source = { flow, node: nodes[link.source.index]!, offset: 0 }
    flow.target = { flow, node: nodes[link.target.index]!, offset: 0 }
    flow.source.node.outgoing.push(flow.source)
    flow.target.node.incoming.push(flow.target)
    return flow
  })
  const total = (ends: readonly BandEnd[]) => ends.reduce((sum, { flow }) => sum + flow.value, 0)
  for (const node of nodes) node.value = finiteOrZero(Math.max(total(node.incoming), total(node.outgoing)))
  return { nodes, flows }
}

function sizeNodes(
  flows: readonly Flow[],
  columns: readonly FlowNode[][],
  height: number,
  gap: number,
  labelHeight: number,
): void {
  const largest = flows.reduce((most, { value }) => Math.max(most, value), 0)
  const weightOf = (value: number) => (largest > 0 ? value / largest : 0)
  let scale = Infinity
  for (const column of columns) {
    const weight = column.reduce((sum, { value }) => sum + weightOf(value), 0)
    if (weight > 0) scale = Math.min(scale, (height - gapsIn(column, gap)) / weight)
  }
  if (scale === Infinity) scale = 0

  let room = Math.max(0, labelHeight - gap)
  const fits = (factor: number) =>
    columns.every(column => {
      const roomOf = ({ value, isWay }: FlowNode) => Math.max(weightOf(value) * factor, isWay ? 0 : room)
      const heights = column.reduce((sum, node) => sum + roomOf(node), 0)
      return gapsIn(column, gap) + heights <= height + 1e-6
    })
  if (room > 0 && !fits(scale)) {
    if (fits(0)) scale = largestFitting(scale, fits)
    else room = 0
  }
  for (const flow of flows) flow.thickness = weightOf(flow.value) * scale
  for (const column of columns)
    for (const node of column) {
      node.height = weightOf(node.value) * scale
      node.reserve = node.isWay ? -nearer(gap) : Math.max(0, room - node.height) / 2
    }
}

/** Bands that only pass need less room than nodes. */
const nearer = (gap: number) => 0.4 * gap

function gapsIn(column: readonly FlowNode[], gap: number): number {
  const ways = column.reduce((count, { isWay }) => count + (isWay ? 1 : 0), 0)
  return (column.length - 1) * gap - 2 * nearer(gap) * Math.max(0, ways - 1)
}

function largestFitting(most: number, fits: (factor: number) => boolean): number {
  let [low, high] = [0, most]
  for (let halving = 0; halving < 40; halving++) {
    const middle = (low + high) / 2
    if (fits(middle)) low = middle
    else high = middle
  }
  return low
}

/** In its order, with the room that is left shared out between the nodes. */
function placeColumn(column: readonly FlowNode[], height: number, gap: number): void {
  let cursor = 0
  for (const node of column) {
    node.y = cursor + node.reserve
    cursor = node.y + node.height + node.reserve + gap
  }
  const free = (height - cursor + gap) / (column.length + 1)
  for (const [place, node] of column.entries()) node.y += free * (place + 1)
}

const centreOf = ({ y, height }: FlowNode) => y + height / 2

const byPlace = (a: FlowNode, b: FlowNode) => centreOf(a) - centreOf(b) || a.index - b.index
const byTarget = ({ flow: a }: BandEnd, { flow: b }: BandEnd) =>
  centreOf(a.target.node) - centreOf(b.target.node) || a.index - b.index
const bySource = ({ flow: a }: BandEnd, { flow: b }: BandEnd) =>
  centreOf(a.source.node) - centreOf(b.source.node) || a.index - b.index

/** Most lists are in order already: the nodes move less from round to round. */
function putInOrder<T>(list: T[], order: (a: T, b: T) => number): void {
  for (let at = 1; at < list.length; at++)
    if (order(list[at - 1]!, list[at]!) > 0) {
      list.sort(order)
      return
    }
}

/** Stacks the bands of a side in the order of the nodes that they lead to. */
function stackBands(ends: BandEnd[], order: typeof byTarget): void {
  putInOrder(ends, order)
  let top = 0
  for (const end of ends) {
    const { thickness } = end.flow
    end.offset = top + thickness / 2
    top += thickness
  }
}

function alignBands(nodes: readonly FlowNode[]): void {
  for (const node of nodes) {
    stackBands(node.outgoing, byTarget)
    stackBands(node.incoming, bySource)
  }
}

/** Moves each node of a column towards where its bands of one side would run level. */
function relax(
  column: FlowNode[],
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
    let wanted = 0
    let middles = 0
    for (const { flow, offset } of ends) {
      const far = isOutgoing ? flow.target : flow.source
      total += flow.thickness
      wanted += flow.thickness * (far.node.y + far.offset - offset)
      middles += centreOf(far.node)
    }
    const level = total > 0 ? wanted / total : middles / ends.length - node.height / 2
    node.y += (level - node.y) * force
  }
  putInOrder(column, byPlace)
  separate(column, height, gap)
}

function separate(column: readonly FlowNode[], height: number, gap: number): void {
  let cursor = 0
  for (const node of column) {
    node.y = Math.max(node.y, cursor + node.reserve, 0)
    cursor = node.y + node.height + node.reserve + gap
  }
  let limit = height
  for (const node of column.slice().reverse()) {
    node.y = Math.min(node.y, limit - node.height - node.reserve, height - node.height)
    limit = node.y - node.reserve - gap
  }
}
