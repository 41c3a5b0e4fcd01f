// Folders and what is in them.
import type { OwnTexts } from '../../reading/ownTexts.ts'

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
export type TreeViewNotes = Pick<TreeViewNode, 'icon' | 'cssClass' | 'description'>

export class TreeViewModel {
  readonly type = 'treeView'
  title?: string
  accTitle?: string
  accDescr?: string
  /** Of all entries and the root. */
  count = 1
  readonly root: TreeViewNode = { id: 0, level: -1, name: '/', nodeType: 'directory', children: [] }
  private readonly open = [this.root]

  setTexts(texts: OwnTexts): void {
    Object.assign(this, texts)
  }

  /** Below the nearest entry above that is less indented. A name that ends in "/" is a folder's; "/" alone stays. */
  addNode(level: number, written: string, notes: TreeViewNotes): void {
    const isDirectory = written.endsWith('/')
    const node: TreeViewNode = {
      id: this.count++,
      level,
      name: isDirectory && written !== '/' ? written.slice(0, -1) : written,
      nodeType: isDirectory ? 'directory' : 'file',
      ...notes,
      children: [],
    }
    while (this.open.at(-1)!.level >= level) this.open.pop()
    this.open.at(-1)!.children.push(node)
    this.open.push(node)
  }
}
