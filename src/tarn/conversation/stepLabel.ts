// Creates a fallback label for a work step, from the agent's own description of the step.
import { isRecord, truncate } from '../tools/payloadValues'

const MAX_LABEL_CHARS = 140

/** Joins a text into one line of at most 140 characters. Undefined if the text is empty. */
export function toTruncatedLine(value: unknown): string | undefined {
  const line = typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : ''
  return line ? truncate(line, MAX_LABEL_CHARS) : undefined
}

/** "Read: {"file_path":"/repo/plan.md"}" becomes "Read plan.md". */
export function stepLabel(rawDetail: string, toolName: string, fallbackLabel: string): string {
  const line = rawDetail.replace(/\s+/g, ' ').trim()
  if (!line || line.endsWith(': {}')) return toolName || fallbackLabel
  const [, name, json] = /^([\w.-]+): (\{.*\})$/.exec(line) ?? []
  const input = name && json ? parseRecord(json) : undefined
  if (!name || input === undefined) return toTruncatedLine(line) ?? ''
  const first = (...keys: string[]) => keys.map(key => input[key]).find(value => value != null)
  const command = first('command', 'cmd')
  if (typeof command === 'string') return toTruncatedLine(command) ?? name
  const path = first('file_path', 'path', 'notebook_path', 'filePath')
  const text =
    typeof path === 'string'
      ? path.slice(path.lastIndexOf('/') + 1) || path
      : first('pattern', 'query', 'url', 'description', 'prompt')
  return typeof text === 'string' ? (toTruncatedLine(`${name} ${text}`) ?? name) : name
}

function parseRecord(json: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(json)
    return isRecord(value) ? value : undefined
  } catch {
    return undefined
  }
}
