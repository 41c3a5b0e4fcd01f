// What an approval asks for: piece by piece for its card, and whole for everyone who wants to see all that they allow.
import { withoutEnds } from '@/i18n/visibleText'
import { clip, type PayloadRecord } from '../tools/payload'
import { quotedWord } from '../tools/shell/wrappers'
import { parseJsonRecord } from '../tools/toolInput'
import type { AskedFor, PromptQuestion } from './types'

const CONTENT_LENGTH = 400
const COMMAND_MARK = '$ '

type ApprovalPrompt = Pick<PromptQuestion, 'prompt' | 'wholePrompt' | 'isCut'> & {
  asked: readonly AskedFor[]
}

export function approvalPrompt(
  kind: string | undefined,
  detail: string,
  filePaths: readonly string[],
): ApprovalPrompt {
  const paths = filePaths.filter(path => path.trim())
  const call = toolCallIn(detail)
  const asked = askedFor(kind, detail, paths, call)
  const prompt = shortPrompt(detail, call, asked) || paths.join('\n')
  const isWhole = call && !call.isCut
  const told = isWhole ? everyArgument(call, asked) : call ? detail : detail.trim() ? prompt : ''
  const unnamed = paths.filter(path => !told.includes(path))
  const whole = [told, unnamed.join('\n')].filter(Boolean).join('\n\n')
  const isCut = call ? call.isCut : detail.trimEnd().endsWith('…')
  return {
    prompt,
    ...(whole && whole !== prompt && { wholePrompt: whole }),
    ...(isCut && { isCut }),
    asked,
  }
}

interface DescribedCall {
  name: string
  input: PayloadRecord
  /** The computer sent only the beginning of the arguments. */
  isCut: boolean
}

/** "Edit: {…}"; null for a plain text. */
function toolCallIn(detail: string): DescribedCall | null {
  const [, name, json] = /^([\w.-]+): (\{[\s\S]*[}…])$/.exec(detail.trim()) ?? []
  if (!name || !json) return null
  const isCut = json.endsWith('…')
  const whole = isCut ? closed(json) : json
  const input = parseJsonRecord(whole)
  // Of two arguments of one name the first would be lost: a command that only looks like a call may run it.
  return input && quotesIn(whole) === quotesIn(JSON.stringify(input)) ? { name, input, isCut } : null
}

const quotesIn = (json: string) => json.replace(/\\./g, '').split('"').length

/** The beginning of a record, up to somewhere within its last text. */
const closed = (json: string) =>
  `${json.slice(0, -1).replace(/((?:^|[^\\])(?:\\\\)*)\\(?:u[\da-f]{0,3})?$/i, '$1')}…"}`

const COMMANDS = ['command', 'cmd']
const PATHS = ['file_path', 'path', 'notebook_path']
const FOLDERS = new Set(['workdir', 'cwd', 'working_directory', 'workingDirectory', 'working_dir'])

/** What may stand beside a command, and beside a path, without changing what is run or which file it is. */
const BESIDE_COMMAND = new Set(
  'description justification timeout timeout_ms yield_time_ms max_output_tokens run_in_background login tty'.split(
    ' ',
  ),
)
const BESIDE_PATH = new Set(
  'description content old_string new_string replace_all edits new_source cell_id cell_type edit_mode offset limit pages'.split(
    ' ',
  ),
)

/** The computer itself says which files are meant; an agent's arguments may say anything. */
function askedFor(
  kind: string | undefined,
  detail: string,
  filePaths: readonly string[],
  call: DescribedCall | null,
): AskedFor[] {
  const line = withoutEnds(detail)
  if (filePaths.length > 0 && (kind === 'file-change' || kind === 'file-read' || !line))
    return filePaths.map(text => ({ is: 'path', text }))
  if (!line) return []
  if (call) return askedByCall(kind, line, call)
  const isMarked = line.startsWith(COMMAND_MARK)
  if (kind === 'command' || isMarked)
    return [{ is: 'command', text: isMarked ? line.slice(COMMAND_MARK.length) : line }]
  // What has several lines is no single path.
  if (line.includes('\n')) return [{ is: 'text', text: line }]
  return [{ is: 'path', text: /^(?:Edit|MultiEdit|NotebookEdit|Write|Read) (\S.*)$/.exec(line)?.[1] ?? line }]
}

