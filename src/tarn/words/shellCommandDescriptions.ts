// Describes a shell command line by a verb and a target, such as "Searched" and "for TODO in src".
import type { Language } from '@/i18n'
import { fileNameOf } from '@/tarn/files/fileKind'
import { compactPath } from '@/tarn/files/paths'
import {
  CMD_READ_FILE_COMMAND_TOOLS,
  deriveCommandReadTargets,
  deriveCommandScript,
  FIND_COMMAND_TOOLS,
  firstCommandExecutable,
  firstShellCommandSegment,
  isSingleSearch,
  POSIX_READ_FILE_COMMAND_TOOLS,
  POWERSHELL_READ_FILE_COMMAND_TOOLS,
  removePowerShellCallOperator,
  SEARCH_COMMAND_TOOLS,
  SEARCH_OPTIONS_WITH_VALUE,
  splitToolAndArgs,
  stripCommandDisplayWrappers,
  tokenizeCommandArgs,
  unwrapShellCommandIfPresent,
} from '@/tarn/tools/shell/commandLineDisplay'
import { localizeToolHeading, TOOL_ACTION_VERBS, type ToolVerbForms } from './toolHeadings'

export interface ReadableCommandDisplay {
  verb: string
  target: string
  /**
   * The line exactly as it was passed in, including a shell around it, and not shortened.
   */
  fullCommand: string
}

/**
 * What a row shows for a command. The two flags differ for file names, which are monospaced but
 * not literal.
 */
interface CommandRowParts {
  heading: string
  object: string
  /** Whether `object` is the command line itself, not a description of what the command did. */
  literal: boolean
  /** Whether `object` is a command line or file names, which are drawn in a monospaced font. */
  mono: boolean
}

/**
 * The verb keeps all its forms here. The callers choose between finished (index 0) and running
 * (index 1) and then translate it.
 */
type VerbAndTarget = readonly [verb: ToolVerbForms, target: string]

/**
 * The keys must match the English words in the tables below exactly. A word without an entry, such
 * as "git status", stays English in Chinese text.
 */
const CHINESE_TARGET_WORDS: ReadonlyMap<string, string> = new Map([
  ['file', '文件'],
  ['files', '文件'],
  ['directory', '目录'],
  ['changes', '更改'],
  ['commit', '提交'],
  ['git history', 'Git 历史'],
  ['to remote', '到远程仓库'],
  ['from remote', '从远程仓库'],
  ['branch', '分支'],
])

/**
 * A program in this set can read files, but that alone doesn't make its command a read.
 * `deriveCommandReadTargets` decides that from the whole line.
 */
const READ_COMMAND_TOOLS: ReadonlySet<string> = new Set([
  ...POSIX_READ_FILE_COMMAND_TOOLS,
  ...POWERSHELL_READ_FILE_COMMAND_TOOLS,
  ...CMD_READ_FILE_COMMAND_TOOLS,
])

/** Programs whose target is the last path among their arguments. Without a path, the word in this table is shown. */
const PATH_COMMANDS: ReadonlyMap<string, VerbAndTarget> = new Map([
  ['ls', [TOOL_ACTION_VERBS.list, 'directory']],
  ['mkdir', [TOOL_ACTION_VERBS.create, 'directory']],
  ['rm', [TOOL_ACTION_VERBS.remove, 'file']],
  ['cp', [TOOL_ACTION_VERBS.copy, 'file']],
  ['mv', [TOOL_ACTION_VERBS.move, 'file']],
])

/**
 * These targets are fixed: `git log src` is still described by "git history". Subcommands with a
 * target of their own are handled in `describeGitCommand`.
 */
const GIT_COMMANDS: ReadonlyMap<string, VerbAndTarget> = new Map([
  ['status', [TOOL_ACTION_VERBS.check, 'git status']],
  ['diff', [TOOL_ACTION_VERBS.compare, 'changes']],
  ['show', [TOOL_ACTION_VERBS.inspect, 'commit']],
  ['log', [TOOL_ACTION_VERBS.review, 'git history']],
  ['add', [TOOL_ACTION_VERBS.stage, 'changes']],
  ['commit', [TOOL_ACTION_VERBS.commit, 'changes']],
  ['push', [TOOL_ACTION_VERBS.push, 'to remote']],
  ['pull', [TOOL_ACTION_VERBS.pull, 'from remote']],
])

const RUNTIMES: ReadonlySet<string> = new Set(['node', 'bun', 'deno', 'python', 'python3', 'ruby', 'perl'])
/**
 * Matches `<<EOF`, `<<-EOF` and `<<'EOF'` after a space. It doesn't match the here-string `<<<`,
 * because a third "<" is neither a quote nor a word character.
 */
