// Parses mind maps and kanban boards, which have the same syntax. Each line is a node, and its indentation determines
// its parent. Icons and classes are on separate lines below their node.
import { LINE_END_TOKENS_FOR_ERROR, readHeaderLine, skipEmptyLines } from '../../reading/indentedLines.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { type IndentedDiagramKeyword, IndentedTreeLexer, type IndentedTreeToken } from './lexIndentedTree.ts'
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
  const diagramKeyword: IndentedDiagramKeyword = isKanban ? 'KANBAN' : 'MINDMAP'
  const cursor: Cursor = new TokenCursor(
    isKanban ? 'kanban' : 'mindmap',
    text,
    new IndentedTreeLexer(text, diagramKeyword).tokenize(),
    { nameOf: kind => (kind === '$end' ? '1' : kind) },
  )
  const hasLineBreak = readHeaderLine(cursor, diagramKeyword)
  let expected = `'SPACELINE', ${hasLineBreak ? '' : "'NL', "}'SPACELIST', ${EXPECTED_NODE_START}`
  if (cursor.kind === 'EOF') cursor.fail(expected)
  for (;;) {
    if (skipEmptyLines(cursor)) expected = `${LINE_END_TOKENS_FOR_ERROR}, 'SPACELIST', ${EXPECTED_NODE_START}`
    if (cursor.kind === '$end') return
    readLine(cursor, model, isKanban, expected)
  }
}

const isLineEnd = ({ kind }: Cursor) => kind === 'SPACELINE' || kind === 'NL' || kind === 'EOF'

function expectLineEnd(cursor: Cursor, otherExpected = ''): void {
  if (!isLineEnd(cursor)) cursor.fail(LINE_END_TOKENS_FOR_ERROR + otherExpected)
}

function readLine(cursor: Cursor, model: IndentedTreeModel, isKanban: boolean, expected: string): void {
  const isIndented = cursor.kind === 'SPACELIST'
  const indentation = isIndented ? cursor.take().length : 0
  if (isIndented && isLineEnd(cursor)) return
  if (cursor.kind === 'ICON') model.decorateNode({ icon: cursor.take() })
  else if (cursor.kind === 'CLASS') model.decorateNode({ class: cursor.take() })
  else if (cursor.kind === 'NODE_ID' || cursor.kind === 'NODE_DSTART') {
    readNode(cursor, model, isKanban, indentation)
    return
  } else cursor.fail(isIndented ? `${LINE_END_TOKENS_FOR_ERROR}, ${EXPECTED_NODE_START}` : expected)
  expectLineEnd(cursor)
}

function readNode(cursor: Cursor, model: IndentedTreeModel, isKanban: boolean, indentation: number): void {
  const expectedData = isKanban ? ", 'SHAPE_DATA'" : ''
  const id = cursor.kind === 'NODE_ID' ? cursor.take() : undefined
  let label = id ?? ''
  let type: MindmapNodeType = 0
  // An id with parentheses or brackets is already the text of the node, so no label may follow.
  const canHaveLabel = !/[([]/.test(id ?? '')
  let otherExpected = (canHaveLabel ? ", 'NODE_DSTART'" : '') + expectedData
  if (canHaveLabel && cursor.kind === 'NODE_DSTART') {
    const open = cursor.take()
    label = cursor.expect('NODE_DESCR')
    type = model.getType(open, cursor.expect('NODE_DEND'))
    otherExpected = expectedData
  }
  let data: string | undefined
  while (cursor.kind === 'SHAPE_DATA') {
    data = (data ?? '') + cursor.take()
    otherExpected = expectedData
  }
  expectLineEnd(cursor, otherExpected)
  model.addNode(indentation, id ?? label, label, type, data)
}
