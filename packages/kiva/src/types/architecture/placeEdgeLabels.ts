// Puts the labels of edges on their lines, off all names and each other, and moves services apart where there is no room.
import type { Area } from '../../layout/ways.ts'
import { LabelGround } from '../../scene/labelGround.ts'
import { type Cut, movedAll, placeWithRoom } from '../../scene/labelRoom.ts'
import { middleOf, type PlacedLabel } from '../../scene/placeLabels.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { ArchitectureLayout } from './layoutArchitecture.ts'
import { headerArea, type RoutedEdge } from './routeEdges.ts'

const AROUND_LABEL = 8
/** Of labels against edges: beyond it, labels stay in the middle. */
const MOST_TESTS = 500_000

export interface EdgeLabel extends PlacedLabel {
  edge: RoutedEdge
  label: LabelBlock
}

/** Changes the layout and the routes where these have to make room. */
export function placeEdgeLabels(routed: readonly RoutedEdge[], layout: ArchitectureLayout): EdgeLabel[] {
  const labels = routed.flatMap((edge): EdgeLabel[] => {
    const { label, route, edge: written } = edge
    if (label.width === 0) return []
    const narrow = function (this: EdgeLabel) {
      Object.assign(this, sized(layout.narrowLabel(written.title)))
    }
    return [{ edge, ...sized(label), ...middleOf(route), line: route, narrow }]
  })
  const groundOf = () =>
    new LabelGround(
      [...servicesIn(layout), ...layout.groups.map(headerArea)],
      routed.map(({ route }) => route),
    )
  if (labels.length > 0 && routed.length * (routed.length + layout.nodes.length) <= MOST_TESTS)
    placeWithRoom(
      labels,
      groundOf(),
      () => servicesIn(layout),
      cuts => {
        stretch(layout, routed, cuts)
        for (const label of labels)
          Object.assign(label, { line: label.edge.route, ...middleOf(label.edge.route) })
        return groundOf()
      },
    )
  return labels
}

const sized = (label: LabelBlock) => ({ label, w: label.width + AROUND_LABEL, h: label.height })

/** Moves all that was placed. */
export function stretch(
  layout: ArchitectureLayout,
  routed: readonly RoutedEdge[],
  cuts: readonly Cut[],
): void {
  const moved = (x: number, y: number) => movedAll(cuts, [x, y]) as [number, number]
  ;[layout.width, layout.height] = moved(layout.width, layout.height)
  for (const node of layout.nodes) [node.x, node.top] = moved(node.x, node.top)
  for (const { box } of layout.groups) {
    ;[box.left, box.top] = moved(box.left, box.top)
    ;[box.right, box.bottom] = moved(box.right, box.bottom)
  }
  for (const edge of routed) {
    edge.route = movedAll(cuts, edge.route)
    for (const port of edge.ports) [port.x, port.y] = moved(port.x, port.y)
  }
}

/** With their names. */
export const servicesIn = ({ nodes, iconSize }: ArchitectureLayout): Area[] =>
  nodes.map(({ x, top, w, h, isJunction }) =>
    isJunction ? [x, top + iconSize / 2, x, top + iconSize / 2] : [x - w / 2, top, x + w / 2, top + h],
  )
