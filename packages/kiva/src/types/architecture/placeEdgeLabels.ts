// Places edge labels on their lines, away from names and other labels. Moves services apart if there isn't enough
// space.
import type { Rect } from '../../layout/routes.ts'
import { LabelObstacles } from '../../scene/labelObstacles.ts'
import { middleOfLongestSegment, type PlacedLabel } from '../../scene/placeLabels.ts'
import {
  type CutThroughDiagram,
  movePointsPastCuts,
  placeLabelsAndMakeSpace,
} from '../../scene/placeLabelsAndMakeSpace.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { ArchitectureLayout } from './layoutArchitecture.ts'
import { groupHeaderRect, type RoutedArchitectureEdge } from './routeEdges.ts'

const LABEL_PADDING = 8
/**
 * Maximum number of comparisons between labels and edges. In larger diagrams, labels stay in the middle of their lines.
 */
const MAX_LABEL_TESTS = 500_000

export interface PlacedEdgeLabel extends PlacedLabel {
  edge: RoutedArchitectureEdge
  label: LabelBlock
}

/** Places the labels of all edges. Changes the layout and the routes if labels need more space. */
export function placeEdgeLabels(
  routedEdges: readonly RoutedArchitectureEdge[],
  layout: ArchitectureLayout,
): PlacedEdgeLabel[] {
  const labels = routedEdges.flatMap((edge): PlacedEdgeLabel[] => {
    const { label, route, edge: modelEdge } = edge
    if (label.width === 0) return []
    const narrow = function (this: PlacedEdgeLabel) {
      Object.assign(this, withSize(layout.layoutNarrowLabel(modelEdge.title)))
    }
    return [{ edge, ...withSize(label), ...middleOfLongestSegment(route), line: route, narrow }]
  })
  const createObstacles = () =>
    new LabelObstacles(
      [...serviceAndJunctionRects(layout), ...layout.groups.map(groupHeaderRect)],
      routedEdges.map(({ route }) => route),
    )
  if (labels.length > 0 && routedEdges.length * (routedEdges.length + layout.nodes.length) <= MAX_LABEL_TESTS)
    placeLabelsAndMakeSpace(
      labels,
      createObstacles(),
      () => serviceAndJunctionRects(layout),
      cuts => {
        insertSpace(layout, routedEdges, cuts)
        for (const label of labels)
          Object.assign(label, { line: label.edge.route, ...middleOfLongestSegment(label.edge.route) })
        return createObstacles()
      },
    )
  return labels
}

const withSize = (label: LabelBlock) => ({ label, w: label.width + LABEL_PADDING, h: label.height })

/** Inserts space into the layout and moves everything that has been placed. */
export function insertSpace(
  layout: ArchitectureLayout,
  routedEdges: readonly RoutedArchitectureEdge[],
  cuts: readonly CutThroughDiagram[],
): void {
  const moved = (x: number, y: number) => movePointsPastCuts(cuts, [x, y]) as [number, number]
  ;[layout.width, layout.height] = moved(layout.width, layout.height)
  for (const node of layout.nodes) [node.x, node.top] = moved(node.x, node.top)
  for (const { box } of layout.groups) {
    ;[box.left, box.top] = moved(box.left, box.top)
    ;[box.right, box.bottom] = moved(box.right, box.bottom)
  }
  for (const edge of routedEdges) {
    edge.route = movePointsPastCuts(cuts, edge.route)
    for (const port of edge.ports) [port.x, port.y] = moved(port.x, port.y)
  }
}

/** Returns the areas of all services, including their names. Junctions are single points. */
export const serviceAndJunctionRects = ({ nodes, iconSize }: ArchitectureLayout): Rect[] =>
  nodes.map(({ x, top, w, h, isJunction }) =>
    isJunction ? [x, top + iconSize / 2, x, top + iconSize / 2] : [x - w / 2, top, x + w / 2, top + h],
  )
