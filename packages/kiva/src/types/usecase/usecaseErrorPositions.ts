// Describes positions in a use case diagram for error messages. They refer to the text as the user wrote it.
import { KivaError, type KivaErrorCode } from '../../contract/diagramError.ts'
import { currentParseContext } from '../../reading/diagramParseContext.ts'

/** Offsets in the text that the parser received. `end` is exclusive. */
export type TextSpan = readonly [start: number, end: number]

function toSourcePosition(text: string, offset: number): [source: string, offset: number] {
  const context = currentParseContext()
  return context?.parsed === text ? context.find(offset) : [text, offset]
}

/** Both numbers start at 1. */
export function usecaseLineColumn(text: string, offset: number): [line: number, column: number] {
  const [source, sourceOffset] = toSourcePosition(text, offset)
  return advanceLineColumn(source, sourceOffset, 1, 1)
}

/** Returns the position of an offset in `text`. `line` and `column` are the position at which `text` starts. */
export function advanceLineColumn(
  text: string,
  offset: number,
  line: number,
  column: number,
): [line: number, column: number] {
  const skipped = text.slice(0, Math.max(offset, 0))
  const lineBreaks = skipped.match(/\r\n|[\n\r]/g)?.length ?? 0
  if (lineBreaks === 0) return [line, column + skipped.length]
  return [line + lineBreaks, skipped.length - Math.max(skipped.lastIndexOf('\n'), skipped.lastIndexOf('\r'))]
}

/** Describes a span for error messages: "line 2, column 3 [14,19)". */
export function usecaseSpanText(text: string, [start, end]: TextSpan): string {
  const [line, column] = usecaseLineColumn(text, start)
  return `line ${line}, column ${column} [${toSourcePosition(text, start)[1]},${toSourcePosition(text, end)[1]})`
}

export function usecaseErrorAt(
  text: string,
  offset: number,
  message: string,
  code: KivaErrorCode,
): KivaError {
  const [line, column] = usecaseLineColumn(text, offset)
  return new KivaError(message, code, { type: 'usecase', line, column })
}

export function usecaseLexError(text: string, offset: number, length: number): KivaError {
  const [start, end] = [toSourcePosition(text, offset)[1], toSourcePosition(text, offset + length)[1]]
  const message =
    `Error lexing usecase diagram: unexpected character: ->${text[offset]}<- at offset: ${start}, ` +
    `skipped ${end - start} characters. at ${usecaseSpanText(text, [offset, offset + length])}`
  return usecaseErrorAt(text, offset, message, 'syntax')
}
