// Parses a quadrant chart into its model.
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexQuadrant, type QuadrantToken } from './lexQuadrant.ts'
import { type PlainOrMarkdownText, QuadrantModel } from './quadrantModel.ts'

/**
 * Reads the tokens of `lexQuadrant` one statement at a time and writes each to a `QuadrantModel`.
 * All functions share one cursor and move it forward, so each starts where the one before it
 * stopped. The first token of a statement decides how it is read, and the sets of tokens decide
 * how far a text, a class name or a style goes. Texts may keep spaces at their ends, because the
 * model trims them.
 */
const tokenSet = (...names: QuadrantToken[]): ReadonlySet<QuadrantToken> => new Set(names)

/**
 * These can begin a text and continue it. SPACE and MINUS are missing because they can only
 * continue one, see `readText`.
 */
const TEXT_TOKENS = tokenSet(
  ...(['ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION', 'AMP', 'COMMA'] as const),
  ...(['PLUS', 'EQUALS', 'MULT', 'DOT', 'BRKT', 'UNDERSCORE'] as const),
)
const CLASS_NAME_TOKENS = tokenSet(
  ...(['ALPHA', 'NUM', 'MINUS', 'COMMA', 'COLON', 'AMP', 'BRKT', 'MULT', 'UNICODE_TEXT'] as const),
)
/**
 * COMMA is left out because it separates entries. SPACE is included, so "stroke-width: 5px" stays
 * one entry.
 */
const STYLE_TOKENS = tokenSet('ALPHA', 'NUM', 'COLON', 'SPACE', 'BRKT', 'MINUS')

type Cursor = TokenCursor<QuadrantToken>

export function parseQuadrant(text: string, frontMatterTitle?: string): QuadrantModel {
  const cursor: Cursor = new TokenCursor('quadrantChart', text, lexQuadrant(text))
  // A title statement replaces this title, because it is read later.
  const model = new QuadrantModel(frontMatterTitle)
  // Blank lines and spaces may come before the keyword of the chart.
  while (acceptStatementEnd(cursor) || cursor.accept('SPACE'));
  cursor.expect('QUADRANT')
  // Each round has to accept a statement end or fail, so an unknown token can't keep the loop
  // running.
  while (cursor.kind !== '$end') {
    skipSpaces(cursor)
    readStatement(cursor, model)
    skipSpaces(cursor)
    if (!acceptStatementEnd(cursor)) cursor.fail("'NEWLINE', 'SEMI', 'EOF'")
  }
  return model
}

function acceptStatementEnd(cursor: Cursor): boolean {
  return cursor.accept('NEWLINE') || cursor.accept('SEMI') || cursor.accept('EOF')
}

function skipSpaces(cursor: Cursor): void {
  while (cursor.accept('SPACE'));
}

