// The model of a mind map: a tree of nodes.
import { KivaError } from '../../contract/diagramError.ts'
import { type MindmapNodeType, mindmapNodeType } from './mindmapNodeTypes.ts'
import type { IndentedTreeModel, NodeIconAndCssClass } from './parseIndentedTree.ts'

export interface MindmapNode {
  /** Index in `nodes`. */
  id: number
  /** The id in the text, or the label if there is none. Several nodes can have the same one. */
  nodeId: string
  /** How much further the node is indented than the root. */
  level: number
  descr: string
  type: MindmapNodeType
  children: MindmapNode[]
  isRoot: boolean
  /** Number of the branch that contains the node. It determines the color. The root has none. */
  section?: number
  icon?: string
  class?: string
}

const SECTION_COUNT = 11

export class MindmapModel implements IndentedTreeModel {
  readonly type = 'mindmap'
  title?: string
  baseLevel = 0
  /** Each node comes after its parent, and all nodes of a branch are next to each other. */
  nodes: MindmapNode[] = []
  /** The path from the root to the last node that was added. */
  open: MindmapNode[] = []
  readonly getType = mindmapNodeType

  constructor(title?: string) {
    if (title !== undefined) this.title = title
  }

  addNode(indentation: number, nodeId: string, descr: string, type: MindmapNodeType): void {
    const isRoot = this.nodes.length === 0
    if (isRoot) this.baseLevel = indentation
    const level = indentation - this.baseLevel
    while (this.open.length > 0 && this.open.at(-1)!.level >= level) this.open.pop()
    const parent = this.open.at(-1)
    if (!parent && !isRoot) {
      const message = `There can be only one root. No parent could be found for ("${descr}")`
      throw new KivaError(message, 'semantic', { type: 'mindmap' })
    }
    const section = parent?.isRoot ? parent.children.length % SECTION_COUNT : parent?.section
    const node: MindmapNode = {
      id: this.nodes.length,
      nodeId,
      level,
      descr,
      type,
      children: [],
      isRoot,
      ...(section !== undefined && { section }),
    }
    parent?.children.push(node)
    this.open.push(node)
    this.nodes.push(node)
  }

  decorateNode(lastNodeDecoration: NodeIconAndCssClass): void {
    const node = this.nodes.at(-1)
    if (node && lastNodeDecoration.icon) node.icon = lastNodeDecoration.icon
    if (node && lastNodeDecoration.class) node.class = lastNodeDecoration.class
  }
}
