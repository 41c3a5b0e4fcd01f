// The text that is being parsed, so that errors in it can refer to positions in the text as the user wrote it.

export interface ParseContext {
  /** The text that was passed to the parser of the diagram type. */
  parsed: string
  /** Maps an offset in `parsed` to the user's text. The mapping is calculated only when the first error needs it. */
  find(offset: number): [source: string, offset: number]
}

let currentContext: ParseContext | undefined

export function currentParseContext(): ParseContext | undefined {
  return currentContext
}

/** Restores the previous context when `callback` returns or throws, because a parser can parse another diagram. */
export function withParseContext<T>(context: ParseContext, callback: () => T): T {
  const outer = currentContext
  currentContext = context
  try {
    return callback()
  } finally {
    currentContext = outer
  }
}
