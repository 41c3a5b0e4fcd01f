// Builds the texts of an approval request: what its card shows, and the full text with everything that the user would
// allow.
import { trimAsciiWhitespace } from '@/i18n/invisibleCharacters'
import { asText, truncate, type UnknownRecord } from '../tools/payloadValues'
import { joinCommandWords } from '../tools/shell/unwrapShellCommand'
import { parseJsonRecord } from '../tools/toolInput'
import type { ItemToApprove, PromptQuestion } from './conversationTypes'

const MAX_CONTENT_CHARS = 400
const COMMAND_PREFIX = '$ '

type ApprovalPrompt = Pick<PromptQuestion, 'prompt' | 'wholePrompt' | 'isCut'> & {
  asked: readonly ItemToApprove[]
  /** The files and folders that a request to read names. */
  readPaths: readonly string[]
}

export function approvalPrompt(
  kind: string | undefined,
  detail: string,
  filePaths: readonly string[],
): ApprovalPrompt {
  const paths = filePaths.filter(path => path.trim())
  const call = parseToolCall(detail)
  const items = itemsToApprove(kind, detail, paths, call)
  const prompt = shortPrompt(detail, call, items) || paths.join('\n')
  const isComplete = call && !call.isCut
  const detailText = isComplete ? fullPrompt(call, items) : call ? detail : detail.trim() ? prompt : ''
  const unmentionedPaths = paths.filter(path => !detailText.includes(path))
  const fullText = [detailText, unmentionedPaths.join('\n')].filter(Boolean).join('\n\n')
  const isCut = call ? call.isCut : detail.trimEnd().endsWith('…')
  return {
    prompt,
    ...(fullText && fullText !== prompt && { wholePrompt: fullText }),
    ...(isCut && { isCut }),
    asked: items,
    readPaths:
      call && paths.length === 0
        ? PATH_ARGUMENTS.flatMap(key => asText(call.input[key]) ?? [])
        : items.map(({ text }) => text),
  }
}

interface ParsedToolCall {
  name: string
  input: UnknownRecord
  /** True if the computer sent only the beginning of the arguments. */
  isCut: boolean
}

/** Parses a detail such as "Edit: {…}". Returns null for plain text. */
function parseToolCall(detail: string): ParsedToolCall | null {
  const [, name, json] = /^([\w.-]+): (\{[\s\S]*[}…])$/.exec(detail.trim()) ?? []
  if (!name || !json) return null
  const isCut = json.endsWith('…')
  const completeJson = isCut ? closeTruncatedJson(json) : json
  const input = parseJsonRecord(completeJson)
  // Reject JSON in which an argument appears twice. `JSON.parse` drops the first one, which could hide a command. In
  // that case, the parsed input has fewer quotes than the text.
  return input && countQuotes(completeJson) === countQuotes(JSON.stringify(input))
    ? { name, input, isCut }
    : null
}

const countQuotes = (json: string) => json.replace(/\\./g, '').split('"').length

/** Completes JSON that was cut off within its last string, so that it can be parsed. */
const closeTruncatedJson = (json: string) =>
  `${json.slice(0, -1).replace(/((?:^|[^\\])(?:\\\\)*)\\(?:u[\da-f]{0,3})?$/i, '$1')}…"}`

const COMMAND_ARGUMENTS = ['command', 'cmd']
const PATH_ARGUMENTS = ['file_path', 'path', 'notebook_path']
const FOLDER_ARGUMENTS = new Set(['workdir', 'cwd', 'working_directory', 'workingDirectory', 'working_dir'])

/**
 * Arguments that aren't shown next to a command or a path, because they don't change what is run or which file is used.
 */
const HIDDEN_COMMAND_ARGUMENTS = new Set(
  'description justification timeout timeout_ms yield_time_ms max_output_tokens run_in_background login tty'.split(
    ' ',
  ),
)
const HIDDEN_PATH_ARGUMENTS = new Set(
  'description content old_string new_string replace_all edits new_source cell_id cell_type edit_mode offset limit pages'.split(
    ' ',
  ),
)

/**
 * Returns what an approval would run or change. File paths that the computer sent take precedence over the agent's
 * arguments, because the arguments may claim anything.
 */
