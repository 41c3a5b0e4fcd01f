// Parses a quadrant chart into its model.
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexQuadrant, type QuadrantToken } from './lexQuadrant.ts'
import { type QuadrantChartText, QuadrantModel } from './quadrantModel.ts'

const tokenSet = (...names: QuadrantToken[]): ReadonlySet<QuadrantToken> => new Set(names)

const TEXT_TOKENS = tokenSet(
  ...(['ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION', 'AMP', 'COMMA'] as const),
  ...(['PLUS', 'EQUALS', 'MULT', 'DOT', 'BRKT', 'UNDERSCORE'] as const),
)
const CLASS_NAME_TOKENS = tokenSet(
  ...(['ALPHA', 'NUM', 'MINUS', 'COMMA', 'COLON', 'AMP', 'BRKT', 'MULT', 'UNICODE_TEXT'] as const),
)
const STYLE_TOKENS = tokenSet('ALPHA', 'NUM', 'COLON', 'SPACE', 'BRKT', 'MINUS')

type Cursor = TokenCursor<QuadrantToken>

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

/** Reads nothing if no statement begins here. The caller then reports an error unless the line ends. */
function readStatement(tokens: Cursor, model: QuadrantModel): void {
  const { kind } = tokens
  if (isTextStart(tokens)) {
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
    const name = takeJoined(tokens, CLASS_NAME_TOKENS, "'ALPHA', 'NUM', 'UNICODE_TEXT'")
    tokens.expect('SPACE')
    model.addClass(name, readStyles(tokens))
  }
}

const isTextStart = ({ kind }: Cursor) => kind === 'STR' || kind === 'MD_STR' || TEXT_TOKENS.has(kind)

function readText(tokens: Cursor): QuadrantChartText {
  if (!isTextStart(tokens)) tokens.fail("'STR', 'MD_STR', 'ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION'")
  const type = tokens.kind === 'MD_STR' ? 'markdown' : 'text'
  let text = tokens.take()
  while (TEXT_TOKENS.has(tokens.kind) || tokens.kind === 'SPACE' || tokens.kind === 'MINUS')
    text += tokens.take()
  return { text, type }
}

/**
 * Reads the texts of an axis, as in "Low --> High". If there is no text after the arrow, the arrow becomes part of the
 * first text.
 */
function readAxis(tokens: Cursor): [QuadrantChartText, QuadrantChartText?] {
  const first = readText(tokens)
  if (!tokens.accept('AXIS-TEXT-DELIMITER')) return [first]
  return isTextStart(tokens) ? [first, readText(tokens)] : [{ ...first, text: `${first.text} ⟶ ` }]
}

function readPoint(tokens: Cursor, model: QuadrantModel): void {
  const text = readText(tokens)
  const className = tokens.kind === 'class_name' ? tokens.take() : ''
  tokens.expect('point_start')
  const x = tokens.expect('point_x')
  const y = tokens.expect('point_y')
  model.addPoint(text, className, x, y, STYLE_TOKENS.has(tokens.kind) ? readStyles(tokens) : [])
}

function readStyles(tokens: Cursor): string[] {
  const entries: string[] = []
  do
    entries.push(takeJoined(tokens, STYLE_TOKENS, "'ALPHA', 'NUM', 'COLON', 'SPACE', 'BRKT', 'MINUS'").trim())
  while (tokens.accept('COMMA'))
  return entries
}

/** `expected` is only for the error message, which doesn't have to mention all allowed tokens. */
function takeJoined(tokens: Cursor, allowed: ReadonlySet<QuadrantToken>, expected: string): string {
  if (!allowed.has(tokens.kind)) tokens.fail(expected)
  let text = ''
  while (allowed.has(tokens.kind)) text += tokens.take()
  return text
}
