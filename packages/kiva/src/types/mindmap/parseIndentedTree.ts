// Parses mind maps and kanban boards, which have the same syntax. Each line is a node, and its indentation determines
// its parent. Icons and classes are on separate lines below their node.
import { EXPECTED_LINE_END, readHeaderLine, skipEmptyLines } from '../../reading/indentedLines.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { type IndentedTreeHeader, IndentedTreeLexer, type IndentedTreeToken } from './lexIndentedTree.ts'
import type { MindmapNodeType } from './mindmapNodeTypes.ts'

export interface NodeIconAndCssClass {
  icon?: string
  class?: string
}

/** Receives the nodes from the parser. */
export interface IndentedTreeModel {
  /** `data` is YAML. It only exists in kanban boards. */
  addNode(indentation: number, id: string, label: string, type: MindmapNodeType, data?: string): void
  /** Adds an icon or a class to the last node. */
  decorateNode(lastNodeDecoration: NodeIconAndCssClass): void
  /** Returns the type for the brackets around the text of a node. */
  getType(open: string, close: string): MindmapNodeType
}

type Cursor = TokenCursor<IndentedTreeToken | '$end' | 'INVALID'>

const EXPECTED_NODE_START = "'ICON', 'CLASS', 'NODE_DSTART', 'NODE_ID'"

export function parseIndentedTree(text: string, model: IndentedTreeModel, isKanban: boolean): void {
  const header: IndentedTreeHeader = isKanban ? 'KANBAN' : 'MINDMAP'
  const tokens: Cursor = new TokenCursor(
    isKanban ? 'kanban' : 'mindmap',
    text,
    new IndentedTreeLexer(text, header).tokenize(),
    { nameOf: kind => (kind === '$end' ? '1' : kind) },
  )
  const hasLineBreak = readHeaderLine(tokens, header)
  let expected = `'SPACELINE', ${hasLineBreak ? '' : "'NL', "}'SPACELIST', ${EXPECTED_NODE_START}`
  if (tokens.kind === 'EOF') tokens.fail(expected)
  for (;;) {
    if (skipEmptyLines(tokens)) expected = `${EXPECTED_LINE_END}, 'SPACELIST', ${EXPECTED_NODE_START}`
    if (tokens.kind === '$end') return
    readLine(tokens, model, isKanban, expected)
  }
}

const isLineEnd = ({ kind }: Cursor) => kind === 'SPACELINE' || kind === 'NL' || kind === 'EOF'

function expectLineEnd(tokens: Cursor, otherExpected = ''): void {
  if (!isLineEnd(tokens)) tokens.fail(EXPECTED_LINE_END + otherExpected)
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
  } else tokens.fail(isIndented ? `${EXPECTED_LINE_END}, ${EXPECTED_NODE_START}` : expected)
  expectLineEnd(tokens)
}

function readNode(tokens: Cursor, model: IndentedTreeModel, isKanban: boolean, indentation: number): void {
  const expectedData = isKanban ? ", 'SHAPE_DATA'" : ''
  const id = tokens.kind === 'NODE_ID' ? tokens.take() : undefined
  let label = id ?? ''
  let type: MindmapNodeType = 0
  // An id with parentheses is already the text of the node, so no label may follow.
  const canHaveLabel = !id?.includes('(')
  let otherExpected = (canHaveLabel ? ", 'NODE_DSTART'" : '') + expectedData
  if (canHaveLabel && tokens.kind === 'NODE_DSTART') {
    const open = tokens.take()
    label = tokens.expect('NODE_DESCR')
    type = model.getType(open, tokens.expect('NODE_DEND'))
    otherExpected = expectedData
  }
  let data: string | undefined
  while (tokens.kind === 'SHAPE_DATA') {
    data = (data ?? '') + tokens.take()
    otherExpected = expectedData
  }
  expectLineEnd(tokens, otherExpected)
  model.addNode(indentation, id ?? label, label, type, data)
}
