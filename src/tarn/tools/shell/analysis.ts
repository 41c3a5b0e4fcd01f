// Tells what a shell command does, so that a step can say "notes.md" instead of the whole line. Nothing is run;
// whatever is not plainly a read, a listing, a search or a look at git stays a command.

import type { ShellIntent } from '../../conversation/types'
import { compactPath } from '../../files/paths'
import { clip } from '../payload'
import { type Dialect, hasCompoundOrSideEffectSyntax, programName, tokenizeSimpleArgs } from './syntax'
import { unwrapShellCommand } from './wrappers'

/**
 * The facts all follow from one reading: if the command is recognized, `isReadOnly` is true,
 * otherwise `hasSideEffects` is. The two are never equal.
 */
export interface ShellAnalysis {
  rawCommand: string
  /**
   * Unwrapped, at most 220 characters. It keeps its lines: on one line, "cat a" and "rm b" below it would read
   * as one harmless command.
   */
  command: string
  /**
   * A recognized git command also has the action "run", so use `isReadOnly`, not this field, to
   * tell whether a command changes something.
   */
  action: 'run' | 'read' | 'search'
  intent: ShellIntent
  target: string
  /** The file of a read that names exactly one. */
  filePath?: string
  /**
   * Empty if the command wasn't recognized. For a search this holds the pattern at full length,
   * while `target` may be cut.
   */
  targets: string[]
  isReadOnly: boolean
  hasSideEffects: boolean
}

/** What one plain command does; null when it is just a command. */
type CommandReading =
  | { intent: 'read'; files: string[] }
  | { intent: 'list'; folder: string }
  | { intent: 'search'; pattern: string | undefined }
  | { intent: 'git-status' }

const COMMAND_LENGTH = 220
const SEARCH_TARGET_LENGTH = 80

/**
 * The text is split at each single space, so a doubled space in a list would add an empty word to
 * the set.
 */
const words = (text: string): ReadonlySet<string> => new Set(text.split(' '))

const CHANGES_FILES = words('rm rmdir mv cp tee chmod chown touch mkdir dd truncate')
/**
 * Being listed here isn't enough for "sed": `posixReaderFiles` also requires a quiet option and
 * rejects in-place editing.
 */
export const POSIX_READ_FILE_COMMAND_TOOLS = words('cat head tail nl bat less more sed')
export const POWERSHELL_READ_FILE_COMMAND_TOOLS = words('get-content gc type')
export const CMD_READ_FILE_COMMAND_TOOLS = words('type')
export const SEARCH_COMMAND_TOOLS = words('rg grep egrep fgrep ag ack')
export const FIND_COMMAND_TOOLS = words('fd fdfind find')
const LISTS = words('ls ll la dir tree get-childitem gci')

const GIT_LOOKS = words('status diff log show rev-parse ls-files describe')
/**
 * Compared without changing case, which is why both "-d" and "-D" are listed.
 */
const GIT_BRANCH_CHANGES = words('-d -D -m -M -c -C -f --delete --move --copy')
/**
 * The word after one of these is a value, not the subcommand.
 */
const GIT_OPTIONS_WITH_VALUE = words('-C -c --git-dir --work-tree')
const FD_ACTS = words('-x --exec --exec-batch')
/** With these a search does something to what it finds. */
const SEARCH_ACTS: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  ['find', words('-delete -exec -execdir -ok -okdir -fprint -fprintf -fls')],
  ['fd', FD_ACTS],
  ['fdfind', FD_ACTS],
])
const SEARCH_OPTIONS_WITH_VALUE = words('-g --glob -t --type -A -B -C -m --max-count')
const CONTENT_OPTIONS_WITH_VALUE = words('-tail -head -totalcount -encoding -delimiter -readcount')

