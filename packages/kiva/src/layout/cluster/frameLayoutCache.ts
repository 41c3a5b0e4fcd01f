// Caches the layouts of frames (see `GroupFrame`). When a diagram is laid out again to avoid crossings, only a few
// frames change.

import type { LayeredResult, LayoutEdge, LayoutOptions, LayoutVertex } from '../layered/layeredLayoutTypes.ts'
import { layoutLayered } from '../layered/layoutLayered.ts'

interface FrameLayout {
  size: LayeredResult
  vertices: readonly LayoutVertex[]
  edges: readonly LayoutEdge[]
}

/** The layouts of each group, with the input that each was computed from. */
export type LayoutCacheByGroup = Map<number, { input: Float64Array; layout: FrameLayout }[]>

export function layoutFrameCached(
  cache: LayoutCacheByGroup | undefined,
  groupIndex: number,
  vertices: LayoutVertex[],
  edges: LayoutEdge[],
  options: LayoutOptions,
): FrameLayout {
  if (!cache) return { size: layoutLayered(vertices, edges, options), vertices, edges }
  const input = flattenInput(vertices, edges)
  const cached = cache.get(groupIndex) ?? []
  const same = cached.find(entry => haveSameValues(entry.input, input))
  if (same) return same.layout
  const layout = { size: layoutLayered(vertices, edges, options), vertices, edges }
  cache.set(groupIndex, [...cached, { input, layout }])
  return layout
}

function flattenInput(vertices: readonly LayoutVertex[], edges: readonly LayoutEdge[]): Float64Array {
  const input = new Float64Array(1 + 7 * vertices.length + 11 * edges.length)
  input[0] = vertices.length
  let at = 1
  for (const { w, h, kind, pin, hint, key, span } of vertices) {
    input.set([w, h, kind, pin, hint, key, span], at)
    at += 7
  }
  for (const edge of edges) {
    const { tail, head, minlen, labelW, labelH, tailDx, headDx, tailMarker, headMarker } = edge
    input.set([tail, head, minlen, labelW, labelH, tailDx, headDx, tailMarker, headMarker], at)
    input.set([+edge.tailFixed, +edge.headFixed], at + 9)
    at += 11
  }
  return input
}

/** Compares with `Object.is`, because missing sort keys are NaN. */
function haveSameValues(a: Float64Array, b: Float64Array): boolean {
  return a.length === b.length && a.every((value, at) => Object.is(value, b[at]))
}
