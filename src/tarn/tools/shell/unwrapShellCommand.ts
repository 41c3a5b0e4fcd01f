// Removes what agents add around a command: the shell that runs it, and a change of folder before it. For example,
// `bash -c "cd app && npm test"` becomes `npm test`.
import { trimAsciiWhitespace } from '@/i18n/invisibleCharacters'
import { firstExecutableName, type ShellDialect } from './shellSyntax'

interface UnwrappedCommand {
  command: string
  dialect: ShellDialect
}

const SHELL_FOLDERS = [
  '/(?:usr/|usr/local/|opt/homebrew/)?bin/',
  String.raw`[a-z]:\\{1,2}windows\\{1,2}(?:(?:system32|syswow64)\\{1,2}(?:windowspowershell\\{1,2}v1\.0\\{1,2})?)?`,
  String.raw`[a-z]:\\{1,2}program files\\{1,2}powershell\\{1,2}\d\\{1,2}`,
]
/**
 * Matches shells only by name or in their usual folders. A program of the same name in another folder may not be a
 * shell.
 */
const shellPattern = (names: string, switches: string, flags?: string) =>
  new RegExp(
    String.raw`^(?:/usr/bin/env +)?(["']?)(?:${SHELL_FOLDERS.join('|')})?(?:${names})(?:\.exe)?\1[ \t]+${switches}[ \t]+([^]+)$`,
    flags,
  )
/** Each shell is only recognized with its own options. To another shell, "/c" would be the name of a file to run. */
const SHELLS: readonly (readonly [ShellDialect, RegExp])[] = [
  ['posix', shellPattern('bash|sh|zsh', '-l?c')],
  ['cmd', shellPattern('cmd', '(?:/[dsq] +)*/c', 'i')],
  [
    'powershell',
    shellPattern(
      'powershell|pwsh',
      '(?:-(?:NoProfile|nop|NonInteractive|noni|NoLogo|ExecutionPolicy +[a-z]+) +)*[-/](?:Command|c)',
      'i',
    ),
  ],
]

const VALUE = `(?:"[^"]*"|'[^']*'|[^\\s;&|]+)`
const PREAMBLES = [
  /^(?:cd|pushd|set-location)[ \t]+(?:"[^"]+"|'[^']+'|[^\s;&|]+)[ \t]*(?:&&|;)\s*/i,
  new RegExp(`^export[ \\t]+[a-z_]\\w*=${VALUE}[ \\t]*(?:&&|;)\\s*`, 'i'),
  new RegExp(`^\\$env:[a-z_]\\w*\\s*=\\s*${VALUE}\\s*;\\s*`, 'i'),
]
const MAX_PREAMBLES = 6

/**
 * Returns the command that a shell is started with. Users decide by this text whether a command may run, so it must be
 * exactly what the shell receives. In case of doubt, returns the complete line. `isWindows` is true if the command runs
 * on Windows, where fewer quotes can be removed safely.
 */
export function unwrapShellInvocation(commandLine: string, isWindows = false): UnwrappedCommand {
  const trimmed = trimAsciiWhitespace(commandLine)
  for (const [dialect, pattern] of SHELLS) {
    const argument = pattern.exec(trimmed)?.[2]
    if (argument === undefined) continue
    const unquote = dialect === 'posix' && !isWindows ? unquotePosixWord : unquoteWindowsWord
    const command = trimAsciiWhitespace(unquote(argument) ?? '')
    if (command) return { command, dialect: dialectOf(command, dialect) }
  }
  return { command: trimmed, dialect: dialectOf(trimmed, 'posix') }
}

function dialectOf(command: string, shell: ShellDialect): ShellDialect {
  const isPowerShell = /^(?:get-content|gc|get-childitem|gci)(?:\.exe)?$/.test(firstExecutableName(command))
  return shell === 'posix' && isPowerShell ? 'powershell' : shell
}

/** Also removes the setup before the command. Only use this to describe a command, not to ask for permission. */
export function unwrapShellCommand(commandLine: string): UnwrappedCommand {
  const { command, dialect } = unwrapShellInvocation(commandLine)
  return { command: stripSetupPreambles(command), dialect }
}

/** Matches the parts of a word that a shell doesn't change, except for removing their quotes. */
const LITERAL_PIECE = /'([^']*)'|"([^"\\$`]*(?:\\[^\n][^"\\$`]*)*)"|\\(['"])|[\w./:-]+/g

/**
 * Removes the quotes as a POSIX shell does, for words such as "git commit -m \"Don't\"" or 'echo '\''hi'\'''. Null if
 * the shell would change anything else.
 */
function unquotePosixWord(word: string): string | null {
  if (word.replace(LITERAL_PIECE, '') !== '') return null
  return word.replace(
    LITERAL_PIECE,
    (piece, plain, escaped, quote) => plain ?? escaped?.replace(/\\(["\\$`])/g, '$1') ?? quote ?? piece,
  )
}

/**
 * Removes the quotes of a word on Windows, where shells have different rules for quotes. They only agree on a single
 * pair of quotes, with none of the same kind inside.
 */
function unquoteWindowsWord(word: string): string | null {
  // Without quotes, the rest of the line is the command.
  if (/^[\w ./\\:=,*-]+$/.test(word)) return word
  const [, plain, escaped] = /^(?:'([^'‘-‛]*)'|"((?:[^"“-„\\$`]|\\(?!["\\$`]))*)")$/.exec(word) ?? []
  return plain ?? escaped ?? null
}

/** Quotes a word for a POSIX shell if necessary. */
export const quoteShellArgument = (argument: string): string =>
  /^[\w./:=@%+,-]+$/.test(argument) ? argument : `'${argument.replaceAll("'", String.raw`'\''`)}'`

/** Removes changes of folder, variable assignments and PowerShell's call operator from the start of a line. */
export function stripSetupPreambles(commandWithCdAndEnv: string): string {
  let command = commandWithCdAndEnv.trim()
  for (let removed = 0; removed < MAX_PREAMBLES; removed++) {
    const preamble = PREAMBLES.map(pattern => pattern.exec(command)?.[0]).find(Boolean)
    // Keep setup that runs a command of its own, as in `export A="$(rm b)" && ls`. The user must see that command.
    if (!preamble || /`|[$<>]\(/.test(preamble)) break
    command = command.slice(preamble.length).trim()
  }
  return removePowerShellCallOperator(command)
}

/** "& 'C:\tools\rg.exe' TODO" becomes "rg TODO". */
export function removePowerShellCallOperator(command: string): string {
  const call = /^&\s*(?:'([^']+)'|"([^"]+)"|(\S+))(?=\s|$)/.exec(command)
  const target = call?.[1] ?? call?.[2] ?? call?.[3]
  if (!call || !target || /^[{$]/.test(target)) return command
  const name = target.replace(/^.*[\\/]/s, '').replace(/\.(?:exe|cmd|bat|ps1)$/i, '')
  return name ? name + command.slice(call[0].length) : command
}

/** Returns a command as one text. Some agents send it as a list of words. */
export function joinCommandWords(value: unknown): string | null {
  if (typeof value === 'string') return value
  if (!Array.isArray(value) || !value.every(word => typeof word === 'string')) return null
  return value.map(quoteShellArgument).join(' ')
}