export function analyzeShellCommand(rawCommand: string): ShellAnalysis {
  const { command: inner, dialect } = unwrapShellCommand(rawCommand)
  // `line` is for splitting into words and for the target. The syntax check gets `inner` instead,
  // because here "cat a" and "rm b" on two lines have already become "cat a rm b", which looks
  // like one read of three files.
  const line = inner.replace(/\s+/g, ' ').trim()
  // A run of blanks that contains a line break shrinks to one line break, any other run to one
  // space.
  const lines = inner.trim().replace(/\s+/g, blanks => (blanks.includes('\n') ? '\n' : ' '))
  // A line that was cut short may go on with anything.
  const isPlain = line !== '' && !line.endsWith('…') && !hasCompoundOrSideEffectSyntax(inner, dialect)
  const reading = isPlain ? readPlainCommand(tokenizeSimpleArgs(line), dialect) : null
  return {
    rawCommand,
    command: clip(lines || rawCommand.trim(), COMMAND_LENGTH),
    ...factsOf(reading, clip(line || rawCommand.trim(), COMMAND_LENGTH)),
    isReadOnly: reading !== null,
    hasSideEffects: reading === null,
  }
}

type ReadingFacts = Pick<ShellAnalysis, 'action' | 'intent' | 'target' | 'targets' | 'filePath'>

/**
 * Turns a reading into the fields to show. `command` is the text to fall back on if the reading
 * offers nothing better.
 */
function factsOf(reading: CommandReading | null, command: string): ReadingFacts {
  switch (reading?.intent) {
    // A null reading ends up here, because `?.` makes its intent undefined.
    case undefined:
      return { action: 'run', intent: 'command', target: command, targets: [] }
    case 'git-status':
      return { action: 'run', intent: 'git-status', target: command, targets: [command] }
    case 'list':
      return { action: 'search', intent: 'list', target: reading.folder, targets: [reading.folder] }
    case 'search': {
      // A search such as "rg --files" has no pattern, so the command itself is shown.
      const pattern = reading.pattern ?? command
      const target = clip(pattern, SEARCH_TARGET_LENGTH)
      return { action: 'search', intent: 'search', target, targets: [pattern] }
    }
    case 'read': {
      const targets = reading.files.map(compactPath)
      const facts: ReadingFacts = { action: 'read', intent: 'read', target: targets.join(', '), targets }
      // `filePath` keeps the path as written, while `targets` holds the results of `compactPath`.
      return reading.files.length === 1 ? { ...facts, filePath: reading.files[0] } : facts
    }
  }
}

/**
 * Expects the words of a single command. Operators between commands aren't looked for here, so
 * callers must have split the line or ruled them out before.
 */
export function readPlainCommand(line: readonly string[], dialect: Dialect): CommandReading | null {
  const program = programName(line[0] ?? '')
  const args = line.slice(1)
  if (CHANGES_FILES.has(program)) return null
  // In a POSIX shell, "type" describes a command name instead of printing a file, so there it
  // isn't a read.
  if (program === 'get-content' || program === 'gc' || (program === 'type' && dialect !== 'posix')) {
    const files = contentFiles(args, dialect)
    return files?.length ? { intent: 'read', files } : null
  }
  if (dialect === 'posix' && POSIX_READ_FILE_COMMAND_TOOLS.has(program)) {
    const files = posixReaderFiles(program, args)
    // Without a file, as in a bare "cat", there is nothing to name, so this isn't a read.
    return files?.length ? { intent: 'read', files } : null
  }
  if (LISTS.has(program)) {
    // In cmd a leading slash marks a switch: "dir /b src" lists "src". Elsewhere it begins a path,
    // as in "ls /etc".
    const folder = args.find(arg => !arg.startsWith('-') && !(dialect === 'cmd' && arg.startsWith('/')))
    return { intent: 'list', folder: folder === undefined ? '.' : compactPath(folder) }
  }
  if (program === 'git') return onlyLooksAtGit(args) ? { intent: 'git-status' } : null
  // Must come before the search result below, or "find . -delete" would pass as a search.
  // Lowercasing lets "-x" also cover fd's "-X".
  if (args.some(arg => SEARCH_ACTS.get(program)?.has(arg.toLowerCase()))) return null
  if (!SEARCH_COMMAND_TOOLS.has(program) && !FIND_COMMAND_TOOLS.has(program)) return null
  return { intent: 'search', pattern: program === 'find' ? findPattern(args) : searchPattern(args) }
}

/** Neither a variable nor a wildcard: the name stands for one file. */
function isPlainFileArg(word: string): boolean {
  return word !== '' && !/[$*?%@[\]]/.test(word)
}

