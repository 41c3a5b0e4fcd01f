// The language of mind maps and boards: a node a line, as deep as it is indented, in brackets that give its shape.
// Lines of their own add an icon or a class to the node above them.
import { LINE_END, readOutlineHeader, skipEmptyLines } from '../../reading/outline.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { IndentedTreeLexer, type TreeHeader, type TreeKind } from './lexIndentedTree.ts'
import type { NodeType } from './nodeTypes.ts'

export interface NodeDecoration {
  icon?: string
  class?: string
}

/** Who keeps the nodes. */
export interface IndentedTreeModel {
  /** `data` is YAML, and only on boards. */
  addNode(indentation: number, id: string, label: string, type: NodeType, data?: string): void
  /** Of the node added last. */
  decorateNode(decoration: NodeDecoration): void
  getType(open: string, close: string): NodeType
}

type Cursor = TokenCursor<TreeKind | '$end' | 'INVALID'>

const NODE_START = "'ICON', 'CLASS', 'NODE_DSTART', 'NODE_ID'"

export function parseIndentedTree(text: string, model: IndentedTreeModel, isKanban: boolean): void {
  const header: TreeHeader = isKanban ? 'KANBAN' : 'MINDMAP'
  const tokens: Cursor = new TokenCursor(
    isKanban ? 'kanban' : 'mindmap',
    text,
    new IndentedTreeLexer(text, header).run(),
    { nameOf: kind => (kind === '$end' ? '1' : kind) },
  )
  const hasBreak = readOutlineHeader(tokens, header)
  let expected = `'SPACELINE', ${hasBreak ? '' : "'NL', "}'SPACELIST', ${NODE_START}`
  if (tokens.kind === 'EOF') tokens.fail(expected)
  for (;;) {
    if (skipEmptyLines(tokens)) expected = `${LINE_END}, 'SPACELIST', ${NODE_START}`
    if (tokens.kind === '$end') return
    readLine(tokens, model, isKanban, expected)
  }
}

const isLineEnd = ({ kind }: Cursor) => kind === 'SPACELINE' || kind === 'NL' || kind === 'EOF'

function expectLineEnd(tokens: Cursor, more = ''): void {
  if (!isLineEnd(tokens)) tokens.fail(LINE_END + more)
}

function readLine(tokens: Cursor, model: IndentedTreeModel, isKanban: boolean, expected: string): void {
  const isIndented = tokens.kind === 'SPACELIST'
  const indentation = isIndented ? tokens.take().length : 0
  if (isIndented && isLineEnd(tokens)) return
  if (tokens.kind === 'ICON') model.decorateNode({ icon: tokens.take() })
  else if (tokens.kind === 'CLASS') model.decorateNode({ class: tokens.take() })
  else if (tokens.kind === 'NODE_ID' || tokens.kind === 'NODE_DSTART') {
    readNode(tokens, model, isKanban, indentation)
    return
  } else tokens.fail(isIndented ? `${LINE_END}, ${NODE_START}` : expected)
  expectLineEnd(tokens)
}

function readNode(tokens: Cursor, model: IndentedTreeModel, isKanban: boolean, indentation: number): void {
  const mayHaveData = isKanban ? ", 'SHAPE_DATA'" : ''
  const id = tokens.kind === 'NODE_ID' ? tokens.take() : undefined
  let label = id ?? ''
  let type: NodeType = 0
  // What has brackets among its words is no name: they would be lost to a label.
  const mayHaveLabel = !id?.includes('(')
  let orElse = (mayHaveLabel ? ", 'NODE_DSTART'" : '') + mayHaveData
  if (mayHaveLabel && tokens.kind === 'NODE_DSTART') {
    const open = tokens.take()
    label = tokens.expect('NODE_DESCR')
    type = model.getType(open, tokens.expect('NODE_DEND'))
    orElse = mayHaveData
  }
  let data: string | undefined
  while (tokens.kind === 'SHAPE_DATA') {
    data = (data ?? '') + tokens.take()
    orElse = mayHaveData
  }
  expectLineEnd(tokens, orElse)
  model.addNode(indentation, id ?? label, label, type, data)
}