/** One command or one path among known company is shown by itself. Whatever else there is stays as it came. */
function askedByCall(
  kind: string | undefined,
  line: string,
  { name, input, isCut }: DescribedCall,
): AskedFor[] {
  const given = Object.keys(input).filter(key => input[key] !== null && input[key] !== '')
  const subjects = [...COMMANDS, ...PATHS].filter(key => given.includes(key))
  const [subject = ''] = subjects
  const isCommand = subject ? COMMANDS.includes(subject) : kind === 'command'
  const is = isCommand ? 'argument' : 'text'
  // Behind the cut there may be anything, unless it went through the command itself.
  if (isCut && !(isCommand && given.at(-1) === subject)) return [{ is, text: line }]
  const folders = given.filter(key => isCommand && FOLDERS.has(key))
  const [place] = folders.length === 1 ? folders : []
  // A command can look like a call: then a shell reads each of its lines, and runs what stands in its quotes.
  const runs = (value: unknown) => kind === 'command' && /[$`]/.test(JSON.stringify(value))
  const hasLines = kind === 'command' && line.includes('\n')
  const company = isCommand ? BESIDE_COMMAND : BESIDE_PATH
  const others = given.filter(
    key => !subjects.includes(key) && key !== place && (!company.has(key) || runs(input[key])),
  )
  const shown = [...subjects, ...others]
  const only = shown.length === 1 && subject && !hasLines && writtenOut(input[subject])
  return [
    ...(place ? [{ is: 'folder', name: place, text: plainText(input[place]) } as const] : []),
    ...(subject ? [] : [{ is, text: name } as const]),
    ...(only
      ? [{ is: isCommand ? 'command' : 'path', text: only } as const]
      : shown.map((key): AskedFor => ({ is, text: `${key}: ${plainText(input[key])}` }))),
  ]
}

/** Some agents give a command word by word. */
function writtenOut(value: unknown): string | null {
  if (typeof value === 'string') return value
  if (!Array.isArray(value) || !value.every(word => typeof word === 'string')) return null
  return value.map(quotedWord).join(' ')
}

function shortPrompt(detail: string, call: DescribedCall | null, asked: readonly AskedFor[]): string {
  const command = asked.find(({ is }) => is === 'command')
  if (command) return COMMAND_MARK + command.text
  if (!call) return detail
  const path = asked.find(({ is }) => is === 'path')
  if (!path) return asked.map(({ text }) => text).join('\n')
  const head = `${call.name} ${path.text}`
  const content = ['content', 'new_string', 'new_source'].map(key => call.input[key]).find(Boolean)
  if (typeof content !== 'string') return head
  return `${head}\n\n${clip(content, CONTENT_LENGTH)}`.trimEnd()
}

/** The command or the tool's name, and below it each other argument under its name. */
function everyArgument({ name, input }: DescribedCall, asked: readonly AskedFor[]): string {
  const command = asked.find(({ is }) => is === 'command')
  const rest = Object.keys(input).filter(key => !(command && COMMANDS.includes(key) && input[key]))
  return [
    command ? COMMAND_MARK + command.text : name,
    ...rest.map(key => argumentText(key, input[key])),
  ].join(command ? '\n\n' : '\n')
}

const plainText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))

function argumentText(key: string, value: unknown): string {
  const text = typeof value === 'string' ? value : JSON.stringify(value, null, 2)
  return text.includes('\n') ? `${key}:\n${text}` : `${key}: ${text}`
}
