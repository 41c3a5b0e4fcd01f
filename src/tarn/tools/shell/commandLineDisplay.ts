// Finds out what a command line does and which files it reads, to describe it to the user. Unlike
// `analyzeShellCommand`, this also works for several commands in one line. Filters don't matter: a search followed by
// "| head" still counts as a search.
import { createMemo } from '../../memo'
import {
  POSIX_READ_FILE_COMMAND_TOOLS,
  parseReadOnlyCommand,
  SEARCH_COMMAND_TOOLS,
} from './analyzeShellCommand'
import { executableBaseName, firstExecutableName, splitAtOperators, tokenizeSimpleArgs } from './shellSyntax'
import { unwrapShellCommand, unwrapShellInvocation } from './unwrapShellCommand'

export {
  CMD_READ_FILE_COMMAND_TOOLS,
  FIND_COMMAND_TOOLS,
  POSIX_READ_FILE_COMMAND_TOOLS,
  POWERSHELL_READ_FILE_COMMAND_TOOLS,
  SEARCH_COMMAND_TOOLS,
  SEARCH_OPTIONS_WITH_VALUE,
} from './analyzeShellCommand'
export {
  firstExecutableName as firstCommandExecutable,
  tokenizeSimpleArgs as tokenizeCommandArgs,
} from './shellSyntax'
export {
  removePowerShellCallOperator,
  stripSetupPreambles as stripCommandDisplayWrappers,
} from './unwrapShellCommand'

export type CommandIconKind = 'read' | 'search' | 'git' | 'github' | 'terminal'

interface LineSummary {
  kind: CommandIconKind | undefined
  /** The files, if the line does nothing but read them. */
  files: string[] | null
  /** True if the line only searches or lists files, with a single command apart from filters. */
  isSingleSearch?: boolean
}

const wordSet = (text: string): ReadonlySet<string> => new Set(text.split(' '))

/** Programs that only filter or format the output of the previous command. */
const FILTER_PROGRAMS: ReadonlySet<string> = new Set([
  ...POSIX_READ_FILE_COMMAND_TOOLS,
  ...SEARCH_COMMAND_TOOLS,
  ...wordSet('awk column cut jq sort tr uniq wc'),
])
/** Programs that don't change what kind of work a line does. */
const NEUTRAL_PROGRAMS = wordSet('cd echo printf pwd true :')
const SEQUENCE_OPERATORS = wordSet('&& || ; \n \r')

const lineSummaryCache = createMemo<LineSummary>(256)

/** Undefined if the line is empty. */
export function resolveCommandVisualKind(commandLine: string): CommandIconKind | undefined {
  return lineSummaryCache(commandLine, () => summarizeLine(commandLine)).kind
}

export function isSingleSearch(commandLine: string): boolean {
  return lineSummaryCache(commandLine, () => summarizeLine(commandLine)).isSingleSearch ?? false
}

/** Returns the files that the line reads; null if the line does anything else. */
export function deriveCommandReadTargets(maybeFileReadingCommand: string): string[] | null {
  return lineSummaryCache(maybeFileReadingCommand, () => summarizeLine(maybeFileReadingCommand)).files
}

function summarizeLine(line: string): LineSummary {
  const { command, dialect } = unwrapShellCommand(line)
  if (!command) return { kind: undefined, files: null }
  // A truncated line may continue with anything, so don't claim that it only reads files.
  if (command.endsWith('…')) return { kind: kindOfProgram(command), files: null }
  const { parts, operators } = splitAtOperators(command, dialect, true)
  const files: string[] = []
  let searches = 0
  for (const [index, part] of parts.entries()) {
    const operator = operators[index - 1]
    const args = tokenizeSimpleArgs(part)
    const program = executableBaseName(args[0] ?? '')
    if (
      operator === '|' &&
      FILTER_PROGRAMS.has(program) &&
      !args.some(arg => arg.startsWith('-i') && program === 'sed')
    )
      continue
    if (operator !== undefined && !SEQUENCE_OPERATORS.has(operator))
      return { kind: kindOfProgram(command), files: null }
    if (NEUTRAL_PROGRAMS.has(program) || args.length === 0) continue
    const readOnlyCommand = parseReadOnlyCommand(args, dialect)
    if (readOnlyCommand?.intent === 'read') files.push(...readOnlyCommand.files)
    else if (readOnlyCommand?.intent === 'search' || readOnlyCommand?.intent === 'list') searches++
    else return { kind: kindOfProgram(command), files: null }
  }
  if (searches > 0)
    return { kind: 'search', files: null, isSingleSearch: searches === 1 && files.length === 0 }
  return files.length > 0 ? { kind: 'read', files: [...new Set(files)] } : { kind: 'terminal', files: null }
}

