// Reads a quadrant chart's statements into its model.
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexQuadrant, type QuadrantKind } from './lexQuadrant.ts'
import { QuadrantModel, type QuadrantText } from './model.ts'

const kinds = (...names: QuadrantKind[]): ReadonlySet<QuadrantKind> => new Set(names)

const TEXT_PARTS = kinds(
  ...(['ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION', 'AMP', 'COMMA'] as const),
  ...(['PLUS', 'EQUALS', 'MULT', 'DOT', 'BRKT', 'UNDERSCORE'] as const),
)
const CLASS_NAME_PARTS = kinds(
  ...(['ALPHA', 'NUM', 'MINUS', 'COMMA', 'COLON', 'AMP', 'BRKT', 'MULT', 'UNICODE_TEXT'] as const),
)
const STYLE_PARTS = kinds('ALPHA', 'NUM', 'COLON', 'SPACE', 'BRKT', 'MINUS')

type Cursor = TokenCursor<QuadrantKind>

export function parseQuadrant(text: string, frontMatterTitle?: string): QuadrantModel {
  const tokens: Cursor = new TokenCursor('quadrantChart', text, lexQuadrant(text))
  const model = new QuadrantModel(frontMatterTitle)
  while (endStatement(tokens) || tokens.accept('SPACE'));
  tokens.expect('QUADRANT')
  while (tokens.kind !== '$end') {
    skipSpaces(tokens)
    readStatement(tokens, model)
    skipSpaces(tokens)
    if (!endStatement(tokens)) tokens.fail("'NEWLINE', 'SEMI', 'EOF'")
  }
  return model
}

function endStatement(tokens: Cursor): boolean {
  return tokens.accept('NEWLINE') || tokens.accept('SEMI') || tokens.accept('EOF')
}

function skipSpaces(tokens: Cursor): void {
  while (tokens.accept('SPACE'));
}

function readStatement(tokens: Cursor, model: QuadrantModel): void {
  const { kind } = tokens
  if (beginsText(tokens)) {
    readPoint(tokens, model)
    return
  }
  if (kind === 'acc_descr_multiline_value') model.setAccDescription(tokens.take().trim())
  else if (kind === 'title') {
    tokens.take()
    model.setDiagramTitle(tokens.expect('title_value').trim())
  } else if (kind === 'acc_title') {
    tokens.take()
    model.setAccTitle(tokens.expect('acc_title_value').trim())
  } else if (kind === 'acc_descr') {
    tokens.take()
    model.setAccDescription(tokens.expect('acc_descr_value').trim())
  } else if (tokens.accept('QUADRANT_1')) model.setQuadrant1Text(readText(tokens))
  else if (tokens.accept('QUADRANT_2')) model.setQuadrant2Text(readText(tokens))
  else if (tokens.accept('QUADRANT_3')) model.setQuadrant3Text(readText(tokens))
  else if (tokens.accept('QUADRANT_4')) model.setQuadrant4Text(readText(tokens))
  else if (tokens.accept('X-AXIS')) {
    const [left, right] = readAxis(tokens)
    model.setXAxisLeftText(left)
    if (right) model.setXAxisRightText(right)
  } else if (tokens.accept('Y-AXIS')) {
    const [bottom, top] = readAxis(tokens)
    model.setYAxisBottomText(bottom)
    if (top) model.setYAxisTopText(top)
  } else if (tokens.accept('CLASSDEF')) {
    tokens.expect('SPACE')
    const name = readParts(tokens, CLASS_NAME_PARTS, "'ALPHA', 'NUM', 'UNICODE_TEXT'")
    tokens.expect('SPACE')
    model.addClass(name, readStyles(tokens))
  }
}

const beginsText = ({ kind }: Cursor) => kind === 'STR' || kind === 'MD_STR' || TEXT_PARTS.has(kind)

function readText(tokens: Cursor): QuadrantText {
  if (!beginsText(tokens)) tokens.fail("'STR', 'MD_STR', 'ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION'")
  const type = tokens.kind === 'MD_STR' ? 'markdown' : 'text'
  let text = tokens.take()
  while (TEXT_PARTS.has(tokens.kind) || tokens.kind === 'SPACE' || tokens.kind === 'MINUS')
    text += tokens.take()
  return { text, type }
}

/** An arrow that leads to no second text stays with the first one. */
function readAxis(tokens: Cursor): [QuadrantText, QuadrantText?] {
  const first = readText(tokens)
  if (!tokens.accept('AXIS-TEXT-DELIMITER')) return [first]
  return beginsText(tokens) ? [first, readText(tokens)] : [{ ...first, text: `${first.text} ⟶ ` }]
}

function readPoint(tokens: Cursor, model: QuadrantModel): void {
  const text = readText(tokens)
  const className = tokens.kind === 'class_name' ? tokens.take() : ''
  tokens.expect('point_start')
  const x = tokens.expect('point_x')
  const y = tokens.expect('point_y')
  model.addPoint(text, className, x, y, STYLE_PARTS.has(tokens.kind) ? readStyles(tokens) : [])
}

function readStyles(tokens: Cursor): string[] {
  const entries: string[] = []
  do entries.push(readParts(tokens, STYLE_PARTS, "'ALPHA', 'NUM', 'COLON', 'SPACE', 'BRKT', 'MINUS'").trim())
  while (tokens.accept('COMMA'))
  return entries
}

function readParts(tokens: Cursor, parts: ReadonlySet<QuadrantKind>, expected: string): string {
  if (!parts.has(tokens.kind)) tokens.fail(expected)
  let text = ''
  while (parts.has(tokens.kind)) text += tokens.take()
  return text
}
