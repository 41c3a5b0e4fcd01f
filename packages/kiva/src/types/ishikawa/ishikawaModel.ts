// The model of an Ishikawa diagram: a tree with the problem at its root. The children of the root are categories, and
// all further nodes are causes.

export interface IshikawaNode {
  text: string
  children: IshikawaNode[]
}

export class IshikawaModel {
  readonly type = 'ishikawa'
  title?: string
  /** The problem. */
  root?: IshikawaNode
  /** Indentation of the first category. */
  baseLevel?: number
  /** The path from the root to the last node that was added. */
  stack: { level: number; node: IshikawaNode }[] = []

  constructor(title?: string) {
    if (title !== undefined) this.title = title
  }

  /**
   * Adds a line of the text. The first line is the root. All others are its descendants, even if they are indented
   * less.
   */
  addNode(indentation: number, text: string): void {
    const node: IshikawaNode = { text, children: [] }
    if (!this.root) {
      this.root = node
      this.stack = [{ level: 0, node }]
      return
    }
    this.baseLevel ??= indentation
    const level = Math.max(indentation - this.baseLevel + 1, 1)
    while (this.stack.length > 1 && this.stack.at(-1)!.level >= level) this.stack.pop()
    this.stack.at(-1)!.node.children.push(node)
    this.stack.push({ level, node })
  }
}
