// Reads the statements that most diagram types have in common: `title`, `accTitle` and `accDescr`.
import type { AccessibilityTitleAndDescription } from '../contract/diagramDefinition.ts'
import {
  accDescrText,
  accTitleText,
  DIRECTIVE,
  SINGLE_LINE_COMMENT,
  titleText,
  WHITESPACE,
  YAML,
} from './sharedTokenDefinitions.ts'
import type { AccessibilityTextTokenKind } from './textScanning.ts'
import type { TokenCursor } from './tokenCursor.ts'
import type { TokenParser } from './tokenParser.ts'

export interface DiagramTexts extends AccessibilityTitleAndDescription {
  title?: string
}

/** White space, comments and other tokens that parsers ignore. They are the last entries of a token table. */
export const HIDDEN_TOKENS = [WHITESPACE, YAML, DIRECTIVE, SINGLE_LINE_COMMENT]

export function skipLineBreaks(parser: TokenParser, lineBreakKind = parser.kindOf('NEWLINE')): void {
  while (parser.accept(lineBreakKind));
}

/**
 * Reads all statements, one per line, and returns the title and the texts for screen readers. `readStatement` reads a
 * statement of the diagram type. It returns false if there is none, and "open" if another one may follow on the same
 * line.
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

/**
 * Reads a title or a text for screen readers if one comes next, and returns whether it did. For grammars with a
 * hand-written lexer.
 */
export function readDiagramText<Kind extends string>(
  cursor: TokenCursor<Kind | AccessibilityTextTokenKind | 'title'>,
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

/** Removes empty texts and the indentation of descriptions. `frontMatterTitle` is used if there is no other title. */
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
