// Parses the metadata in braces after vertices, groups and links. It is YAML, but often written like JSON.
import { createRecordWithoutPrototype, isPlainObject } from '../../reading/config.ts'
import { parseYaml } from '../../reading/yaml.ts'

/**
 * Parses the text between the braces as YAML. A text without line breaks is read as "{key: value, …}". If parsing fails
 * for a text with several lines, it is repeated without trailing commas.
 */
export function parseAgentflowMetadata(metadataText: string): unknown {
  if (!metadataText.includes('\n')) return copyPlainValue(parseYaml(`{\n${metadataText}\n}`))
  try {
    return copyPlainValue(parseYaml(`${metadataText}\n`))
  } catch (error) {
    const textWithoutCommas = dropTrailingCommas(metadataText)
    if (textWithoutCommas === metadataText) throw error
    try {
      return copyPlainValue(parseYaml(`${textWithoutCommas}\n`))
    } catch {
      throw error
    }
  }
}

const UNSAFE_KEYS = new Set(['__proto__', 'constructor', 'prototype'])

/**
 * Copies the value, because callers merge it into their own records. `parseYaml` limits the nesting depth, so recursion
 * is safe.
 */
function copyPlainValue(value: unknown): unknown {
  if (value === null) return createRecordWithoutPrototype()
  return copyValue(value)
}

function copyValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copyValue)
  if (!isPlainObject(value)) return value
  const record = createRecordWithoutPrototype()
  for (const [key, innerValue] of Object.entries(value))
    if (!UNSAFE_KEYS.has(key)) record[key] = copyValue(innerValue)
  return record
}

const BLOCK_SCALAR_START = /:[ \t]*[>|]\d*[+-]?[ \t]*$/

/** Removes commas at the ends of lines, except inside quotes, brackets and block scalars. */
export function dropTrailingCommas(text: string): string {
  let quote = ''
  let depth = 0
  /** Indentation of the line that started the current block scalar, or -1 outside of one. */
  let blockIndent = -1
  return text
    .split('\n')
    .map(line => {
      const indent = line.length - line.trimStart().length
      if (blockIndent >= 0 && (line.trim() === '' || indent > blockIndent)) return line
      blockIndent = -1
      let end = 0
      for (; end < line.length; end++) {
        const char = line[end]!
        if (quote) {
          if (char === '\\' && quote === '"') end++
          else if (char === quote) quote = ''
        } else if (char === '"' || char === "'") quote = char
        else if (char === '[' || char === '{') depth++
        else if (char === ']' || char === '}') depth = Math.max(0, depth - 1)
        else if (char === '#' && (end === 0 || /[ \t]/.test(line[end - 1]!))) break
      }
      if (quote || depth > 0) return line
      const content = line.slice(0, end)
      if (BLOCK_SCALAR_START.test(content)) {
        blockIndent = indent
        return line
      }
      const trimmed = content.trimEnd()
      if (!trimmed.endsWith(',')) return line
      return trimmed.slice(0, -1) + content.slice(trimmed.length) + line.slice(end)
    })
    .join('\n')
}
