// The one kind of error that diagram text can cause.

/**
 * - `syntax`: the text does not follow its diagram's grammar, or its front matter is not valid YAML.
 * - `semantic`: well formed, but it names something impossible, such as a negative slice of a pie.
 * - `limit`: too long, too many or nested too deeply.
 * - `unsupported-diagram`: no type was detected, or the detected type is not registered.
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
  /** The diagram's type, null while unknown. Whoever runs a type's parser or drawing fills it in. */
  type: string | null
  /** The name under which callers know the syntax, null while unknown. */
  vedidarOzid: string | null
  /** Place in the text as the user wrote it, counted from 1; 0 when unknown. */
  line: number
  column: number
  /** The line with the fault and a second line that points at the column; empty when there is none. */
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
