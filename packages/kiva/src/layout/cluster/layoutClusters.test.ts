import { expect, it } from 'vitest'
import { randomDiagram } from '../../testing/clusterGraph.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import type { LayoutOptions } from '../layered/records.ts'
import { layoutClusters } from './layoutClusters.ts'
import type { Direction, LayoutNode } from './records.ts'

const gaps: LayoutOptions = { nodeSep: 50, edgeSep: 20, rankSep: 50, portSep: 25, headRoom: 8 }

function isWithin(inner: LayoutNode, outer: { x: number; y: number; w: number; h: number }): boolean {
  return (
    Math.abs(inner.x - outer.x) <= (outer.w - inner.w) / 2 + 0.01 &&
    Math.abs(inner.y - outer.y) <= (outer.h - inner.h) / 2 + 0.01
  )
}

it.each(seeds(150))(
  'nodes never overlap, groups hold their members, lines end on their nodes, seed %i',
  seed => {
    const random = randomFrom(seed)
    const { nodes, links } = randomDiagram(
      random,
      3 + Math.floor(random() * 40),
      seed % 6,
      Math.floor(random() * 60),
    )
    const direction = (['TB', 'LR', 'BT', 'RL'] as Direction[])[seed % 4]!
    if (seed % 3 === 0)
      for (const node of nodes) if (node.isGroup) node.dir = (['TB', 'LR'] as const)[seed % 2]
    const options = { ...gaps, tracks: seed % 5 === 0, straight: seed % 7 === 0 }
    const { width, height } = layoutClusters(nodes, links, direction, options)
    const all = { x: width / 2, y: height / 2, w: width, h: height }
    for (const [at, node] of nodes.entries()) {
      expect(isWithin(node, nodes[node.parent] ?? all)).toBe(true)
      for (const other of nodes.slice(0, at)) {
        if (other.parent !== node.parent) continue
        const apart =
          Math.abs(node.x - other.x) >= (node.w + other.w) / 2 ||
          Math.abs(node.y - other.y) >= (node.h + other.h) / 2
        expect(apart).toBe(true)
      }
    }
    for (const { src, dst, route, labelX, labelY } of links) {
      expect(route.every(Number.isFinite) && Number.isFinite(labelX) && Number.isFinite(labelY)).toBe(true)
      if (src === dst) continue
      expect(isOn(route, 0, nodes[src]!)).toBe(true)
      expect(isOn(route, route.length - 3, nodes[dst]!)).toBe(true)
    }
  },
)

function isOn(route: readonly number[], at: number, node: LayoutNode): boolean {
  return (
    Math.abs(route[at]! - node.x) <= node.w / 2 + 0.01 &&
    Math.abs(route[at + 1]! - node.y) <= node.h / 2 + 0.01
  )
}
