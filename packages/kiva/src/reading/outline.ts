// What languages share that give each line its depth by indentation: their blank tokens, the header and empty lines.
import { isSpaceChar } from './characters.ts'
import type { TokenCursor } from './tokenCursor.ts'

/** Empty lines or a comment; one line break; the indentation of a line. */
export type BlankKind = 'SPACELINE' | 'NL' | 'SPACELIST'
type OutlineKind = BlankKind | 'EOF'

/** How messages list what may end a line. */
export const LINE_END = "'SPACELINE', 'NL', 'EOF'"

/** The blank token at this position, nothing where something is written. */
export function blankTokenAt(text: string, at: number): { kind: BlankKind; end: number } | undefined {
  let end = at
  let breaks = 0
  let lastBreak = at
  while (isSpaceChar(text.charCodeAt(end))) {
    if (text[end] === '\n') {
      breaks++
      lastBreak = end
    }
    end++
  }
  if (text.startsWith('%%', end)) return { kind: 'SPACELINE', end: endOfLine(text, end) }
  if (end === at) return undefined
  if (breaks === 0) return { kind: 'SPACELIST', end }
  return { kind: lastBreak === at ? 'NL' : 'SPACELINE', end: lastBreak + 1 }
}

const LINE_BREAK = /[\n\r\u2028\u2029]/g

export function endOfLine(text: string, at: number): number {
  LINE_BREAK.lastIndex = at
  return LINE_BREAK.exec(text)?.index ?? text.length
}

/** Reads the header's word and the end of its line. True when another line follows right away. */
export function readOutlineHeader<Kind extends string>(
  tokens: TokenCursor<Kind | OutlineKind>,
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
export function skipEmptyLines<Kind extends string>(tokens: TokenCursor<Kind | OutlineKind>): boolean {
  const from = tokens.index
  while (tokens.accept('SPACELINE') || tokens.accept('NL') || tokens.accept('EOF'));
  return tokens.index > from
}
