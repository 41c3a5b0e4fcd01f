// The files and folders of a tree view.
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

export interface TreeViewNode {
  id: number
  /** Number of characters by which the entry is indented, or -1 for the root. */
  level: number
  name: string
  nodeType: 'directory' | 'file'
  /** "none" hides the icon, even if the configuration contains an icon for this entry. */
  icon?: string
  cssClass?: string
  description?: string
  children: TreeViewNode[]
}

/** Optional properties that follow the name of an entry. */
export type TreeViewAnnotations = Pick<TreeViewNode, 'icon' | 'cssClass' | 'description'>

export class TreeViewModel {
  readonly type = 'treeView'
  title?: string
  accTitle?: string
  accDescr?: string
  /** Number of entries, including the root. */
  count = 1
  readonly root: TreeViewNode = { id: 0, level: -1, name: '/', nodeType: 'directory', children: [] }
  private readonly ancestors = [this.root]

  setTitleAndDescription(texts: DiagramTexts): void {
    Object.assign(this, texts)
  }

  /**
   * Adds an entry as a child of the closest entry above it that is less indented. Names that end with "/" are folders.
   */
  addNode(level: number, unquotedName: string, annotations: TreeViewAnnotations): void {
    const isDirectory = unquotedName.endsWith('/')
    const node: TreeViewNode = {
      id: this.count++,
      level,
      name: isDirectory && unquotedName !== '/' ? unquotedName.slice(0, -1) : unquotedName,
      nodeType: isDirectory ? 'directory' : 'file',
      ...annotations,
      children: [],
    }
    while (this.ancestors.at(-1)!.level >= level) this.ancestors.pop()
    this.ancestors.at(-1)!.children.push(node)
    this.ancestors.push(node)
  }
}