function itemsToApprove(
  kind: string | undefined,
  detail: string,
  filePaths: readonly string[],
  call: ParsedToolCall | null,
): ItemToApprove[] {
  const trimmedDetail = trimAsciiWhitespace(detail)
  if (filePaths.length > 0 && (kind === 'file-change' || kind === 'file-read' || !trimmedDetail))
    return filePaths.map(text => ({ is: 'path', text }))
  if (!trimmedDetail) return []
  if (call) return itemsToApproveOfCall(kind, trimmedDetail, call)
  const isMarked = trimmedDetail.startsWith(COMMAND_PREFIX)
  if (kind === 'command' || isMarked)
    return [{ is: 'command', text: isMarked ? trimmedDetail.slice(COMMAND_PREFIX.length) : trimmedDetail }]
  // Text with several lines can't be a single path.
  if (trimmedDetail.includes('\n')) return [{ is: 'text', text: trimmedDetail }]
  return [
    {
      is: 'path',
      text: /^(?:Edit|MultiEdit|NotebookEdit|Write|Read) (\S.*)$/.exec(trimmedDetail)?.[1] ?? trimmedDetail,
    },
  ]
}

/**
 * Returns what a tool call would run or change. A single command or path is shown without the name of its argument. If
 * there are other relevant arguments, all are shown with their names.
 */
function itemsToApproveOfCall(
  kind: string | undefined,
  trimmedDetail: string,
  { name, input, isCut }: ParsedToolCall,
): ItemToApprove[] {
  const nonEmptyKeys = Object.keys(input).filter(key => input[key] !== null && input[key] !== '')
  const subjectKeys = [...COMMAND_ARGUMENTS, ...PATH_ARGUMENTS].filter(key => nonEmptyKeys.includes(key))
  const [subject = ''] = subjectKeys
  const isCommand = subject ? COMMAND_ARGUMENTS.includes(subject) : kind === 'command'
  const is = isCommand ? 'argument' : 'text'
  // Show the text as received if it was cut off, because the missing part may contain any argument. Only a cut within
  // the command itself is harmless.
  if (isCut && !(isCommand && nonEmptyKeys.at(-1) === subject)) return [{ is, text: trimmedDetail }]
  const folders = nonEmptyKeys.filter(key => isCommand && FOLDER_ARGUMENTS.has(key))
  const [folderKey] = folders.length === 1 ? folders : []
  // Show arguments that may run code. A shell command can be written to look like a tool call, and the shell also runs
  // its other lines and code within quotes.
  const mayRunCode = (value: unknown) => kind === 'command' && /[$`]/.test(JSON.stringify(value))
  const hasLines = kind === 'command' && trimmedDetail.includes('\n')
  const hiddenArguments = isCommand ? HIDDEN_COMMAND_ARGUMENTS : HIDDEN_PATH_ARGUMENTS
  const otherKeys = nonEmptyKeys.filter(
    key =>
      !subjectKeys.includes(key) &&
      key !== folderKey &&
      (!hiddenArguments.has(key) || mayRunCode(input[key])),
  )
  const shownKeys = [...subjectKeys, ...otherKeys]
  const singleItemText = shownKeys.length === 1 && subject && !hasLines && joinCommandWords(input[subject])
  return [
    ...(folderKey ? [{ is: 'folder', name: folderKey, text: plainText(input[folderKey]) } as const] : []),
    ...(subject ? [] : [{ is, text: name } as const]),
    ...(singleItemText
      ? [{ is: isCommand ? 'command' : 'path', text: singleItemText } as const]
      : shownKeys.map((key): ItemToApprove => ({ is, text: `${key}: ${plainText(input[key])}` }))),
  ]
}

function shortPrompt(detail: string, call: ParsedToolCall | null, items: readonly ItemToApprove[]): string {
  const command = items.find(({ is }) => is === 'command')
  if (command) return COMMAND_PREFIX + command.text
  if (!call) return detail
  const path = items.find(({ is }) => is === 'path')
  if (!path) return items.map(({ text }) => text).join('\n')
  const head = `${call.name} ${path.text}`
  const content = ['content', 'new_string', 'new_source'].map(key => call.input[key]).find(Boolean)
  if (typeof content !== 'string') return head
  return `${head}\n\n${truncate(content, MAX_CONTENT_CHARS)}`.trimEnd()
}

/** The command or the name of the tool, followed by all other arguments with their names. */
function fullPrompt({ name, input }: ParsedToolCall, items: readonly ItemToApprove[]): string {
  const command = items.find(({ is }) => is === 'command')
  const otherKeys = Object.keys(input).filter(
    key => !(command && COMMAND_ARGUMENTS.includes(key) && input[key]),
  )
  return [
    command ? COMMAND_PREFIX + command.text : name,
    ...otherKeys.map(key => argumentText(key, input[key])),
  ].join(command ? '\n\n' : '\n')
}

const plainText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))

function argumentText(key: string, value: unknown): string {
  const text = typeof value === 'string' ? value : JSON.stringify(value, null, 2)
  return text.includes('\n') ? `${key}:\n${text}` : `${key}: ${text}`
}
