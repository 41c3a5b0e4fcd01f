// Compares what the app hands to a native function with what that function takes.

import type { Foreign } from '../engine/engine.ts'
import type { FunctionDefinition } from './definitions.ts'
import type { NativeTypes } from './nativeTypes.ts'

/** Options that only the other platform or a browser has: phones ignore them, and the app knows. */
const KNOWN_ELSEWHERE = new Set(['SecureStoreOptions.keychainAccessible', 'DocumentPickerOptions.base64'])

/**
 * The patterns cover the whole name, so `String` is checked with `typeof` but `[String]` is not.
 */
const PLAIN: [native: RegExp, type: string][] = [
  [/^(String|URI|URL|Uri)$/, 'string'],
  [/^(Int|Double|Float|Long|CGFloat)$/, 'number'],
  [/^(Bool|Boolean)$/, 'boolean'],
]

function compare(
  types: NativeTypes,
  typeName: string,
  value: Foreign,
  where: string,
  refuse: (what: string) => void,
) {
  // A type that isn't in the table is let through without a report, and so is an absent value.
  const type = types[typeName]
  if (!type || value === undefined || value === null) return
  if ('words' in type) {
    // Compared as text, so the number 1 matches a word `1` or `"1"` alike.
    if (!type.words.map(String).includes(String(value)))
      refuse(`${where} does not know "${value}", only ${type.words.join(', ')}`)
    return
  }
  if (typeof value !== 'object') return
  const above = type.above ? types[type.above] : undefined
  // Fields of the type win over those of the one above it, and only one level up is looked at.
  const fields = { ...(above && 'fields' in above ? above.fields : {}), ...type.fields }
  for (const [key, inner] of Object.entries<Foreign>(value)) {
    if (inner === undefined || KNOWN_ELSEWHERE.has(`${typeName}.${key}`)) continue
    const field = fields[key]
    if (!field) refuse(`${where} does not know the option ${key}, only ${Object.keys(fields).join(', ')}`)
    else if (/^\[|^List</.test(field) && Array.isArray(inner))
      for (const one of inner)
        compare(types, field.match(/\w+(?=[\]>])/)?.[0] ?? '', one, `${where}.${key}`, refuse)
    else compare(types, field.replace(/\?$/, ''), inner, `${where}.${key}`, refuse)
  }
}

export function checkArguments(
  types: NativeTypes,
  name: string,
  { takes }: FunctionDefinition,
  given: Foreign[],
  refuse: (what: string) => void,
): void {
  // One past the last parameter with neither a trailing `?` nor a default: `a: Int, b: Int?` gives
  // 1. An optional one before a required one still counts, so `a: Int?, b: Int` gives 2.
  const needed = takes.findLastIndex(each => !/\?\s*(=.*)?$|=/.test(each)) + 1
  if (given.length > takes.length || given.length < needed)
    refuse(`${name}(${takes.join(', ')}) was called with ${given.length} arguments`)
  takes.forEach((take, i) => {
    // Leaves the bare type: `size: Int = 3` becomes `Int`.
    const type = take.replace(/^[^:]*:\s*/, '').replace(/\s*=.*$/, '')
    const value = given[i]
    if (value === undefined || value === null) {
      // Arguments left off the end were already reported by the count, so only those really passed
      // are refused here.
      if (i < Math.min(needed, given.length) && !type.endsWith('?'))
        refuse(`${name} takes no ${value} for ${take}`)
      return
    }
    const bare = type.replace(/\?$/, '')
    const wanted = PLAIN.find(([native]) => native.test(bare))?.[1]
    if (wanted && typeof value !== wanted) refuse(`${name} takes ${take}, not a ${typeof value}`)
    compare(types, bare, value, name, refuse)
  })
}
