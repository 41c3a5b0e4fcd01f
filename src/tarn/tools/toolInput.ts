// The arguments of a tool call, which agents send as records, as JSON text, or only within a line of text.
import type { StructuredInputEntry } from '../conversation/types'
import { clip, isRecord, type PayloadRecord, textOf } from './payload'

const MOST_ENTRIES = 24
const VALUE_LENGTH = 2000

/** A record, or a text that holds one as JSON. */
export function parseJsonRecord(value: unknown): PayloadRecord | null {
  if (isRecord(value)) return value
  if (typeof value !== 'string' || !/^\s*\{/.test(value)) return null
  try {
    const parsed: unknown = JSON.parse(value)
    return isRecord(parsed) ? parsed : null
  } catch {
    return null
  }
}

/** One text, up to its end or that of the whole: read once, however many quotes there are. */
const TEXTS = /"[^"\\]*(?:\\.[^"\\]*)*("?)/gs

/** The texts in a record that the desktop cut short: '{"command":"npm run build && np…'. */
function parseCutRecord(json: unknown): PayloadRecord | null {
  if (typeof json !== 'string' || !/^\{.*…$/s.test(json)) return null
  const record: Record<string, unknown> = Object.create(null)
  let key = ''
  let keyEnd = 0
  for (const { 0: written, 1: closed, index } of json.matchAll(TEXTS)) {
    const isValue = key !== '' && /^\s*:\s*$/.test(json.slice(keyEnd, index))
    if (isValue) {
      const [name, text] = [key, closed ? written : `${written}"`].map(parsedText)
      if (name && text) record[name] ??= text
    }
    key = isValue ? '' : written
    keyEnd = index + written.length
  }
  return Object.keys(record).length > 0 ? record : null
}

function parsedText(json: string): string | undefined {
  try {
    return String(JSON.parse(json))
  } catch {
    return undefined
  }
}

export interface ToolDetailLine {
  /** Empty when the line names no tool. */
  tool: string
  input: PayloadRecord | null
  rest: string
}

/** "Bash: ls -la" names a tool, and so does "Read: {…}"; "C:\\tools" and "https://…" don't. */
export function parseToolDetailString(detail: string): ToolDetailLine {
  const line = detail.trim()
  const tool = /^(?![a-z]:[\\/])([\w.:-]+):(?!\/\/)\s*/i.exec(line)
  const rest = tool ? line.slice(tool[0].length) : line
  return { tool: tool?.[1] ?? '', input: parseJsonRecord(rest) ?? parseCutRecord(rest), rest }
}

/** All arguments of a call; where two places name one, the later place is closer to what was run. */
export function collectInputRecord(payload: PayloadRecord, detailInput: PayloadRecord | null): PayloadRecord {
  const data = isRecord(payload.data) ? payload.data : {}
  const item = isRecord(data.item) ? data.item : {}
  // Without a prototype, an argument named "__proto__" is an argument like any other.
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

export function extractStructuredInput(input: PayloadRecord): StructuredInputEntry[] | undefined {
  const entries: StructuredInputEntry[] = []
  for (const key of Object.keys(input)) {
    const value = key && !key.startsWith('_') && formatStructuredInputValue(input[key])
    if (value) entries.push({ key, value })
    if (entries.length === MOST_ENTRIES) break
  }
  return entries.length > 0 ? entries : undefined
}

export function formatStructuredInputValue(value: unknown): string | undefined {
  const text = displayText(value)
  return text === undefined ? undefined : clip(text, VALUE_LENGTH)
}

function displayText(value: unknown): string | undefined {
  if (typeof value === 'string') return textOf(value)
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
