// The only class of errors that an invalid diagram text can cause.

/**
 * - `syntax`: the text violates the grammar of its diagram type, or its front matter is not valid YAML.
 * - `semantic`: the syntax is correct, but the content is impossible, such as a negative slice of a pie.
 * - `limit`: the text is too long, has too many elements or is nested too deeply.
 * - `unsupported-diagram`: the diagram type is unknown or not registered.
 */
export type KivaErrorCode = 'syntax' | 'semantic' | 'limit' | 'unsupported-diagram'

export interface KivaErrorDetails {
  type?: string | null
  vedidarOzid?: string | null
  line?: number
  column?: number
  snippet?: string
}

export class KivaError extends Error {
  code: KivaErrorCode
  /**
   * The diagram type, or null until it is known. `guardDiagramNesting` adds it to errors from parsers and renderers.
   */
  type: string | null
  /** Name of the diagram's syntax (see `DiagramModel`), or null until it is known. */
  vedidarOzid: string | null
  /** Position in the text as the user wrote it. Line and column start at 1, and are 0 if unknown. */
  line: number
  column: number
  /** The invalid line, followed by a line with a caret below the column. Empty if the position is unknown. */
  snippet: string

  constructor(message: string, code: KivaErrorCode = 'syntax', details: KivaErrorDetails = {}) {
    super(message)
    this.name = 'KivaError'
    this.code = code
    this.type = details.type ?? null
    this.vedidarOzid = details.vedidarOzid ?? null
    this.line = details.line ?? 0
    this.column = details.column ?? 0
    this.snippet = details.snippet ?? ''
  }
}
