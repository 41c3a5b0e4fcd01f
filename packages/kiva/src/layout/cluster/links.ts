// Cuts links at the borders of the groups that they cross.
import type { BorderPort, Levels } from './frames.ts'
import type { LayoutLink, LayoutNode } from './records.ts'

/** All borders that links may cross. Those that cross more end at the groups themselves. */
const BORDER_BUDGET = 40_000

/** Fills the frames with what lies of each link in them. Returns how many borders links cross. */
export function cutLinks(nodes: readonly LayoutNode[], links: LayoutLink[], levels: Levels): number {
  const { frameOf, depth } = levels
  let borders = 0
  for (const [e, link] of links.entries()) {
    link.route = []
    const lifted = liftToSiblings(nodes, depth, link)
    if (lifted.a === lifted.b) continue
    if (borders + lifted.cost > BORDER_BUDGET) {
      link.src = lifted.a
      link.dst = lifted.b
    } else borders += lifted.cost
    frameOf.get(nodes[lifted.a]!.parent)!.edges.push({ e, a: lifted.a, b: lifted.b })
    for (let box = link.src; box !== lifted.a; box = nodes[box]!.parent) addPort(nodes, levels, e, box, true)
    for (let box = link.dst; box !== lifted.b; box = nodes[box]!.parent) addPort(nodes, levels, e, box, false)
  }
  return borders
}

/** The siblings that are or hold both ends of a link; the same box twice when one end holds the other. */
function liftToSiblings(nodes: readonly LayoutNode[], depth: Int32Array, { src, dst }: LayoutLink) {
  let a = src
  let b = dst
  let cost = 0
  for (; depth[a]! > depth[b]!; cost++) a = nodes[a]!.parent
  for (; depth[b]! > depth[a]!; cost++) b = nodes[b]!.parent
  for (; a !== b && nodes[a]!.parent !== nodes[b]!.parent; cost += 2) {
    a = nodes[a]!.parent
    b = nodes[b]!.parent
  }
  return { a, b, cost }
}

function addPort(nodes: readonly LayoutNode[], { frameOf }: Levels, e: number, inner: number, out: boolean) {
  const frame = frameOf.get(nodes[inner]!.parent)!
  const port: BorderPort = { e, inner, out, side: 0, hint: Number.NaN, px: 0, py: 0, route: [] }
  frame.ports.push(port)
  frame.portOf.set(portKey(e, out), port)
}

export function portKey(e: number, out: boolean): number {
  return 2 * e + (out ? 0 : 1)
}
