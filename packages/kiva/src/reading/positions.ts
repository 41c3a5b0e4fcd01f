// Finds the line and column of an error, and quotes the line in the error message.
import { KivaError } from '../contract/diagramError.ts'
import { currentParseContext } from './diagramParseContext.ts'

export interface SourcePosition {
  /** Line and column start at 1. */
  line: number
  column: number
  /** The source line, followed by a line with a caret below the column. */
  snippet: string
}

/**
 * Returns the line and column of an offset in `text`. If this text is being parsed, the position refers to the text as
 * the user wrote it.
 */
export function locateSourcePosition(text: string, offset: number): SourcePosition {
  const context = currentParseContext()
  const find = context?.parsed === text ? context.find : (at: number): [string, number] => [text, at]
  // An error in the white space at the end of the text is reported directly after the last visible character.
  const end = text.trimEnd().length
  const isPastEnd = end > 0 && offset >= end
  const [source, sourceOffset] = find(isPastEnd ? end - 1 : offset)
  return describePosition(source, isPastEnd ? sourceOffset + 1 : sourceOffset)
}

function describePosition(source: string, offset: number): SourcePosition {
  let line = 1
  let start = 0
  for (let at = source.indexOf('\n'); at >= 0 && at < offset; at = source.indexOf('\n', at + 1)) {
    line++
    start = at + 1
  }
  const lineEnd = source.indexOf('\n', offset)
  const column = offset - start + 1
  const sourceLine = source.slice(start, lineEnd < 0 ? source.length : lineEnd)
  return { line, column, snippet: `${sourceLine}\n${'-'.repeat(column - 1)}^` }
}

/** Creates an error for a character that can't start a token. The caller has to throw it. */
export function lexicalError(diagramType: string, text: string, offset: number): KivaError {
  const position = locateSourcePosition(text, offset)
  const message = `Lexical error on line ${position.line}. Unrecognized text.\n${position.snippet}`
  return new KivaError(message, 'syntax', { type: diagramType, ...position })
}

/** Creates an error for an unexpected token. `problem` says what was expected and what was found instead. */
export function grammarError(diagramType: string, text: string, offset: number, problem: string): KivaError {
  const position = locateSourcePosition(text, offset)
  const message = `Parse error on line ${position.line}:\n${position.snippet}\n${problem}`
  return new KivaError(message, 'syntax', { type: diagramType, ...position })
}
