// Finds out what a shell command does without running it, so that a step can show "notes.md" instead of the complete
// line. Only commands that clearly read, list or search files or inspect a git repository are recognized. All others
// are shown as commands. For lines with several commands, see `commandLineDisplay.ts`.

import type { ShellIntent } from '../../conversation/conversationTypes'
import { compactPath } from '../../files/paths'
import { truncate } from '../payloadValues'
import {
  executableBaseName,
  hasCompoundOrSideEffectSyntax,
  type ShellDialect,
  splitAtOperators,
  tokenizeSimpleArgs,
} from './shellSyntax'
import { unwrapShellCommand } from './unwrapShellCommand'

export interface ShellAnalysis {
  rawCommand: string
  /**
   * The unwrapped command, limited to 220 characters. Line breaks are kept: on one line, "cat a" and "rm b" would look
   * like a single harmless command.
   */
  command: string
  action: 'run' | 'read' | 'search'
  /** "git-status" stands for all git commands that change nothing, such as "git log". */
  intent: ShellIntent
  target: string
  /** Set if the command reads exactly one file. */
  filePath?: string
  targets: string[]
  isReadOnly: boolean
  /** The opposite of `isReadOnly`. Also true if it is unknown what the command does. */
  hasSideEffects: boolean
}

/** What a single command does if it only reads. */
type ReadOnlyCommand =
  | { intent: 'read'; files: string[] }
  | { intent: 'list'; folder: string }
  | { intent: 'search'; pattern: string | undefined }
  | { intent: 'git-status' }

const MAX_COMMAND_CHARS = 220
const MAX_SEARCH_TARGET_CHARS = 80

const wordSet = (text: string): ReadonlySet<string> => new Set(text.split(' '))

const FILE_CHANGING_PROGRAMS = wordSet('rm rmdir mv cp tee chmod chown touch mkdir dd truncate')
export const POSIX_READ_FILE_COMMAND_TOOLS = wordSet('cat head tail nl bat less more sed')
export const POWERSHELL_READ_FILE_COMMAND_TOOLS = wordSet('get-content gc type')
export const CMD_READ_FILE_COMMAND_TOOLS = wordSet('type')
export const SEARCH_COMMAND_TOOLS = wordSet('rg grep egrep fgrep ag ack')
export const FIND_COMMAND_TOOLS = wordSet('fd fdfind find')
const LISTING_PROGRAMS = wordSet('ls ll la dir tree get-childitem gci')

const READ_ONLY_GIT_COMMANDS = wordSet('status diff log show rev-parse ls-files describe')
const GIT_BRANCH_CHANGING_OPTIONS = wordSet('-d -D -m -M -c -C -f --delete --move --copy')
const GIT_OPTIONS_WITH_VALUE = wordSet('-C -c --git-dir --work-tree')
const FD_ACTION_OPTIONS = wordSet('-x --exec --exec-batch')
/** Options with which a search program changes files or runs other commands. */
const SEARCH_ACTION_OPTIONS: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  ['find', wordSet('-delete -exec -execdir -ok -okdir -fprint -fprintf -fls')],
  ['fd', FD_ACTION_OPTIONS],
  ['fdfind', FD_ACTION_OPTIONS],
])
export const SEARCH_OPTIONS_WITH_VALUE = wordSet(
  '-g --glob --iglob --include --exclude --exclude-dir -t --type -T --type-not -A -B -C --after-context --before-context --context -m --max-count --max-depth -M --max-columns --sort --sortr -j --threads',
)
const HEAD_OPTIONS_WITH_VALUE = wordSet('-n -c')
/** Options of programs that print files. The word after such an option isn't a file. */
const READER_OPTIONS_WITH_VALUE: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  ['head', HEAD_OPTIONS_WITH_VALUE],
  ['tail', HEAD_OPTIONS_WITH_VALUE],
  ['bat', wordSet('-r --line-range -l --language -H --highlight-line --style --theme --paging --color')],
])
const CONTENT_OPTIONS_WITH_VALUE = wordSet('-tail -head -totalcount -encoding -delimiter -readcount')

export function analyzeShellCommand(rawCommand: string): ShellAnalysis {
  const { command: inner, dialect } = unwrapShellCommand(rawCommand)
  const commandInOneLine = inner.replace(/\s+/g, ' ').trim()
  const commandWithLineBreaks = inner.trim().replace(/\s+/g, blanks => (blanks.includes('\n') ? '\n' : ' '))
  // A truncated line may continue with anything, so it doesn't count as a plain command.
  const isPlain =
    commandInOneLine !== '' &&
    !commandInOneLine.endsWith('…') &&
    !hasCompoundOrSideEffectSyntax(inner, dialect)
  const [commandWithoutComment = ''] = isPlain ? splitAtOperators(commandInOneLine, dialect).parts : []
  const readOnlyCommand = parseReadOnlyCommand(tokenizeSimpleArgs(commandWithoutComment), dialect)
  return {
    rawCommand,
    command: truncate(commandWithLineBreaks || rawCommand.trim(), MAX_COMMAND_CHARS),
    ...intentFields(readOnlyCommand, truncate(commandInOneLine || rawCommand.trim(), MAX_COMMAND_CHARS)),
    isReadOnly: readOnlyCommand !== null,
    hasSideEffects: readOnlyCommand === null,
  }
}

type IntentFields = Pick<ShellAnalysis, 'action' | 'intent' | 'target' | 'targets' | 'filePath'>

