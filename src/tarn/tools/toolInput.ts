// Reads the arguments of a tool call, which agents send as records, as JSON text, or inside a line of text.
import type { StructuredInputEntry } from '../conversation/conversationTypes'
import { asText, isRecord, truncate, type UnknownRecord } from './payloadValues'

const MAX_ENTRIES = 24
const MAX_VALUE_CHARS = 2000

/** Accepts a record, or a JSON text that contains one. */
export function parseJsonRecord(value: unknown): UnknownRecord | null {
  if (isRecord(value)) return value
  if (typeof value !== 'string' || !/^\s*\{/.test(value)) return null
  try {
    const parsed: unknown = JSON.parse(value)
    return isRecord(parsed) ? parsed : null
  } catch {
    return null
  }
}

/**
 * Matches a JSON string, up to its closing quote or the end of the text. The pattern never backtracks, however many
 * quotes there are.
 */
const JSON_STRINGS = /"[^"\\]*(?:\\.[^"\\]*)*("?)/gs

/** Reads the strings in a JSON record that the desktop truncated, such as '{"command":"npm run build && np…'. */
function parseTruncatedRecord(json: unknown): UnknownRecord | null {
  if (typeof json !== 'string' || !/^\{.*…$/s.test(json)) return null
  const record: Record<string, unknown> = Object.create(null)
  let key = ''
  let keyEnd = 0
  for (const { 0: literal, 1: closingQuote, index } of json.matchAll(JSON_STRINGS)) {
    const isValue = key !== '' && /^\s*:\s*$/.test(json.slice(keyEnd, index))
    if (isValue) {
      const [name, text] = [key, closingQuote ? literal : `${literal}"`].map(parseJsonString)
      if (name && text) record[name] ??= text
    }
    key = isValue ? '' : literal
    keyEnd = index + literal.length
  }
  return Object.keys(record).length > 0 ? record : null
}

function parseJsonString(json: string): string | undefined {
  try {
    return String(JSON.parse(json))
  } catch {
    return undefined
  }
}

export interface ToolNameAndInput {
  /** Empty if the line names no tool. */
  tool: string
  input: UnknownRecord | null
  /** The line without the tool's name. */
  rest: string
}

/** "Bash: ls -la" and "Read: {…}" name a tool; "C:\\tools" and "https://…" don't. */
export function parseToolDetailString(toolCallLine: string): ToolNameAndInput {
  const line = toolCallLine.trim()
  const tool = /^(?![a-z]:[\\/])([\w.:-]+):(?!\/\/)\s*/i.exec(line)
  const rest = tool ? line.slice(tool[0].length) : line
  return { tool: tool?.[1] ?? '', input: parseJsonRecord(rest) ?? parseTruncatedRecord(rest), rest }
}

/**
 * Merges all arguments of a call. If several fields have the same argument, the last one counts, because it is closest
 * to what was run.
 */
export function collectInputRecord(
  toolCallPayload: UnknownRecord,
  detailInput: UnknownRecord | null,
): UnknownRecord {
  const data = isRecord(toolCallPayload.data) ? toolCallPayload.data : {}
  const item = isRecord(data.item) ? data.item : {}
  // Without a prototype, an argument named "__proto__" is stored like any other.
  const merged: Record<string, unknown> = Object.create(null)
  for (const source of [
    detailInput,
    data.rawInput,
    item.rawInput,
    data.arguments ?? data.args ?? data.params,
    item.arguments ?? item.args ?? item.params,
    data.input,
    item.input,
  ]) {
    const record = parseJsonRecord(source)
    if (record) for (const key of Object.keys(record)) merged[key] = record[key]
  }
  return merged
}

export function extractStructuredInput(toolArguments: UnknownRecord): StructuredInputEntry[] | undefined {
  const entries: StructuredInputEntry[] = []
  for (const key of Object.keys(toolArguments)) {
    const value = key && !key.startsWith('_') && formatStructuredInputValue(toolArguments[key])
    if (value) entries.push({ key, value })
    if (entries.length === MAX_ENTRIES) break
  }
  return entries.length > 0 ? entries : undefined
}

export function formatStructuredInputValue(toolArgument: unknown): string | undefined {
  const text = displayText(toolArgument)
  return text === undefined ? undefined : truncate(text, MAX_VALUE_CHARS)
}

function displayText(value: unknown): string | undefined {
  if (typeof value === 'string') return asText(value)
  if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  if (typeof value !== 'object' || value === null) return undefined
  if (Array.isArray(value)) {
    if (value.length === 0) return undefined
    if (value.every(element => ['string', 'number', 'boolean'].includes(typeof element)))
      return value.join(', ')
  }
  try {
    return JSON.stringify(value, null, 2)
  } catch {
    return undefined
  }
}
