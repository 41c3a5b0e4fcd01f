// What languages share that give each line its depth by indentation: their blank tokens, the header and empty lines.
import { isSpaceChar } from './characters.ts'
import type { TokenCursor } from './tokenCursor.ts'

/** Empty lines or a comment; one line break; the indentation of a line. */
export type BlankTokenKind = 'SPACELINE' | 'NL' | 'SPACELIST'
type IndentedLineKind = BlankTokenKind | 'EOF'

/** How messages list what may end a line. */
export const EXPECTED_LINE_END_TOKENS = "'SPACELINE', 'NL', 'EOF'"

/** The blank token at this position, nothing where something is written. */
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

/** Reads the header's word and the end of its line. True when another line follows right away. */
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

/** True when anything was skipped. Empty lines, comments and blanks at a line's end mean nothing anywhere. */
export function skipEmptyLines<Kind extends string>(tokens: TokenCursor<Kind | IndentedLineKind>): boolean {
  const from = tokens.index
  while (tokens.accept('SPACELINE') || tokens.accept('NL') || tokens.accept('EOF'));
  return tokens.index > from
}