function intentFields(readOnlyCommand: ReadOnlyCommand | null, command: string): IntentFields {
  switch (readOnlyCommand?.intent) {
    case undefined:
      return { action: 'run', intent: 'command', target: command, targets: [] }
    case 'git-status':
      return { action: 'run', intent: 'git-status', target: command, targets: [command] }
    case 'list':
      return {
        action: 'search',
        intent: 'list',
        target: readOnlyCommand.folder,
        targets: [readOnlyCommand.folder],
      }
    case 'search': {
      const pattern = readOnlyCommand.pattern ?? command
      const target = truncate(pattern, MAX_SEARCH_TARGET_CHARS)
      return { action: 'search', intent: 'search', target, targets: [pattern] }
    }
    case 'read': {
      const targets = readOnlyCommand.files.map(compactPath)
      const fields: IntentFields = { action: 'read', intent: 'read', target: targets.join(', '), targets }
      return readOnlyCommand.files.length === 1 ? { ...fields, filePath: readOnlyCommand.files[0] } : fields
    }
  }
}

export function parseReadOnlyCommand(
  words: readonly string[],
  dialect: ShellDialect,
): ReadOnlyCommand | null {
  const program = executableBaseName(words[0] ?? '')
  const args = words.slice(1)
  if (FILE_CHANGING_PROGRAMS.has(program)) return null
  if (program === 'get-content' || program === 'gc' || (program === 'type' && dialect !== 'posix')) {
    const files = windowsReaderFiles(args, dialect)
    return files?.length ? { intent: 'read', files } : null
  }
  if (dialect === 'posix' && POSIX_READ_FILE_COMMAND_TOOLS.has(program)) {
    const files = posixReaderFiles(program, args)
    return files?.length ? { intent: 'read', files } : null
  }
  if (LISTING_PROGRAMS.has(program)) {
    const folder = args.find(arg => !arg.startsWith('-') && !(dialect === 'cmd' && arg.startsWith('/')))
    return { intent: 'list', folder: folder === undefined ? '.' : compactPath(folder) }
  }
  if (program === 'git') return isReadOnlyGitCommand(args) ? { intent: 'git-status' } : null
  if (args.some(arg => SEARCH_ACTION_OPTIONS.get(program)?.has(arg.toLowerCase()))) return null
  if (!SEARCH_COMMAND_TOOLS.has(program) && !FIND_COMMAND_TOOLS.has(program)) return null
  return { intent: 'search', pattern: program === 'find' ? findPattern(args) : searchPattern(args) }
}

/** Whether the argument names exactly one file, without variables or wildcards. */
function isPlainFileArg(word: string): boolean {
  return word !== '' && !/[$*?%@[\]]/.test(word)
}

function isOption(word: string): boolean {
  return word.length > 1 && word.startsWith('-')
}

/** The files that PowerShell's "Get-Content" or the "type" command of Windows prints; null if that isn't certain. */
function windowsReaderFiles(args: readonly string[], dialect: ShellDialect): string[] | null {
  const files: string[] = []
  for (let at = 0; at < args.length; at++) {
    let file = args[at] ?? ''
    if (dialect === 'powershell' && isOption(file)) {
      const option = file.toLowerCase()
      if (option === '-raw' || option === '-wait') continue
      const value = args[++at]
      if (value === undefined) return null
      if (CONTENT_OPTIONS_WITH_VALUE.has(option)) continue
      if (option !== '-path' && option !== '-literalpath') return null
      file = value
    } else if (dialect === 'cmd' && file.startsWith('/')) return null
    if (!isPlainFileArg(file)) return null
    files.push(file)
  }
  return files
}

/**
 * The files that a program such as "cat" prints. Null if that isn't certain. "sed" must have the option "-n", as in
 * "sed -n 1,5p a.txt". Without it, "sed" usually prints an edited text.
 */
function posixReaderFiles(program: string, args: readonly string[]): string[] | null {
  const files: string[] = []
  const isSed = program === 'sed'
  let isQuiet = !isSed
  let hasScript = !isSed
  for (let at = 0; at < args.length; at++) {
    const arg = args[at] ?? ''
    if (isOption(arg)) {
      if (isSed && (arg.startsWith('-i') || arg.startsWith('--in-place'))) return null
      if (isSed && (arg === '-n' || arg === '--quiet' || arg === '--silent')) isQuiet = true
      else if (isSed && (arg === '-e' || arg === '--expression')) {
        hasScript = true
        at++
      } else if (READER_OPTIONS_WITH_VALUE.get(program)?.has(arg)) at++
    } else if (!hasScript) hasScript = true
    else if (isPlainFileArg(arg)) files.push(arg)
    else return null
  }
  return isQuiet ? files : null
}

function isReadOnlyGitCommand(args: readonly string[]): boolean {
  let at = 0
  for (; args[at]?.startsWith('-'); at++) if (GIT_OPTIONS_WITH_VALUE.has(args[at] ?? '')) at++
  const subcommand = args[at]?.toLowerCase() ?? ''
  const rest = args.slice(at + 1)
  if (subcommand === 'branch') return !rest.some(arg => GIT_BRANCH_CHANGING_OPTIONS.has(arg))
  if (subcommand === 'tag') return rest.length < 2 && /^(?!-)|^(?:-l|--list)$/.test(rest[0] ?? '')
  return READ_ONLY_GIT_COMMANDS.has(subcommand)
}

function findPattern(args: readonly string[]): string | undefined {
  const nameOptionIndex = args.findIndex(arg => arg === '-name' || arg === '-iname')
  return (nameOptionIndex >= 0 && args[nameOptionIndex + 1]) || args.find(arg => !arg.startsWith('-'))
}

function searchPattern(args: readonly string[]): string | undefined {
  for (let at = 0; at < args.length; at++) {
    const arg = args[at] ?? ''
    if (arg === '-e' || arg === '--regexp') return args[at + 1]
    if (SEARCH_OPTIONS_WITH_VALUE.has(arg)) at++
    else if (!arg.startsWith('-')) return arg
  }
  return undefined
}
