// Reads the data in braces that vertices, groups and links carry: YAML that is often written like JSON.
import { emptyRecord, isPlainObject } from '../../reading/config.ts'
import { parseYaml } from '../../reading/yaml.ts'

/** Fails as the YAML reader does. */
export function readAgentflowData(text: string): unknown {
  if (!text.includes('\n')) return copyPlainValue(parseYaml(`{\n${text}\n}`))
  try {
    return copyPlainValue(parseYaml(`${text}\n`))
  } catch (error) {
    const without = dropTrailingCommas(text)
    if (without === text) throw error
    try {
      return copyPlainValue(parseYaml(`${without}\n`))
    } catch {
      throw error
    }
  }
}

const UNSAFE_KEYS = new Set(['__proto__', 'constructor', 'prototype'])

/** What callers get is theirs to merge into records of their own. The reader limits how deep it goes. */
function copyPlainValue(value: unknown): unknown {
  if (value === null) return emptyRecord()
  return copy(value)
}

function copy(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copy)
  if (!isPlainObject(value)) return value
  const record = emptyRecord()
  for (const [key, inner] of Object.entries(value)) if (!UNSAFE_KEYS.has(key)) record[key] = copy(inner)
  return record
}

const BLOCK_SCALAR = /:[ \t]*[>|]\d*[+-]?[ \t]*$/

/** Takes the comma off lines that end an entry with one; inside quotes, brackets and block texts it stays. */
export function dropTrailingCommas(text: string): string {
  let quote = ''
  let depth = 0
  /** The indentation of the line that opened a block text. */
  let block = -1
  return text
    .split('\n')
    .map(line => {
      const indent = line.length - line.trimStart().length
      if (block >= 0 && (line.trim() === '' || indent > block)) return line
      block = -1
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
      if (BLOCK_SCALAR.test(content)) {
        block = indent
        return line
      }
      const shown = content.trimEnd()
      if (!shown.endsWith(',')) return line
      return shown.slice(0, -1) + content.slice(shown.length) + line.slice(end)
    })
    .join('\n')
}
