// Whole command lines as a reader sees them: what kind of work a line is, which files it reads, and the pieces
// from which a step says it in words. A line of several reads is still a read; "| head" behind a search changes
// nothing.
import { memoOf } from '../../memo'
import { POSIX_READ_FILE_COMMAND_TOOLS, readPlainCommand, SEARCH_COMMAND_TOOLS } from './analysis'
import { firstExecutableName, programName, splitAtOperators, tokenizeSimpleArgs } from './syntax'
import { unwrapShell, unwrapShellCommand } from './wrappers'

export {
  CMD_READ_FILE_COMMAND_TOOLS,
  FIND_COMMAND_TOOLS,
  POSIX_READ_FILE_COMMAND_TOOLS,
  POWERSHELL_READ_FILE_COMMAND_TOOLS,
  SEARCH_COMMAND_TOOLS,
} from './analysis'
export {
  firstExecutableName as firstCommandExecutable,
  tokenizeSimpleArgs as tokenizeCommandArgs,
} from './syntax'
export { nameCalledProgram, stripSetupPreambles as stripCommandDisplayWrappers } from './wrappers'

export type CommandVisualKind = 'read' | 'search' | 'git' | 'github' | 'terminal'

interface LineReading {
  kind: CommandVisualKind | undefined
  /** Of a line that only reads files. */
  files: string[] | null
}

const words = (text: string): ReadonlySet<string> => new Set(text.split(' '))

/** Programs that only shape what the command before them printed. */
const FILTERS: ReadonlySet<string> = new Set([
  ...POSIX_READ_FILE_COMMAND_TOOLS,
  ...SEARCH_COMMAND_TOOLS,
  ...words('awk column cut jq sort tr uniq wc'),
])
/** Programs that say or do nothing of their own between others. */
const SILENT = words('cd echo printf pwd true :')
const IN_A_ROW = words('&& || ; \n \r')

const readings = memoOf<LineReading>(256)

/** Undefined for an empty line. */
export function resolveCommandVisualKind(line: string): CommandVisualKind | undefined {
  return readings(line, () => readLine(line)).kind
}

/** The files of a line that does nothing but read files, else null. */
export function deriveCommandReadTargets(line: string): string[] | null {
  return readings(line, () => readLine(line)).files
}

function readLine(line: string): LineReading {
  const { command, dialect } = unwrapShellCommand(line)
  if (!command) return { kind: undefined, files: null }
  // A line that was cut short may go on with anything.
  if (command.endsWith('…')) return { kind: kindOfProgram(command), files: null }
  const { parts, operators } = splitAtOperators(command, dialect, true)
  const files: string[] = []
  let searches = false
  for (const [index, part] of parts.entries()) {
    const operator = operators[index - 1]
    const args = tokenizeSimpleArgs(part)
    const program = programName(args[0] ?? '')
    if (
      operator === '|' &&
      FILTERS.has(program) &&
      !args.some(arg => arg.startsWith('-i') && program === 'sed')
    )
      continue
    if (operator !== undefined && !IN_A_ROW.has(operator))
      return { kind: kindOfProgram(command), files: null }
    if (SILENT.has(program) || args.length === 0) continue
    const reading = readPlainCommand(args, dialect)
    if (reading?.intent === 'read') files.push(...reading.files)
    else if (reading?.intent === 'search' || reading?.intent === 'list') searches = true
    else return { kind: kindOfProgram(command), files: null }
  }
  if (searches) return { kind: 'search', files: null }
  return files.length > 0 ? { kind: 'read', files: [...new Set(files)] } : { kind: 'terminal', files: null }
}

function kindOfProgram(command: string): CommandVisualKind {
  const program = firstExecutableName(command).replace(/\.exe$/, '')
  if (program === 'git') return 'git'
  return program === 'gh' ? 'github' : 'terminal'
}

/** What the shell was started with; the line itself when it starts none. */
export function unwrapShellCommandIfPresent(line: string): string {
  return unwrapShell(line).command
}

/** Comments and "set -e", with which scripts begin. */
const OPENING_LINES = /^(?:#.*\n\s*|set(?: +(?:[-+]\w+|pipefail))+ *(?:&&|;|\n)\s*)+/
/** The end of a line that goes on in the next. */
const UNFINISHED = /^$|[({]$|\b(?:do|then|else|in)$/

/** What is left to show when a line is shown as it was run. Commands on lines of their own become "a; b". */
export function deriveCommandScript(line: string): string {
  const { command, dialect } = unwrapShellCommand(line)
  const lines = command
    .replace(/\\\r?\n/g, ' ')
    .replace(/\r\n/g, '\n')
    .replace(OPENING_LINES, '')
  const { parts, operators } = splitAtOperators(lines, dialect)
  let script = ''
  let isText = false
  for (const [at, part] of parts.entries()) {
    const operator = operators[at] ?? ''
    // What follows "<<" is no command.
    isText ||= operator === '<<'
    const isEnd = operator === '\n' && !isText && !UNFINISHED.test(part.trim())
    script += part + (isEnd ? '; ' : operator)
  }
  return script.trim()
}

/** "cat a" of "cat a | head && rm b". */
export function firstShellCommandSegment(line: string): string {
  const { parts } = splitAtOperators(line, 'posix', true)
  return parts.find(part => part.trim())?.trim() ?? ''
}

/** The program's bare name in small letters, and its arguments as written. */
export function splitToolAndArgs(command: string): [tool: string, args: string] {
  const [, word = '', args = ''] = /^\s*("[^"]+"|'[^']+'|\S+)\s*(.*)$/s.exec(command) ?? []
  return [firstExecutableName(word).replace(/\.exe$/, ''), args.trim()]
}
