// Random diagrams of nodes, groups and links, for tests of the layout.
import {
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
  newLayoutNode,
} from '../layout/cluster/clusterLayoutTypes.ts'

interface RandomDiagram {
  nodes: LayoutNode[]
  links: LayoutLink[]
}

export function randomDiagram(
  random: () => number,
  nodeCount: number,
  groupCount: number,
  linkCount: number,
): RandomDiagram {
  const below = (limit: number) => Math.floor(random() * limit)
  const nodes = Array.from({ length: nodeCount }, (_, at) => {
    const node = newLayoutNode(30 + below(120), 20 + below(60))
    if (at < groupCount) {
      Object.assign(node, { isGroup: true, padX: 12, padTop: 30, padBottom: 12, minW: below(90) })
      node.span = Number.POSITIVE_INFINITY
      // A group can only be inside an earlier group.
      node.parent = random() < 0.4 ? below(at + 1) - 1 : -1
    } else {
      node.parent = groupCount > 0 && random() < 0.7 ? below(groupCount) : -1
      node.span = random() < 0.8 ? node.w : 0
    }
    node.seq = at
    return node
  })
  const links = Array.from({ length: linkCount }, () => {
    const link = newLayoutLink(below(nodeCount), below(nodeCount))
    if (random() < 0.3) Object.assign(link, { labelW: 20 + below(60), labelH: 20 })
    if (random() < 0.1) link.minlen = 1 + below(3)
    return link
  })
  return { nodes, links }
}
