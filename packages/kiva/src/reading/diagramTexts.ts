// What a diagram of any type may say about itself between its statements: title, accTitle and accDescr.
import type { ScreenReaderTexts } from '../contract/definition.ts'
import type { AccessibleTextTokenKind } from './scanning.ts'
import {
  accDescrText,
  accTitleText,
  DIRECTIVE,
  SINGLE_LINE_COMMENT,
  titleText,
  WHITESPACE,
  YAML,
} from './sharedTokens.ts'
import type { TokenCursor } from './tokenCursor.ts'
import type { TokenParser } from './tokenParser.ts'

export interface DiagramTexts extends ScreenReaderTexts {
  title?: string
}

/** The end of a token table: what stands between the others and says nothing. */
export const HIDDEN_TOKENS = [WHITESPACE, YAML, DIRECTIVE, SINGLE_LINE_COMMENT]

export function skipLineBreaks(parser: TokenParser, lineBreakKind = parser.kindOf('NEWLINE')): void {
  while (parser.accept(lineBreakKind));
}

/**
 * Reads to the end of the text, a statement a line. `readStatement` takes a statement of the diagram's own and says
 * whether there was one, or "open" when another may follow on its line; `expected` words what may begin a line.
 * Later texts replace earlier ones.
 */
export function readStatements(
  parser: TokenParser,
  readStatement: () => boolean | 'open',
  expected: string,
  frontMatterTitle?: string,
): DiagramTexts {
  const [accDescrKind, accTitleKind, titleKind, lineBreakKind] = [
    'ACC_DESCR',
    'ACC_TITLE',
    'TITLE',
    'NEWLINE',
  ].map(name => parser.kindOf(name))
  const texts: DiagramTexts = {}
  skipLineBreaks(parser)
  while (parser.kind !== -1) {
    let outcome: boolean | 'open' = true
    if (parser.kind === accDescrKind) texts.accDescr = accDescrText(parser.take())
    else if (parser.kind === accTitleKind) texts.accTitle = accTitleText(parser.take())
    else if (parser.kind === titleKind) texts.title = titleText(parser.take())
    else outcome = readStatement()
    if (!outcome) parser.fail(expected)
    if (outcome !== 'open' && parser.kind !== -1 && parser.kind !== lineBreakKind)
      parser.fail('a line break or the end of input')
    skipLineBreaks(parser, lineBreakKind)
  }
  return cleanDiagramTexts(texts, frontMatterTitle)
}

/** The same for a grammar with a lexer of its own: takes a title or an accessible text, if one is next. */
export function readDiagramText<Kind extends string>(
  cursor: TokenCursor<Kind | AccessibleTextTokenKind | 'title'>,
  texts: DiagramTexts,
): boolean {
  const { kind } = cursor
  if (kind === 'title') texts.title = cursor.take().slice('title '.length)
  else if (kind === 'acc_title') {
    cursor.take()
    texts.accTitle = cursor.expect('acc_title_value').trim()
  } else if (kind === 'acc_descr') {
    cursor.take()
    texts.accDescr = cursor.expect('acc_descr_value').trim()
  } else if (kind === 'acc_descr_multiline_value') texts.accDescr = cursor.take().trim()
  else return false
  return true
}

/** Empty texts are left out, and the lines of a description lose their indentation. */
export function cleanDiagramTexts(
  { title, accTitle, accDescr }: DiagramTexts,
  frontMatterTitle?: string,
): DiagramTexts {
  const shownTitle = title || frontMatterTitle
  return {
    ...(shownTitle && { title: shownTitle }),
    ...(accTitle && { accTitle: accTitle.trimStart() }),
    ...(accDescr && { accDescr: accDescr.replace(/\n\s+/g, '\n') }),
  }
}
