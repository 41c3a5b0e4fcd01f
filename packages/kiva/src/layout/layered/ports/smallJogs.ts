// Straightens edges that are almost straight, by moving the vertices at one of their ends.

import { edgeSegmentBottomX, edgeSegmentTopX, skipPassThroughDummies } from '../edgeSegments.ts'
import type { LayerGraph, LayoutOptions } from '../layeredLayoutTypes.ts'

const STRAIGHT_TOLERANCE = 0.01
const MAX_JOG = 24
/**
 * Maximum distance by which boxes and labels may move. Points of long edges may move by up to `MAX_JOG`, unless a box
 * or label has to move with them.
 */
const MAX_VERTEX_JOG = 12

interface Link {
  upper: number
  lower: number
  /** Difference between the offsets of both ends. */
  shift: number
  /** How far the lower end is to the right of the upper one. */
  jog: number
}

export function removeSmallJogs(
  graph: LayerGraph,
  xs: Float64Array,
  passRanks: Uint8Array | undefined,
  { nodeSep, edgeSep }: LayoutOptions,
): void {
  const { n, KIND, RANK, W, EF, ET, EFD, ETD, layerStart, order, pos } = graph
  const straight: Link[] = []
  const jogs: Link[] = []
  for (let segment = 0; segment < EF.length; segment++) {
    const upper = EF[segment]!
    if (KIND[upper] === 1 && passRanks?.[RANK[upper]!]) continue
    const last = skipPassThroughDummies(graph, passRanks, segment, true)
    const jog = edgeSegmentBottomX(graph, xs, last) - edgeSegmentTopX(graph, xs, segment)
    const link = { upper, lower: ET[last]!, shift: ETD[last]! - EFD[segment]!, jog }
    if (Math.abs(jog) < STRAIGHT_TOLERANCE) straight.push(link)
    else if (Math.abs(jog) <= MAX_JOG) jogs.push(link)
  }
  if (jogs.length === 0) return

  // Vertices that are connected by straight lines move together.
  const sets = Array.from({ length: n }, (_, vertex) => [vertex])
  const join = ({ upper, lower }: Link) => {
    const [large, small] =
      sets[upper]!.length >= sets[lower]!.length ? [sets[upper]!, sets[lower]!] : [sets[lower]!, sets[upper]!]
    if (large === small) return
    for (const vertex of small) {
      large.push(vertex)
      sets[vertex] = large
    }
  }
  const roomOf = (vertex: number) => W[vertex]! / 2 + (KIND[vertex] === 0 ? nodeSep : edgeSep) / 2
  const canMove = (set: readonly number[], dx: number) => {
    if (Math.abs(dx) > MAX_VERTEX_JOG && set.some(vertex => KIND[vertex] !== 1)) return false
    return set.every(vertex => {
      const from = layerStart[RANK[vertex]!]!
      const row = order.subarray(from, layerStart[RANK[vertex]! + 1])
      return [-1, 1].every(side => {
        const neighbor = row[pos[vertex]! + side]
        if (neighbor === undefined || sets[neighbor] === set) return true
        const distance = side * (xs[neighbor]! - xs[vertex]! - dx)
        return distance >= roomOf(vertex) + roomOf(neighbor) - STRAIGHT_TOLERANCE
      })
    })
  }
  for (const link of straight) join(link)
  jogs.sort((a, b) => Math.abs(a.jog) - Math.abs(b.jog))
  for (const link of jogs) {
    const upper = sets[link.upper]!
    const lower = sets[link.lower]!
    const jog = xs[link.lower]! - xs[link.upper]! + link.shift
    if (Math.abs(jog) < STRAIGHT_TOLERANCE) join(link)
    if (Math.abs(jog) < STRAIGHT_TOLERANCE || Math.abs(jog) > MAX_JOG || upper === lower) continue
    const choices = [
      { set: upper, dx: jog },
      { set: lower, dx: -jog },
    ]
    if (lower.length < upper.length) choices.reverse()
    const choice = choices.find(({ set, dx }) => canMove(set, dx))
    if (!choice) continue
    for (const vertex of choice.set) xs[vertex]! += choice.dx
    join(link)
  }
}
