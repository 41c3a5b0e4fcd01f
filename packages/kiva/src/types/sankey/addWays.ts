// Bands that pass whole columns get a place in each, so that none runs behind a node that it has nothing to do with.
import type { BandEnd, Flow, FlowNode } from './layoutSankey.ts'

/** With more of them, a diagram is left as it is. */
const MOST_WAYS = 400
const BISECTIONS = 12
/** So much of a band may be hidden. */
const TOUCH = 1

/** Whether a node lies on a band that neither starts nor ends there. */
export function needsWays(flows: readonly Flow[], columns: readonly (readonly FlowNode[])[]): boolean {
  const passed = flows.reduce((sum, { source, target }) => sum + target.node.layer - source.node.layer - 1, 0)
  if (passed === 0 || passed > MOST_WAYS) return false
  return flows.some(flow => {
    const [first, last] = [flow.source.node.layer + 1, flow.target.node.layer]
    for (let layer = first; layer < last; layer++) {
      const middle = heightAt(flow, columns[layer]![0]?.x ?? 0)
      const half = flow.thickness / 2 - TOUCH
      if (columns[layer]!.some(({ y, height }) => middle + half > y && middle - half < y + height))
        return true
    }
    return false
  })
}

/** Splits the long bands at the columns that they pass. The stretches are flows of their own. */
export function addWays(flows: readonly Flow[], columns: readonly FlowNode[][]): Flow[] {
  const stretches: Flow[] = []
  let index = columns.reduce((sum, column) => sum + column.length, 0)
  for (const flow of flows) {
    const { value } = flow
    let from = flow.source
    const joinTo = (to: BandEnd) => {
      const stretch: Flow = { index: flow.index, value, thickness: 0, source: from, target: to, ways: [] }
      from.flow = stretch
      to.flow = stretch
      stretches.push(stretch)
    }
    for (let layer = flow.source.node.layer + 1; layer < flow.target.node.layer; layer++) {
      // Every column holds a node: its depth comes from one.
      const { x } = columns[layer]![0]!
      const way: FlowNode = {
        index: index++,
        value,
        layer,
        x,
        y: heightAt(flow, x),
        height: 0,
        reserve: 0,
        outgoing: [],
        incoming: [],
        isWay: true,
      }
      const [into, out] = [0, 1].map((): BandEnd => ({ flow, node: way, offset: 0 })) as [BandEnd, BandEnd]
      way.incoming.push(into)
      way.outgoing.push(out)
      flow.ways.push(way)
      columns[layer]!.push(way)
      joinTo(into)
      from = out
    }
    joinTo(flow.target)
  }
  return stretches
}

/** Of the middle of a band, as it would run by itself. */
function heightAt({ source, target }: Flow, x: number): number {
  const [fromX, toX] = [source.node.x, target.node.x]
  const part = (x - fromX) / (toX - fromX || 1)
  let [low, high] = [0, 1]
  for (let step = 0; step < BISECTIONS; step++) {
    const t = (low + high) / 2
    if (1.5 * t * (1 - t) + t ** 3 < part) low = t
    else high = t
  }
  const [from, to] = [source.node.y + source.offset, target.node.y + target.offset]
  return from + (to - from) * low ** 2 * (3 - 2 * low)
}
