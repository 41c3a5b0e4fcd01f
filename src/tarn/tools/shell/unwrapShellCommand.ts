// Takes off what agents wrap around a command: the shell that runs it, the change into a folder before it.
import { trimSpaces } from '@/i18n/visibleText'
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
/** A program of that name that lies anywhere else may be no shell at all. */
const shellPattern = (names: string, switches: string, flags?: string) =>
  new RegExp(
    String.raw`^(?:/usr/bin/env +)?(["']?)(?:${SHELL_FOLDERS.join('|')})?(?:${names})(?:\.exe)?\1[ \t]+${switches}[ \t]+([^]+)$`,
    flags,
  )
/** Each shell with its own switches: to another one, "-C" and "/c" are files to run. */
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
 * The command that a shell was started for, or the line itself. People allow what they read here: it is the very text
 * that the shell gets. Where the line's own quoting leaves any doubt, the line stays as it came.
 */
export function unwrapShellInvocation(commandLine: string, isWindows = false): UnwrappedCommand {
  const trimmed = trimSpaces(commandLine)
  for (const [dialect, pattern] of SHELLS) {
    const argument = pattern.exec(trimmed)?.[2]
    if (argument === undefined) continue
    const unquote = dialect === 'posix' && !isWindows ? unquotePosixWord : unquoteWindowsWord
    const command = trimSpaces(unquote(argument) ?? '')
    if (command) return { command, dialect: dialectOf(command, dialect) }
  }
  return { command: trimmed, dialect: dialectOf(trimmed, 'posix') }
}

function dialectOf(command: string, shell: ShellDialect): ShellDialect {
  const isPowerShell = /^(?:get-content|gc|get-childitem|gci)(?:\.exe)?$/.test(firstExecutableName(command))
  return shell === 'posix' && isPowerShell ? 'powershell' : shell
}

export function unwrapShellCommand(commandLine: string): UnwrappedCommand {
  const { command, dialect } = unwrapShellInvocation(commandLine)
  return { command: stripSetupPreambles(command), dialect }
}

/** The pieces of a word of which a shell takes off the quotes, and changes nothing else. */
const LITERAL_PIECE = /'([^']*)'|"([^"\\$`]*(?:\\[^\n][^"\\$`]*)*)"|\\(['"])|[\w./:-]+/g

/** What a shell makes of a word such as "git commit -m \"Don't\"" or 'echo '\''hi'\'''; null for anything else. */
function unquotePosixWord(word: string): string | null {
  if (word.replace(LITERAL_PIECE, '') !== '') return null
  return word.replace(
    LITERAL_PIECE,
    (piece, plain, escaped, quote) => plain ?? escaped?.replace(/\\(["\\$`])/g, '$1') ?? quote ?? piece,
  )
}

/**
 * There the line may have gone through a shell that ends quotes elsewhere, to which a backslash belongs to a path: only
 * of one pair of quotes, with none of its kind within, do all say the same.
 */
function unquoteWindowsWord(word: string): string | null {
  // All that follows is the command.
  if (/^[\w ./\\:=,*-]+$/.test(word)) return word
  const [, plain, escaped] = /^(?:'([^'‘-‛]*)'|"((?:[^"“-„\\$`]|\\(?!["\\$`]))*)")$/.exec(word) ?? []
  return plain ?? escaped ?? null
}

/** As a shell has to be given this word. */
export const quoteShellArgument = (argument: string): string =>
  /^[\w./:=@%+,-]+$/.test(argument) ? argument : `'${argument.replaceAll("'", String.raw`'\''`)}'`

/** Without leading changes of folder, variables and PowerShell's call operator. */
export function stripSetupPreambles(commandLine: string): string {
  let command = commandLine.trim()
  for (let removed = 0; removed < MAX_PREAMBLES; removed++) {
    const preamble = PREAMBLES.map(pattern => pattern.exec(command)?.[0]).find(Boolean)
    // What runs within it is no setup.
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
