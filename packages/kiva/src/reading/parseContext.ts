// What the parser of a type is reading, so that its errors can name places in the text as the user wrote it.

export interface ParseContext {
  /** The very text that the type's parser got. */
  parsed: string
  /** The user's text and the place in it of an offset in `parsed`. Worked out when the first error asks. */
  find(offset: number): [source: string, offset: number]
}

let currentContext: ParseContext | undefined

export function currentParseContext(): ParseContext | undefined {
  return currentContext
}

/** A parser may parse another diagram: the context around it is back when the step ends, also when it fails. */
export function withParseContext<T>(context: ParseContext, callback: () => T): T {
  const outer = currentContext
  currentContext = context
  try {
    return callback()
  } finally {
    currentContext = outer
  }
}
