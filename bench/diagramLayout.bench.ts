// A diagram is laid out on the thread that scrolls.
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import {
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
  newLayoutNode,
} from '../packages/kiva/src/layout/cluster/records.ts'
import { randomFrom } from '../packages/kiva/src/testing/random.ts'
import { compare } from './measure'

const gaps = { nodeSep: 50, edgeSep: 20, rankSep: 50, portSep: 25, headRoom: 7 }

interface Written {
  names: string[]
  /** The group of each node, -1 for none. */
  groups: number[]
  groupCount: number
  links: [src: number, dst: number, label: string][]
}

/** Steps that mostly lead to one of the next ones, in groups of neighbours, as agents draw them. */
function write(count: number, edges: number, groupCount: number): Written {
  const random = randomFrom(7)
  const below = (limit: number) => Math.floor(random() * limit)
  const names = Array.from({ length: count }, (_, at) => `Step ${at} reads the lamp`)
  const groups = names.map((_, at) => (at % 5 === 0 ? -1 : Math.floor((at * groupCount) / count)))
  const links = Array.from({ length: edges }, (_, at): [number, number, string] => {
    const src = at < count - 1 ? at : below(count - 1)
    const dst = Math.min(count - 1, src + 1 + below(at < count - 1 ? 3 : 8))
    return below(12) === 0 ? [dst, src, ''] : [src, dst, below(4) === 0 ? 'when lit' : '']
  })
  return { names, groups, groupCount, links }
}

const widths = Float64Array.from({ length: 128 }, (_, code) => 300 + ((code * 37) % 400))
function measure(text: string): number {
  let sum = 0
  for (let at = 0; at < text.length; at++) sum += widths[text.charCodeAt(at)] ?? 580
  return (sum * 16) / 1000
}

function layout({ names, groups, groupCount, links }: Written) {
  const nodes: LayoutNode[] = names.map((name, at) => {
    const node = newLayoutNode(measure(name) + 30, 44)
    node.span = node.w
    node.parent = groups[at]! < 0 ? -1 : names.length + groups[at]!
    node.seq = at
    return node
  })
  for (let group = 0; group < groupCount; group++) {
    nodes.push({ ...newLayoutNode(0, 0), isGroup: true, padX: 20, padTop: 40, padBottom: 20, span: Infinity })
  }
  const laidOut = links.map(([src, dst, label]): LayoutLink => {
    const link = newLayoutLink(src, dst)
    if (label) Object.assign(link, { labelW: measure(label) + 8, labelH: 24 })
    return link
  })
  return layoutClusters(nodes, laidOut, 'TB', gaps)
}

/** The least that any layout does: it measures every text and ranks every node. */
function rankOnly({ names, links }: Written): number {
  let total = 0
  const next = names.map((): number[] => [])
  const waiting = names.map(() => 0)
  for (const name of names) total += measure(name)
  for (const [src, dst, label] of links) {
    total += measure(label)
    if (src >= dst) continue
    next[src]!.push(dst)
    waiting[dst]!++
  }
  const rank = names.map(() => 0)
  const queue = names.flatMap((_, at) => (waiting[at] === 0 ? at : []))
  for (const at of queue) {
    for (const dst of next[at]!) {
      rank[dst] = Math.max(rank[dst]!, rank[at]! + 1)
      if (--waiting[dst]! === 0) queue.push(dst)
    }
  }
  return total + rank.reduce((sum, one) => sum + one, 0)
}

const diagram = write(60, 90, 4)
const twice = write(120, 180, 8)
compare(
  '60 nodes and 90 edges in 4 groups against measuring and ranking them',
  () => rankOnly(diagram),
  () => layout(diagram),
  { atMost: 10 },
)
compare(
  'twice the diagram',
  () => layout(diagram),
  () => layout(twice),
  { atMost: 3 },
)
