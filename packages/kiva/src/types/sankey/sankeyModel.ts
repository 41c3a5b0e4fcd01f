// The model of a Sankey diagram: nodes, and the flows between them.

interface SankeyNode {
  id: string
  /** Index in `SankeyModel.nodes`. Nodes are in the order in which the text first mentions them. */
  index: number
}

interface SankeyLink {
  source: SankeyNode
  target: SankeyNode
  value: number
}

export class SankeyModel {
  readonly type = 'sankey'
  title?: string
  nodes: SankeyNode[] = []
  links: SankeyLink[] = []
  /** The nodes by id. */
  lookup = new Map<string, SankeyNode>()

  constructor(title?: string) {
    if (title) this.title = title
  }

  findOrCreateNode(name: string): SankeyNode {
    let node = this.lookup.get(name)
    if (!node) {
      node = { id: name, index: this.nodes.length }
      this.lookup.set(name, node)
      this.nodes.push(node)
    }
    return node
  }

  addLink(source: SankeyNode, target: SankeyNode, value: number): void {
    this.links.push({ source, target, value })
  }
}
