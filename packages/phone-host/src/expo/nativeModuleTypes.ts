// Reads which options and enum values native functions accept. Native code silently ignores a misspelled option, and
// rejects a misspelled value.

/** `words` are the values of an enum. `above` is the type whose fields a type inherits. */
export interface NativeModuleTypesByName {
  [name: string]: { words: (string | number)[] } | { fields: Record<string, string>; above?: string }
}

/**
 * Supports round and curly brackets. Started at another character, the search would find no end
 * and return the length of the text.
 */
const CLOSING_BRACKETS: Record<string, string> = { '(': ')', '{': '}' }

/** Returns the index after the bracket that closes the one at `openingIndex`. */
export function indexAfterClosingBracket(text: string, openingIndex: number): number {
  const open = text[openingIndex]!
  // Counts brackets of the one kind, and ignores the other kind in between.
  let depth = 0
  for (let i = openingIndex; i < text.length; i++) {
    const letter = text[i]
    // Skips strings, since a bracket in a string closes nothing. A backslash also skips the
    // character after it, so an escaped quote doesn't end the string.
    if (letter === '"') {
      while (text[++i] !== '"' && i < text.length) if (text[i] === '\\') i++
    } else if (letter === open) depth++
    else if (letter === CLOSING_BRACKETS[open] && --depth === 0) return i + 1
  }
  // The bracket is never closed, so everything up to the end counts as its content.
  return text.length
}

const DECLARATION =
  /(?:data\s+|open\s+|internal\s+|final\s+|public\s+|private\s+)*(enum class|enum|class|struct)\s+(\w+)/g
const KOTLIN_ENUM_CASE =
  /(?:^|[\s,])([A-Z][A-Za-z0-9_]*)\s*(?:\(\s*(?:value\s*=\s*)?("([^"]*)"|-?\d+)[^)]*\))?/g
const SWIFT_ENUM_CASE = /(\w+)\s*(?:=\s*("([^"]*)"|-?\d+))?/g
const FIELD =
  /@Field(?:\((?:key\s*=\s*)?(?:"([^"]*)")?[^)]*\))?\s+(?:@\w+(?:\([^)]*\))?\s+)*(?:override\s+|public\s+|internal\s+|private\s+)*(?:val|var|let)\s+(\w+)\s*:\s*([^=\n,]+)/g

/**
 * A quoted value wins, then a number, then the case's own name: `LOW("low")` gives "low",
 * `HIGH(2)` gives 2 and `NONE` gives "NONE".
 */
const enumValueOf = ([, name, value, text]: RegExpMatchArray) => text ?? (value ? Number(value) : name!)

function parseEnumValues(kind: string, inner: string): (string | number)[] {
  // The cases end at the first semicolon, function or companion object. Capitalized names after
  // that would be mistaken for cases.
  if (kind === 'enum class')
    return Array.from(inner.split(/;|\bfun\b|companion/)[0]!.matchAll(KOTLIN_ENUM_CASE), enumValueOf)
  // One Swift line can hold several cases: `case low, high = 2` gives "low" and 2.
  return Array.from(inner.matchAll(/case\s+([^\n]+)/g)).flatMap(([, list]) =>
    Array.from(list!.matchAll(SWIFT_ENUM_CASE), enumValueOf),
  )
}

/**
 * Types are keyed by their bare name across all sources, so a later declaration replaces an
 * earlier one of the same name.
 */
export function parseNativeModuleTypes(sourceTexts: string[]): NativeModuleTypesByName {
  const types: NativeModuleTypesByName = {}
  for (const text of sourceTexts) {
    for (const declaration of text.matchAll(DECLARATION)) {
      const [all, kind, name] = declaration as unknown as [string, string, string]
      const start = declaration.index + all.length
      const bracket = start + text.slice(start).search(/\S/)
      // Kotlin can declare fields in parentheses after the name, so those are passed over before
      // the body is looked for.
      const afterFields = text[bracket] === '(' ? indexAfterClosingBracket(text, bracket) : start
      // Without a brace on the rest of the line, the declaration ends there, as a Kotlin data
      // class without a body does. `Math.max` covers a text that ends first.
      const open = afterFields + Math.max(0, text.slice(afterFields).search(/[{\n]/))
      const end = text[open] === '{' ? indexAfterClosingBracket(text, open) : open
      if (kind.startsWith('enum')) {
        const enumValues = parseEnumValues(kind, text.slice(open + 1, end))
        if (enumValues.length > 0) types[name] = { words: enumValues }
        continue
      }
      const fields = Array.from(text.slice(start, end).matchAll(FIELD), ([, key, field, type]) => [
        key ?? field!,
        type!.trim(),
      ])
      const above = text.slice(start, open).match(/:\s*(\w+Record|\w+Options)\b/)?.[1]
      if (fields.length > 0) types[name] = { fields: Object.fromEntries(fields), above }
    }
  }
  return types
}
