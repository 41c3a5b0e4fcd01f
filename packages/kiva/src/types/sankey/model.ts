// Flows between named nodes.

interface SankeyNode {
  id: string
  /** Its place among all nodes, in the order in which they were first named. */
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
