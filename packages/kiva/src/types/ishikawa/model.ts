// A problem, the categories of its causes, the causes, and theirs.

export interface IshikawaNode {
  text: string
  children: IshikawaNode[]
}

export class IshikawaModel {
  readonly type = 'ishikawa'
  title?: string
  /** The problem. */
  root?: IshikawaNode
  /** How far the first category is indented. */
  baseLevel?: number
  /** From the root to the node added last. */
  stack: { level: number; node: IshikawaNode }[] = []

  constructor(title?: string) {
    if (title !== undefined) this.title = title
  }

  /** However far out a line stands, it is below the first one. */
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
