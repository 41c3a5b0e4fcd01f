// Puts nodes into columns, as high as what flows through them, and moves them until the bands run as level as
// possible.
import { columnsOf, type SankeyAlignment } from './columns.ts'
import type { SankeyModel } from './model.ts'

export interface FlowNode {
  index: number
  outgoing: Flow[]
  incoming: Flow[]
  /** The larger one of what comes and what goes. */
  value: number
  /** The column, from 0. */
  layer: number
  x: number
  y: number
  height: number
  /** Kept free above and below, so that the label of a low node has room. */
  reserve: number
}

export interface Flow {
  source: FlowNode
  target: FlowNode
  value: number
  thickness: number
  /** From the top of the node to the middle of the band. */
  sourceOffset: number
  targetOffset: number
}

export interface SankeyArea {
  width: number
  height: number
  nodeWidth: number
  nodePadding: number
  labelHeight: number
  alignment: SankeyAlignment
}

export interface SankeyLayout {
  nodes: FlowNode[]
  flows: Flow[]
  /** How many nodes the fullest column holds. */
  mostInColumn: number
}

const ROUNDS = 6
const COOLING = 0.99

export function layoutSankey(model: SankeyModel, area: SankeyArea): SankeyLayout {
  const { nodes, flows } = flowGraph(model)
  const columns = columnsOf(model, nodes, area.alignment)
  const spacing = columns.length > 1 ? (area.width - area.nodeWidth) / (columns.length - 1) : 0
  for (const node of nodes) node.x = node.layer * spacing
  const mostInColumn = columns.reduce((most, column) => Math.max(most, column.length), 0)
  // Half of the height is for what flows, however many nodes there are.
  const gap = Math.min(area.nodePadding, area.height / 2 / Math.max(1, mostInColumn - 1))

  sizeNodes(nodes, flows, columns, area, gap)
  for (const column of columns) placeColumn(column, area.height, gap)
  alignBands(nodes)
  for (let round = 0; round < ROUNDS; round++) {
    const force = COOLING ** round
    for (const column of columns.slice(0, -1).reverse()) relax(column, OUTGOING, force, area.height, gap)
    alignBands(nodes)
    for (const column of columns.slice(1)) relax(column, INCOMING, force, area.height, gap)
    alignBands(nodes)
  }
  return { nodes, flows, mostInColumn }
}

/** A sum of more than a number holds would leave no measure for the others. */
const finiteOrZero = (value: number) => (Number.isFinite(value) ? value : 0)

function flowGraph(model: SankeyModel): { nodes: FlowNode[]; flows: Flow[] } {
  const nodes = model.nodes.map(({ index }): FlowNode => {
    const links = { outgoing: [], incoming: [] }
    return { index, ...links, value: 0, layer: 0, x: 0, y: 0, height: 0, reserve: 0 }
  })
  const flows = model.links.map((link): Flow => {
    const source = nodes[link.source.index]!
    const target = nodes[link.target.index]!
    const value = Math.max(0, finiteOrZero(link.value))
    const flow = { source, target, value, thickness: 0, sourceOffset: 0, targetOffset: 0 }
    source.outgoing.push(flow)
    target.incoming.push(flow)
    return flow
  })
  const total = (links: readonly Flow[]) => links.reduce((sum, { value }) => sum + value, 0)
  for (const node of nodes) node.value = finiteOrZero(Math.max(total(node.incoming), total(node.outgoing)))
  return { nodes, flows }
}

function sizeNodes(
  nodes: readonly FlowNode[],
  flows: readonly Flow[],
  columns: readonly FlowNode[][],
  { height, labelHeight }: SankeyArea,
  gap: number,
): void {
  const largest = flows.reduce((most, { value }) => Math.max(most, value), 0)
  const weightOf = (value: number) => (largest > 0 ? value / largest : 0)
  let scale = Infinity
  for (const column of columns) {
    const weight = column.reduce((sum, { value }) => sum + weightOf(value), 0)
    if (weight > 0) scale = Math.min(scale, (height - (column.length - 1) * gap) / weight)
  }
  if (scale === Infinity) scale = 0

  let room = Math.max(0, labelHeight - gap)
  const fits = (factor: number) =>
    columns.every(column => {
      const heights = column.reduce((sum, { value }) => sum + Math.max(weightOf(value) * factor, room), 0)
      return (column.length - 1) * gap + heights <= height + 1e-6
    })
  if (room > 0 && !fits(scale)) {
    if (fits(0)) scale = largestFitting(scale, fits)
    else room = 0
  }
  for (const flow of flows) flow.thickness = weightOf(flow.value) * scale
  for (const node of nodes) {
    node.height = weightOf(node.value) * scale
    node.reserve = Math.max(0, room - node.height) / 2
  }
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

/** One side of a node: its links there, and what they call both of their ends. */
const OUTGOING = { links: 'outgoing', other: 'target', own: 'sourceOffset', far: 'targetOffset' } as const
const INCOMING = { links: 'incoming', other: 'source', own: 'targetOffset', far: 'sourceOffset' } as const
type Side = typeof OUTGOING | typeof INCOMING

/** Stacks the bands of a side in the order of the nodes that they lead to. */
function stackBands(node: FlowNode, { links, other, own }: Side): void {
  let top = 0
  for (const flow of [...node[links]].sort((a, b) => centreOf(a[other]) - centreOf(b[other]))) {
    flow[own] = top + flow.thickness / 2
    top += flow.thickness
  }
}

function alignBands(nodes: readonly FlowNode[]): void {
  for (const node of nodes) {
    stackBands(node, OUTGOING)
    stackBands(node, INCOMING)
  }
}

/** Moves each node of a column towards where its bands would run level. */
function relax(column: FlowNode[], side: Side, force: number, height: number, gap: number): void {
  for (const node of column) {
    const flows = node[side.links]
    if (flows.length === 0) continue
    stackBands(node, side)
    let total = 0
    let wanted = 0
    for (const flow of flows) {
      total += flow.thickness
      wanted += flow.thickness * (flow[side.other].y + flow[side.far] - flow[side.own])
    }
    const level =
      total > 0
        ? wanted / total
        : flows.reduce((sum, flow) => sum + centreOf(flow[side.other]), 0) / flows.length - node.height / 2
    node.y += (level - node.y) * force
  }
  column.sort((a, b) => centreOf(a) - centreOf(b) || a.index - b.index)
  separate(column, height, gap)
}

function separate(column: readonly FlowNode[], height: number, gap: number): void {
  let cursor = 0
  for (const node of column) {
    node.y = Math.max(node.y, cursor + node.reserve)
    cursor = node.y + node.height + node.reserve + gap
  }
  let limit = height
  for (const node of column.slice().reverse()) {
    node.y = Math.min(node.y, limit - node.height - node.reserve)
    limit = node.y - node.reserve - gap
  }
}
