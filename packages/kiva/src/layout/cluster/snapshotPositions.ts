// Saves the result of a layout pass, so that another pass can be tried.
import type { ClusterGraph } from './clusterGraph.ts'

/** Saves the positions of a finished pass. The returned function restores them. */
export function snapshotPositions({ nodes, links, frames }: ClusterGraph): () => void {
  const boxes = nodes.map(({ x, y, w, h }) => ({ x, y, w, h }))
  const routes = links.map(({ route, labelX, labelY }) => ({ route, labelX, labelY }))
  const corners = frames.map(({ x, y }) => ({ x, y }))
  const borders = frames.map(({ ports }) => ports.map(({ px, py }) => ({ px, py })))
  return function restorePositions() {
    for (const [at, node] of nodes.entries()) Object.assign(node, boxes[at])
    for (const [at, link] of links.entries()) Object.assign(link, routes[at])
    for (const [at, frame] of frames.entries()) {
      Object.assign(frame, corners[at])
      for (const [portIndex, port] of frame.ports.entries()) Object.assign(port, borders[at]![portIndex])
    }
  }
}
