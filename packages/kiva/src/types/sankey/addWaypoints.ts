// Adds waypoints to bands that pass other columns, so that the bands don't run behind unrelated nodes.
import type { SankeyFlow, SankeyFlowEnd, SankeyFlowNode } from './layoutSankey.ts'

/** If a diagram would need more waypoints, it is drawn without them. */
const MAX_WAYPOINTS = 400
const BISECTIONS = 12
/** A node only counts as hiding a band if it covers more than this many pixels of the band's thickness. */
const MAX_HIDDEN_THICKNESS = 1

/** Whether any band runs behind a node that isn't its source or target. */
export function needsWaypoints(
  flows: readonly SankeyFlow[],
  columns: readonly (readonly SankeyFlowNode[])[],
): boolean {
  const passedColumns = flows.reduce(
    (sum, { source, target }) => sum + target.node.layer - source.node.layer - 1,
    0,
  )
  if (passedColumns === 0 || passedColumns > MAX_WAYPOINTS) return false
  return flows.some(flow => {
    const [first, last] = [flow.source.node.layer + 1, flow.target.node.layer]
    for (let layer = first; layer < last; layer++) {
      const bandY = bandCenterY(flow, columns[layer]![0]?.x ?? 0)
      const halfThickness = flow.thickness / 2 - MAX_HIDDEN_THICKNESS
      if (
        columns[layer]!.some(
          ({ y, height }) => bandY + halfThickness > y && bandY - halfThickness < y + height,
        )
      )
        return true
    }
    return false
  })
}

/** Splits long bands at the columns that they pass. Returns the segments, which are flows themselves. */
export function addWaypoints(
  flows: readonly SankeyFlow[],
  columns: readonly SankeyFlowNode[][],
): SankeyFlow[] {
  const segments: SankeyFlow[] = []
  let index = columns.reduce((sum, column) => sum + column.length, 0)
  for (const flow of flows) {
    const { value } = flow
    let from = flow.source
    const addSegmentTo = (to: SankeyFlowEnd) => {
      const segment: SankeyFlow = {
        index: flow.index,
        value,
        thickness: 0,
        source: from,
        target: to,
        waypoints: [],
      }
      from.flow = segment
      to.flow = segment
      segments.push(segment)
    }
    for (let layer = flow.source.node.layer + 1; layer < flow.target.node.layer; layer++) {
      // Every column contains at least one node, so the first one always exists.
      const { x } = columns[layer]![0]!
      const waypoint: SankeyFlowNode = {
        index: index++,
        value,
        layer,
        x,
        y: bandCenterY(flow, x),
        height: 0,
        margin: 0,
        outgoing: [],
        incoming: [],
        isWaypoint: true,
      }
      const [incomingEnd, outgoingEnd] = [0, 1].map(
        (): SankeyFlowEnd => ({ flow, node: waypoint, offset: 0 }),
      ) as [SankeyFlowEnd, SankeyFlowEnd]
      waypoint.incoming.push(incomingEnd)
      waypoint.outgoing.push(outgoingEnd)
      flow.waypoints.push(waypoint)
      columns[layer]!.push(waypoint)
      addSegmentTo(incomingEnd)
      from = outgoingEnd
    }
    addSegmentTo(flow.target)
  }
  return segments
}

/**
 * Returns the y coordinate of the middle of a band at `x`, if the band has no waypoints. The band is a cubic curve, and
 * its control points are halfway between its ends. `t` is the position on the curve, from 0 to 1.
 */
function bandCenterY({ source, target }: SankeyFlow, x: number): number {
  const [fromX, toX] = [source.node.x, target.node.x]
  const fraction = (x - fromX) / (toX - fromX || 1)
  let [low, high] = [0, 1]
  for (let step = 0; step < BISECTIONS; step++) {
    const t = (low + high) / 2
    if (1.5 * t * (1 - t) + t ** 3 < fraction) low = t
    else high = t
  }
  const [from, to] = [source.node.y + source.offset, target.node.y + target.offset]
  return from + (to - from) * low ** 2 * (3 - 2 * low)
}
