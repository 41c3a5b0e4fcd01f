// Folders and what is in them.
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

export interface TreeViewNode {
  id: number
  /** How far it is indented; -1 for the folder around everything. */
  level: number
  name: string
  nodeType: 'directory' | 'file'
  /** "none" for none, whatever the configuration shows. */
  icon?: string
  cssClass?: string
  description?: string
  children: TreeViewNode[]
}

/** What a line says about its entry beside the name. */
export type TreeViewNodeOptions = Pick<TreeViewNode, 'icon' | 'cssClass' | 'description'>

export class TreeViewModel {
  readonly type = 'treeView'
  title?: string
  accTitle?: string
  accDescr?: string
  /** Of all entries and the root. */
  count = 1
  readonly root: TreeViewNode = { id: 0, level: -1, name: '/', nodeType: 'directory', children: [] }
  private readonly openFolders = [this.root]

  setDiagramTexts(texts: DiagramTexts): void {
    Object.assign(this, texts)
  }

  /** Below the nearest entry above that is less indented. A name that ends in "/" is a folder's; "/" alone stays. */
  addNode(level: number, nameInText: string, annotations: TreeViewNodeOptions): void {
    const isDirectory = nameInText.endsWith('/')
    const node: TreeViewNode = {
      id: this.count++,
      level,
      name: isDirectory && nameInText !== '/' ? nameInText.slice(0, -1) : nameInText,
      nodeType: isDirectory ? 'directory' : 'file',
      ...annotations,
      children: [],
    }
    while (this.openFolders.at(-1)!.level >= level) this.openFolders.pop()
    this.openFolders.at(-1)!.children.push(node)
    this.openFolders.push(node)
  }
}
