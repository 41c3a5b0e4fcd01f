// What an approval asks for: short enough for a card, and whole for everyone who wants to see all that they allow.
import type { PayloadRecord } from '../tools/payload'
import { unescapeShellCall } from '../tools/shell/wrappers'
import { parseCutRecord, parseJsonRecord } from '../tools/toolInput'

const CONTENT_LENGTH = 400
const COMMAND_MARK = '$ '

export interface ApprovalPrompt {
  prompt: string
  /** Only when it says more than `prompt`. */
  wholePrompt?: string
}

export function approvalPrompt(
  kind: string | undefined,
  detail: string,
  filePaths: readonly string[],
): ApprovalPrompt {
  const prompt = shortPrompt(kind, detail, filePaths)
  const call = toolCallIn(detail)
  const told = call ? everyArgument(call) : isCutShort(detail) ? detail : detail.trim() ? prompt : ''
  const unnamed = filePaths.filter(path => path && !told.includes(path))
  const whole = [told, unnamed.join('\n')].filter(Boolean).join('\n\n')
  return whole && whole !== prompt ? { prompt, wholePrompt: whole } : { prompt }
}

function shortPrompt(kind: string | undefined, detail: string, filePaths: readonly string[]): string {
  const short = approvalDetail(detail)
  const line = detail.trim()
  if (kind === 'command' && line && !line.startsWith(COMMAND_MARK) && !short.startsWith(COMMAND_MARK))
    return COMMAND_MARK + unescapeShellCall(line)
  return short || filePaths.filter(Boolean).join('\n')
}

interface DescribedCall {
  name: string
  input: PayloadRecord
}

/** "Edit: {…}"; null for a plain text. */
function toolCallIn(detail: string, parse = parseJsonRecord): DescribedCall | null {
  const [, name, json] = /^([\w.-]+): (\{[\s\S]*[}…])$/.exec(detail.trim()) ?? []
  const input = name && json ? parse(json) : null
  return name && input ? { name, input } : null
}

/** The computer sent only the beginning of the arguments: all of it is shown as it came. */
function isCutShort(detail: string): boolean {
  return toolCallIn(detail, parseCutRecord) !== null
}

const firstOf = (input: PayloadRecord, ...keys: string[]) =>
  keys.map(key => input[key]).find(value => value !== undefined && value !== null)

/** Whole: a path's end alone could be that of any folder. */
function pathIn(input: PayloadRecord): string | undefined {
  const path = firstOf(input, 'file_path', 'path', 'notebook_path')
  return typeof path === 'string' ? path : undefined
}

/** The file that an agent wants to look into. */
export function requestedFile(detail: string): string | undefined {
  const call = toolCallIn(detail)
  return (call && pathIn(call.input)) || approvalDetail(detail).trim() || undefined
}

export function approvalDetail(detail: string): string {
  const call = toolCallIn(detail) ?? toolCallIn(detail, parseCutRecord)
  if (!call) return detail
  const { name, input } = call
  const command = firstOf(input, 'command', 'cmd')
  if (typeof command === 'string') return COMMAND_MARK + command
  const path = pathIn(input)
  if (path === undefined) return name
  const head = `${name} ${path}`
  const content = firstOf(input, 'content', 'new_string', 'new_source')
  if (typeof content !== 'string' || !content) return head
  const start = content.length > CONTENT_LENGTH ? `${content.slice(0, CONTENT_LENGTH - 1)}…` : content
  return `${head}\n\n${start}`.trimEnd()
}

/** The command or the tool's name, and below it each other argument under its name. */
function everyArgument({ name, input }: DescribedCall): string {
  const command = firstOf(input, 'command', 'cmd')
  const isCommand = typeof command === 'string'
  const rest = Object.keys(input).filter(key => !(isCommand && input[key] === command))
  return [isCommand ? COMMAND_MARK + command : name, ...rest.map(key => argumentText(key, input[key]))].join(
    isCommand ? '\n\n' : '\n',
  )
}

function argumentText(key: string, value: unknown): string {
  const text = typeof value === 'string' ? value : JSON.stringify(value, null, 2)
  return text.includes('\n') ? `${key}:\n${text}` : `${key}: ${text}`
}