const HERE_DOCUMENT = /(?:^|\s)<<-?\s*['"]?\w/

const fixedCommandTarget = (word: string, language: Language) =>
  ({ en: word, zh: CHINESE_TARGET_WORDS.get(word) ?? word })[language]

/** Returns a path in a form that fits into a sentence. */
export function formatPathForSentence(path: string, language: Language): string {
  // Also matches "./", but not "./src", which has more than dots and slashes.
  if (/^\.[\\/]*$/.test(path)) return { en: 'this folder', zh: '当前文件夹' }[language]
  if (/^\.\.[\\/]*$/.test(path)) return { en: 'the parent folder', zh: '上级文件夹' }[language]
  // Removes "./" even if it is repeated, so "././src" becomes "src". A leading "../" stays,
  // because the pattern needs a slash right after the first dot. If nothing is left after
  // shortening, the path is returned as it was.
  return compactPath(path.replace(/^(?:\.[\\/]+)+/, '')) || path
}

/**
 * Reserves three characters for the ending, whatever its real length. With a length of 30, a text
 * of 40 characters keeps 27 and gets "...". Spaces before the ending are removed, so the result
 * can be shorter than the limit.
 */
function truncateTo(length: number, text: string, end = '...'): string {
  return text.length <= length ? text : text.slice(0, length - 3).trimEnd() + end
}

const toOneLine = (text: string) => text.replace(/\s+/g, ' ').trim()
const shortCommand = (command: string) => truncateTo(140, toOneLine(command))

/** Removes the shell that runs a command, and the setup before it. */
export function deriveInlineCommandCall(maybeShellWrappedCommand: string): string {
  // The shell comes off first, so that the second step sees the command inside it and not the call
  // of the shell.
  return stripCommandDisplayWrappers(unwrapShellCommandIfPresent(maybeShellWrappedCommand))
}

export function deriveReadableCommandDisplay(
  line: string,
  running = false,
  language: Language = 'en',
): ReadableCommandDisplay {
  const [verb, target] = describeCommand(line, language)
  return { verb: localizeToolHeading(verb[running ? 1 : 0], language), target, fullCommand: line }
}

/**
 * The first segment of the command line decides, and the first check that fits wins. Whatever no
 * check recognizes is shown as a command with the verb for running.
 */
function describeCommand(line: string, language: Language): VerbAndTarget {
  const command = deriveInlineCommandCall(line)
  const [program, argumentText] = splitToolAndArgs(firstShellCommandSegment(command))
  const args = tokenizeCommandArgs(argumentText)
  if (READ_COMMAND_TOOLS.has(program)) {
    // Gets the original line, not the segment, because the rest of the line matters too. `cat
    // $HOME/x` has no known file name, so the command itself is shown after "Ran".
    const files = deriveCommandReadTargets(line)
    return files
      ? [TOOL_ACTION_VERBS.read, files.join(', ')]
      : [TOOL_ACTION_VERBS.run, deriveLiteralCommand(line)]
  }
  if (SEARCH_COMMAND_TOOLS.has(program)) {
    const { pattern, path } = extractSearchPatternAndPath(args, language)
    return [TOOL_ACTION_VERBS.search, searchTarget(pattern, path, language)]
  }
  if (FIND_COMMAND_TOOLS.has(program)) return [TOOL_ACTION_VERBS.find, findTarget(program, args, language)]
  const pathCommand = PATH_COMMANDS.get(program)
  if (pathCommand) {
    // The last word that isn't an option is the destination of `cp` and `mv`. For `cp -r a
    // packages/app/b`, that is "packages/app/b", shown as "app/b". `rm -rf` has no such word and
    // gets "file".
    const path = args.findLast(arg => !arg.startsWith('-'))
    return [
      pathCommand[0],
      path ? formatPathForSentence(path, language) : fixedCommandTarget(pathCommand[1], language),
    ]
  }
  if (program === 'git') return describeGitCommand(args, language)
  if (program === 'osascript') return [TOOL_ACTION_VERBS.run, 'AppleScript']
  // Code on the command line is too long or cryptic for a sentence, so only the language is named.
  // This covers `-e`, `-c` and `-e=…`, but not `--eval`, which is shown literally.
  const isScript = HERE_DOCUMENT.test(command) || args.some(arg => /^-(?:[ec]$|e=)/.test(arg))
  if (RUNTIMES.has(program) && isScript)
    return [
      TOOL_ACTION_VERBS.run,
      `${program.replace('python3', 'python')} ${{ en: 'script', zh: '脚本' }[language]}`,
    ]
  return [TOOL_ACTION_VERBS.run, shortCommand(command)]
}

function describeGitCommand(args: readonly string[], language: Language): VerbAndTarget {
  let at = 0
  // Skips the options before the subcommand, and also the next word if the option takes a value.
  // In `git -C /repo --no-pager checkout -b next`, `at` goes from 0 past "/repo" to 2 and stops at
  // 3, on "checkout". The empty text ends the loop when the arguments run out.
  for (; /^(?:-[Cc]|--)/.test(args[at] ?? ''); at++)
    if (/^(?:-[Cc]|--git-dir|--work-tree)$/.test(args[at] ?? '')) at++
  const subcommand = args[at]?.toLowerCase() ?? ''
  const gitCommand = GIT_COMMANDS.get(subcommand)
  if (gitCommand) return [gitCommand[0], fixedCommandTarget(gitCommand[1], language)]
  // The last word names the target, so `checkout -b next` gives "next". Without further words, the
  // text says "branch".
  if (subcommand === 'checkout' || subcommand === 'switch')
    return [
      TOOL_ACTION_VERBS.switchTo,
      args
        .slice(at + 1)
        .at(-1)
        ?.trim() || fixedCommandTarget('branch', language),
    ]
  // Leaves out the skipped options: `git -C /repo stash pop` is shown as "git stash pop". With
  // options alone, "git" remains.
  return [TOOL_ACTION_VERBS.run, shortCommand(['git', ...args.slice(at)].join(' '))]
}

const FIND_OPTIONS_WITH_VALUE: ReadonlySet<string> = new Set([
  '-maxdepth',
  '-mindepth',
  '-name',
  '-type',
  '-path',
])
/**
 * Kept apart from the options of `find`, because the two programs spell theirs differently.
 * Without "-e" here, `fd -e ts` would name "ts" as the pattern.
 */
const FD_OPTIONS_WITH_VALUE: ReadonlySet<string> = new Set([
  '-t',
  '--type',
  '-e',
  '--extension',
  '-d',
  '--max-depth',
  '-E',
  '--exclude',
])

// The first argument of "find" is the folder to search. The first argument of "fd" is the search pattern.
function findTarget(program: string, args: readonly string[], language: Language): string {
  const files = fixedCommandTarget('files', language)
  // For `find src -maxdepth 2 -name "*.ts"`, the values "2" and "*.ts" are dropped with their
  // options, and "src" is left.
  const [first] = withoutOptions(args, program === 'find' ? FIND_OPTIONS_WITH_VALUE : FD_OPTIONS_WITH_VALUE)
  if (!first) return files
  const path = formatPathForSentence(first, language)
  if (program !== 'find') return path
  // Chinese text gets a space after a path that ends in a Latin letter, a digit or an underscore,
  // as in "src 中的文件".
  return { en: `${files} in ${path}`, zh: `${path}${/\w$/.test(path) ? ' ' : ''}中的${files}` }[language]
}

/**
 * Finds the value of an option by looking at the word before it. `--type=f` is a single word and
 * goes away as an option. An option that takes a value but isn't in `withValue` leaves that value
 * in the result.
 */
function withoutOptions(args: readonly string[], withValue: ReadonlySet<string>): string[] {
  return args.filter((arg, at) => !arg.startsWith('-') && !withValue.has(args[at - 1] ?? ''))
}

interface SearchArguments {
  pattern?: string
  path?: string
}

function extractSearchPatternAndPath(args: readonly string[], language: Language): SearchArguments {
  // Paths are compared with this text after they have been formatted, so it has to come from the
  // same function and language.
  const currentFolder = formatPathForSentence('.', language)
  // With `--files`, a search program takes no pattern, so every word is a path.
  const onlyListsFiles = args.includes('--files')
  // Keep only the first of several "-e" patterns, so that the next one isn't taken for a path.
  const argsWithOnePattern = args.filter((_, at) => args[at - 1] !== '-e' || args.indexOf('-e') === at - 1)
  let pattern: string | undefined
  let path: string | undefined
  for (const word of withoutOptions(argsWithOnePattern, SEARCH_OPTIONS_WITH_VALUE)) {
    if (!onlyListsFiles && pattern === undefined && normalizeSearchPatternToken(word)) pattern = word
    else if (path === undefined || path === currentFolder)
      path = normalizeSearchPathToken(word, language) ?? path
  }
  // In "rg src/app .", for example, the first word is more likely a path than a pattern.
  if (pattern && path === currentFolder && /[\\/]|^\./.test(pattern))
    return { path: formatPathForSentence(pattern, language) }
  return { pattern: pattern && normalizeSearchPatternToken(pattern), path }
}

/** Undefined for paths such as "." and "..". */
function normalizeSearchPatternToken(word: string): string | undefined {
  const pattern = word.trim()
  // Requires a character other than a dot or a slash. This is also where the limit of 30
  // characters applies.
  return /[^.\\/]/.test(pattern) ? truncateTo(30, pattern) : undefined
}

function normalizeSearchPathToken(word: string, language: Language): string | undefined {
  return word.trim() ? formatPathForSentence(word.trim(), language) : undefined
}

function searchTarget(pattern: string | undefined, path: string | undefined, language: Language): string {
  // Reached for `rg --files`, for example, which has neither a pattern nor a path.
  if (!pattern && !path) return fixedCommandTarget('files', language)
  return {
    en: [pattern && `for ${pattern}`, path && `in ${path}`].filter(Boolean).join(' '),
    zh: pattern && path ? `${pattern}（${path}）` : (pattern ?? path ?? ''),
  }[language]
}

/** Describes the arguments of a search tool that reports its pattern and its path. */
export function describeSearchToolTarget(
  search: SearchArguments,
  language: Language = 'en',
): string | undefined {
  const pattern = normalizeSearchPatternToken(search.pattern ?? '')
  const path = normalizeSearchPathToken(search.path ?? '', language)
  // Returns undefined instead of the word "files", so that the caller can tell that the tool
  // reported nothing useful.
  return pattern || path ? searchTarget(pattern, path, language) : undefined
}

export function deriveLiteralCommand(maybeShellWrappedCommand: string): string {
  // The script is derived while the line breaks still exist. If `toOneLine` ran first, two
  // commands on two lines would run together without a "; " between them.
  return removePowerShellCallOperator(toOneLine(deriveCommandScript(maybeShellWrappedCommand)))
}

/** Returns a few English words, for places that have no room for the command. */
export function deriveFriendlyCommandTarget(commandLine: string): string {
  const program = firstCommandExecutable(commandLine).replace(/\.exe$/, '')
  if (program === 'pwsh' || program === 'powershell') return 'PowerShell'
  if (program === 'cmd') return 'Command Prompt'
  // Uses the target without its verb, so `git status` gives "git status" and not "Checked git
  // status".
  return truncateTo(72, deriveReadableCommandDisplay(commandLine).target.trim(), '…')
}

/**
 * Tries three forms in turn: the names of the files read, the description of a single search, and
 * the command line itself. Undefined if nothing is left to show, as for a blank line.
 */
export function commandRowParts(
  line: string,
  running: boolean,
  language: Language,
): CommandRowParts | undefined {
  const heading = (verb: ToolVerbForms) => localizeToolHeading(verb[running ? 1 : 0], language)
  const files = deriveCommandReadTargets(line)
  if (files)
    return {
      heading: heading(TOOL_ACTION_VERBS.read),
      object: joinFileNames(files),
      literal: false,
      mono: true,
    }
  if (isSingleSearch(line)) {
    const [verb, target] = describeCommand(line, language)
    // Compares by identity, which works because `describeCommand` returns the objects of
    // `TOOL_ACTION_VERBS` themselves. The verb for running means that there is no description, so
    // the literal command follows.
    if (verb !== TOOL_ACTION_VERBS.run)
      return { heading: heading(verb), object: target, literal: false, mono: false }
  }
  const command = deriveLiteralCommand(line)
  return command
    ? { heading: heading(TOOL_ACTION_VERBS.run), object: command, literal: true, mono: true }
    : undefined
}

/**
 * Paths without a file name are dropped, so a list with no usable path gives an empty text.
 */
export const joinFileNames = (paths: readonly string[]) => paths.map(fileNameOf).filter(Boolean).join(', ')

interface FailedReadParts {
  heading: string
  object: string
}

/** `target` is the list of files as one text, separated by ", ". */
export function failedReadRowParts(
  target: string,
  isMissing: boolean,
  language: Language = 'en',
): FailedReadParts {
  const headings = isMissing ? { en: "Couldn't find", zh: '没找到' } : { en: "Couldn't read", zh: '读不到' }
  // An empty `target` splits into one empty path, which `joinFileNames` drops. `object` is then
  // empty, and callers have to check for that.
  return { heading: headings[language], object: joinFileNames(target.split(', ').map(path => path.trim())) }
}

export function failedReadRowText(
  filePaths: string,
  isFileMissing: boolean,
  language: Language = 'en',
): string {
  const { heading, object } = failedReadRowParts(filePaths, isFileMissing, language)
  if (object) return `${heading} ${object}`
  // Chinese puts no space between the verb and the word for "file".
  return { en: `${heading} file`, zh: `${heading}文件` }[language]
}

/**
 * Covers messages of Unix tools, Node.js and PowerShell in any case, and Chinese messages.
 */
const NOT_FOUND =
  /no such file|not found|cannot find|could not find|does not exist|ENOENT|PathNotFound|ObjectNotFound|找不到|不存在/i

/**
 * Accepts values of any type, because tools report errors in different shapes. Everything but text
 * is ignored.
 */
export function isNotFoundToolFailureText(...errorsFromTool: readonly unknown[]): boolean {
  return errorsFromTool.some(text => typeof text === 'string' && NOT_FOUND.test(text))
}
