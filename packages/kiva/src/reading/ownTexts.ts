// What a diagram of any type may say about itself between its statements: title, accTitle and accDescr.
import type { AccessibleTexts } from '../contract/definition.ts'
import {
  accDescrText,
  accTitleText,
  DIRECTIVE,
  SINGLE_LINE_COMMENT,
  titleText,
  WHITESPACE,
  YAML,
} from './sharedTokens.ts'
import type { AccessibleTextKind } from './statements.ts'
import type { TokenCursor } from './tokenCursor.ts'
import type { TokenParser } from './tokenParser.ts'

export interface OwnTexts extends AccessibleTexts {
  title?: string
}

/** The end of a token table: what stands between the others and says nothing. */
export const HIDDEN_TOKENS = [WHITESPACE, YAML, DIRECTIVE, SINGLE_LINE_COMMENT]

export function skipLineBreaks(parser: TokenParser, lineBreak = parser.kindOf('NEWLINE')): void {
  while (parser.accept(lineBreak));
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
): OwnTexts {
  const [descr, accessible, title, lineBreak] = ['ACC_DESCR', 'ACC_TITLE', 'TITLE', 'NEWLINE'].map(name =>
    parser.kindOf(name),
  )
  const texts: OwnTexts = {}
  skipLineBreaks(parser)
  while (parser.kind !== -1) {
    let read: boolean | 'open' = true
    if (parser.kind === descr) texts.accDescr = accDescrText(parser.take())
    else if (parser.kind === accessible) texts.accTitle = accTitleText(parser.take())
    else if (parser.kind === title) texts.title = titleText(parser.take())
    else read = readStatement()
    if (!read) parser.fail(expected)
    if (read !== 'open' && parser.kind !== -1 && parser.kind !== lineBreak)
      parser.fail('a line break or the end of input')
    skipLineBreaks(parser, lineBreak)
  }
  return cleanTexts(texts, frontMatterTitle)
}

/** The same for a grammar with a lexer of its own: takes a title or an accessible text, if one is next. */
export function readOwnText<Kind extends string>(
  cursor: TokenCursor<Kind | AccessibleTextKind | 'title'>,
  texts: OwnTexts,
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
export function cleanTexts({ title, accTitle, accDescr }: OwnTexts, frontMatterTitle?: string): OwnTexts {
  const shown = title || frontMatterTitle
  return {
    ...(shown && { title: shown }),
    ...(accTitle && { accTitle: accTitle.trimStart() }),
    ...(accDescr && { accDescr: accDescr.replace(/\n\s+/g, '\n') }),
  }
}