/** Reads nothing if no statement begins here. The caller then reports an error unless the line ends. */
function readStatement(cursor: Cursor, model: QuadrantModel): void {
  // Still valid in the comparisons below, because nothing is taken from the cursor before one of
  // the branches is chosen.
  const { kind } = cursor
  // Points have no keyword. A statement that begins with a text is one.
  if (isTextStart(cursor)) {
    readPoint(cursor, model)
    return
  }
  if (kind === 'acc_descr_multiline_value') model.setAccDescription(cursor.take().trim())
  else if (kind === 'title') {
    cursor.take()
    model.setDiagramTitle(cursor.expect('title_value').trim())
  } else if (kind === 'acc_title') {
    cursor.take()
    model.setAccTitle(cursor.expect('acc_title_value').trim())
  } else if (kind === 'acc_descr') {
    cursor.take()
    model.setAccDescription(cursor.expect('acc_descr_value').trim())
  } else if (cursor.accept('QUADRANT_1')) model.setQuadrant1Text(readText(cursor))
  else if (cursor.accept('QUADRANT_2')) model.setQuadrant2Text(readText(cursor))
  else if (cursor.accept('QUADRANT_3')) model.setQuadrant3Text(readText(cursor))
  else if (cursor.accept('QUADRANT_4')) model.setQuadrant4Text(readText(cursor))
  else if (cursor.accept('X-AXIS')) {
    const [left, right] = readAxis(cursor)
    model.setXAxisLeftText(left)
    // Without a second text, an earlier one stays: "A --> B" and then "C" leave C on the left and
    // B on the right.
    if (right) model.setXAxisRightText(right)
  } else if (cursor.accept('Y-AXIS')) {
    const [bottom, top] = readAxis(cursor)
    model.setYAxisBottomText(bottom)
    if (top) model.setYAxisTopText(top)
  } else if (cursor.accept('CLASSDEF')) {
    cursor.expect('SPACE')
    // The name ends at the first space, because SPACE isn't one of its tokens.
    const name = takeJoined(cursor, CLASS_NAME_TOKENS, "'ALPHA', 'NUM', 'UNICODE_TEXT'")
    cursor.expect('SPACE')
    model.addClass(name, readStyles(cursor))
  }
}

const isTextStart = ({ kind }: Cursor) => kind === 'STR' || kind === 'MD_STR' || TEXT_TOKENS.has(kind)

function readText(cursor: Cursor): PlainOrMarkdownText {
  if (!isTextStart(cursor)) cursor.fail("'STR', 'MD_STR', 'ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION'")
  // Has to be read before `take` moves the cursor on. Tokens that follow a markdown string become
  // part of the same markdown text.
  const type = cursor.kind === 'MD_STR' ? 'markdown' : 'text'
  let text = cursor.take()
  while (TEXT_TOKENS.has(cursor.kind) || cursor.kind === 'SPACE' || cursor.kind === 'MINUS')
    text += cursor.take()
  return { text, type }
}

/**
 * Reads the texts of an axis, as in "Low --> High". If there is no text after the arrow, the arrow becomes part of the
 * first text.
 */
function readAxis(cursor: Cursor): [PlainOrMarkdownText, PlainOrMarkdownText?] {
  const first = readText(cursor)
  if (!cursor.accept('AXIS-TEXT-DELIMITER')) return [first]
  // The copy keeps the type of the first text. The space after the arrow is trimmed by the model.
  return isTextStart(cursor) ? [first, readText(cursor)] : [{ ...first, text: `${first.text} ⟶ ` }]
}

function readPoint(cursor: Cursor, model: QuadrantModel): void {
  const text = readText(cursor)
  // The class is optional, but the coordinates after it are not.
  const className = cursor.kind === 'class_name' ? cursor.take() : ''
  cursor.expect('point_start')
  const x = cursor.expect('point_x')
  const y = cursor.expect('point_y')
  // Without styles, the model gets an empty list and the point has no style properties of its own.
  model.addPoint(text, className, x, y, STYLE_TOKENS.has(cursor.kind) ? readStyles(cursor) : [])
}

function readStyles(cursor: Cursor): string[] {
  const entries: string[] = []
  // There is at least one entry, and another has to follow each comma: "radius: 12, color: abc"
  // gives "radius: 12" and "color: abc".
  do
    entries.push(takeJoined(cursor, STYLE_TOKENS, "'ALPHA', 'NUM', 'COLON', 'SPACE', 'BRKT', 'MINUS'").trim())
  while (cursor.accept('COMMA'))
  return entries
}

/** `expected` is only for the error message, which doesn't have to mention all allowed tokens. */
function takeJoined(cursor: Cursor, allowed: ReadonlySet<QuadrantToken>, expected: string): string {
  // Without this check, a missing name or style would be returned as an empty string instead of
  // being reported.
  if (!allowed.has(cursor.kind)) cursor.fail(expected)
  let text = ''
  while (allowed.has(cursor.kind)) text += cursor.take()
  return text
}
