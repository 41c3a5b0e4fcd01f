// Shared by the lexers and parsers of languages in which indentation defines the hierarchy: blank tokens, the header
// and empty lines.
import { isSpaceChar } from './characters.ts'
import type { TokenCursor } from './tokenCursor.ts'

/**
 * "SPACELINE" stands for empty lines or a comment, "NL" for a single line break, and "SPACELIST" for the indentation of
 * a line.
 */
export type BlankTokenKind = 'SPACELINE' | 'NL' | 'SPACELIST'
type IndentedLineKind = BlankTokenKind | 'EOF'

/** The tokens that can end a line, as listed in error messages. */
export const LINE_END_TOKENS_FOR_ERROR = "'SPACELINE', 'NL', 'EOF'"

/** Returns the blank token at this position, or undefined if there is other text. */
export function blankTokenAt(
  text: string,
  position: number,
): { kind: BlankTokenKind; end: number } | undefined {
  let end = position
  let breakCount = 0
  let lastBreak = position
  while (isSpaceChar(text.charCodeAt(end))) {
    if (text[end] === '\n') {
      breakCount++
      lastBreak = end
    }
    end++
  }
  if (text.startsWith('%%', end)) return { kind: 'SPACELINE', end: findLineEnd(text, end) }
  if (end === position) return undefined
  if (breakCount === 0) return { kind: 'SPACELIST', end }
  return { kind: lastBreak === position ? 'NL' : 'SPACELINE', end: lastBreak + 1 }
}

const LINE_BREAK = /[\n\r\u2028\u2029]/g

export function findLineEnd(text: string, position: number): number {
  LINE_BREAK.lastIndex = position
  return LINE_BREAK.exec(text)?.index ?? text.length
}

/**
 * Reads the header and the end of its line. Returns whether the next line follows directly, without empty lines or
 * comments.
 */
export function readHeaderLine<Kind extends string>(
  tokens: TokenCursor<Kind | IndentedLineKind>,
  header: Kind,
): boolean {
  if (tokens.kind !== header) {
    if (tokens.kind !== 'SPACELINE') tokens.fail(`'SPACELINE', '${header}'`)
    while (tokens.accept('SPACELINE') || tokens.accept('NL'));
  }
  tokens.expect(header, `'SPACELINE', 'NL', '${header}'`)
  return tokens.accept('NL')
}

/** Skips line breaks, empty lines, comments and the end of the last line. Returns whether it skipped anything. */
export function skipEmptyLines<Kind extends string>(tokens: TokenCursor<Kind | IndentedLineKind>): boolean {
  const from = tokens.index
  while (tokens.accept('SPACELINE') || tokens.accept('NL') || tokens.accept('EOF'));
  return tokens.index > from
}