function kindOfProgram(command: string): CommandIconKind {
  const program = firstExecutableName(command).replace(/\.exe$/, '')
  if (program === 'git') return 'git'
  return program === 'gh' ? 'github' : 'terminal'
}

/** Returns the command that a shell is started with, or the line itself if it doesn't start a shell. */
export function unwrapShellCommandIfPresent(commandLine: string): string {
  return unwrapShellInvocation(commandLine).command
}

/** Comments and "set -e" at the start of a script. */
const SCRIPT_PREAMBLE = /^(?:#.*\n\s*|set(?: +(?:[-+]\w+|pipefail))+ *(?:&&|;|\n)\s*)+/
/** Matches a line that continues on the next one. */
const UNFINISHED_LINE = /^$|[({]$|\b(?:do|then|else|in)$/

/**
 * Returns the command as a step shows it, without the shell that runs it and without setup. Commands on separate lines
 * are joined as "a; b".
 */
export function deriveCommandScript(maybeShellWrappedCommand: string): string {
  const { command, dialect } = unwrapShellCommand(maybeShellWrappedCommand)
  const commandText = command
    .replace(/\\\r?\n/g, ' ')
    .replace(/\r\n/g, '\n')
    .replace(SCRIPT_PREAMBLE, '')
  const { parts, operators } = splitAtOperators(commandText, dialect)
  let script = ''
  let isHereDocument = false
  for (const [at, part] of parts.entries()) {
    const operator = operators[at] ?? ''
    // Text after "<<" is a here-document, not a command.
    isHereDocument ||= operator === '<<'
    const isCommandEnd = operator === '\n' && !isHereDocument && !UNFINISHED_LINE.test(part.trim())
    script += isCommandEnd ? `${part.trimEnd()}; ` : part + operator
  }
  // Show a line that consists only of a comment.
  return script.trim() || commandText.trim()
}

/**
 * Whether the exit code of a command line is that of a search. Programs such as "grep" exit with 1 if they find
 * nothing.
 */
export function endsWithSearch(commandLine: string): boolean {
  const { command, dialect } = unwrapShellCommand(commandLine)
  // The end of a truncated line is unknown.
  if (command.endsWith('…')) return false
  const { parts, operators } = splitAtOperators(command, dialect, true)
  const programs = parts.map(part => firstExecutableName(part).replace(/\.exe$/, ''))
  // If a command before "&&" fails, its exit code counts, because the search doesn't run.
  const mayHaveFailed = programs.some(
    (program, at) =>
      operators.indexOf('&&', at) >= 0 &&
      !NEUTRAL_PROGRAMS.has(program) &&
      !SEARCH_COMMAND_TOOLS.has(program),
  )
  return !mayHaveFailed && SEARCH_COMMAND_TOOLS.has(programs.at(-1) ?? '')
}

/** Returns "cat a" for "cat a | head && rm b". */
export function firstShellCommandSegment(commandLine: string): string {
  const { parts } = splitAtOperators(commandLine, 'posix', true)
  return parts.find(part => part.trim())?.trim() ?? ''
}

/** Returns the program's name in lowercase without its folder, and the arguments as written. */
export function splitToolAndArgs(command: string): [tool: string, args: string] {
  const [, word = '', args = ''] = /^\s*("[^"]+"|'[^']+'|\S+)\s*(.*)$/s.exec(command) ?? []
  return [firstExecutableName(word).replace(/\.exe$/, ''), args.trim()]
}