function isOption(word: string): boolean {
  return word.length > 1 && word.startsWith('-')
}

/** The files that Get-Content or "type" prints; null when it isn't sure which. */
function contentFiles(args: readonly string[], dialect: Dialect): string[] | null {
  const files: string[] = []
  for (let at = 0; at < args.length; at++) {
    let file = args[at] ?? ''
    if (dialect === 'powershell' && isOption(file)) {
      const option = file.toLowerCase()
      if (option === '-raw' || option === '-wait') continue
      // Moves on to the option's value, so that in "-Tail 5 a.txt" the 5 isn't taken for a file.
      const value = args[++at]
      if (value === undefined) return null
      if (CONTENT_OPTIONS_WITH_VALUE.has(option)) continue
      // It is unknown whether any other option takes a value, so the next word could be a file or
      // not.
      if (option !== '-path' && option !== '-literalpath') return null
      file = value
    } else if (dialect === 'cmd' && file.startsWith('/')) return null
    if (!isPlainFileArg(file)) return null
    files.push(file)
  }
  return files
}

/**
 * For "sed -n 1,5p a.txt", "-n" sets `isQuiet`, "1,5p" is taken as the script, and "a.txt" becomes
 * the only file.
 */
function posixReaderFiles(program: string, args: readonly string[]): string[] | null {
  const files: string[] = []
  const isSed = program === 'sed'
  // Both flags matter only for "sed"; other programs start with them already met.
  let isQuiet = !isSed
  let hasScript = !isSed
  for (let at = 0; at < args.length; at++) {
    const arg = args[at] ?? ''
    if (isOption(arg)) {
      // Compares the beginning, because a backup suffix may be attached, as in "-i.bak".
      if (isSed && (arg.startsWith('-i') || arg.startsWith('--in-place'))) return null
      if (isSed && (arg === '-n' || arg === '--quiet' || arg === '--silent')) isQuiet = true
      else if (isSed && (arg === '-e' || arg === '--expression')) {
        // The script is the value of this option, so the first plain word is already a file.
        hasScript = true
        at++
      } else if ((program === 'head' || program === 'tail') && (arg === '-n' || arg === '-c')) at++
    } else if (!hasScript) hasScript = true
    else if (isPlainFileArg(arg)) files.push(arg)
    else return null
  }
  return isQuiet ? files : null
}

function onlyLooksAtGit(args: readonly string[]): boolean {
  let at = 0
  // Skips options before the subcommand. In "git -C repo log", "-C" and "repo" are passed over and
  // "log" is found at index 2. "--git-dir=x" is one word and takes one step.
  for (; args[at]?.startsWith('-'); at++) if (GIT_OPTIONS_WITH_VALUE.has(args[at] ?? '')) at++
  const subcommand = args[at]?.toLowerCase() ?? ''
  const rest = args.slice(at + 1)
  if (subcommand === 'branch') return !rest.some(arg => GIT_BRANCH_CHANGES.has(arg))
  if (subcommand === 'tag') return rest.length < 2 && /^(?!-)|^(?:-l|--list)$/.test(rest[0] ?? '')
  return GIT_LOOKS.has(subcommand)
}

function findPattern(args: readonly string[]): string | undefined {
  const named = args.findIndex(arg => arg === '-name' || arg === '-iname')
  // "find src -name a.md" gives "a.md". Without a name, the first word that isn't an option is
  // used, so "find src -type f" gives "src".
  return (named >= 0 && args[named + 1]) || args.find(arg => !arg.startsWith('-'))
}

/**
 * For "rg -t ts foo src", "-t" and its value "ts" are skipped and "foo" is returned; the folder
 * after it is ignored.
 */
function searchPattern(args: readonly string[]): string | undefined {
  for (let at = 0; at < args.length; at++) {
    const arg = args[at] ?? ''
    // An explicit pattern option decides at once. If nothing follows it, the result is undefined
    // and `factsOf` shows the command.
    if (arg === '-e' || arg === '--regexp') return args[at + 1]
    if (SEARCH_OPTIONS_WITH_VALUE.has(arg)) at++
    else if (!arg.startsWith('-')) return arg
  }
  return undefined
}
