// Takes off what agents wrap around a command: the shell that runs it, the change into a folder before it.
import { withoutEnds } from '@/i18n/visibleText'
import { type Dialect, firstExecutableName } from './syntax'

interface UnwrappedCommand {
  command: string
  dialect: Dialect
}

const FOLDERS = [
  '/(?:usr/|usr/local/|opt/homebrew/)?bin/',
  String.raw`[a-z]:\\{1,2}windows\\{1,2}(?:(?:system32|syswow64)\\{1,2}(?:windowspowershell\\{1,2}v1\.0\\{1,2})?)?`,
  String.raw`[a-z]:\\{1,2}program files\\{1,2}powershell\\{1,2}\d\\{1,2}`,
]
/** A program of that name that lies anywhere else may be no shell at all. */
const started = (names: string, switches: string, flags?: string) =>
  new RegExp(
    String.raw`^(?:/usr/bin/env +)?(["']?)(?:${FOLDERS.join('|')})?(?:${names})(?:\.exe)?\1[ \t]+${switches}[ \t]+([^]+)$`,
    flags,
  )
/** Each shell with its own switches: to another one, "-C" and "/c" are files to run. */
const SHELLS: readonly (readonly [Dialect, RegExp])[] = [
  ['posix', started('bash|sh|zsh', '-l?c')],
  ['cmd', started('cmd', '(?:/[dsq] +)*/c', 'i')],
  [
    'powershell',
    started(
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
const MOST_PREAMBLES = 6

/**
 * The command that a shell was started for, or the line itself. People allow what they read here: it is the very text
 * that the shell gets. Where the line's own quoting leaves any doubt, the line stays as it came.
 */
export function unwrapShell(line: string, onWindows = false): UnwrappedCommand {
  const whole = withoutEnds(line)
  for (const [dialect, wrapped] of SHELLS) {
    const given = wrapped.exec(whole)?.[2]
    if (given === undefined) continue
    const read = dialect === 'posix' && !onWindows ? wordOf : wordOnWindows
    const command = withoutEnds(read(given) ?? '')
    if (command) return { command, dialect: dialectOf(command, dialect) }
  }
  return { command: whole, dialect: dialectOf(whole, 'posix') }
}

function dialectOf(command: string, shell: Dialect): Dialect {
  const isPowerShell = /^(?:get-content|gc|get-childitem|gci)(?:\.exe)?$/.test(firstExecutableName(command))
  return shell === 'posix' && isPowerShell ? 'powershell' : shell
}

export function unwrapShellCommand(line: string): UnwrappedCommand {
  const { command, dialect } = unwrapShell(line)
  return { command: stripSetupPreambles(command), dialect }
}

/** The pieces of a word of which a shell takes off the quotes, and changes nothing else. */
const LITERAL = /'([^']*)'|"([^"\\$`]*(?:\\[^\n][^"\\$`]*)*)"|\\(['"])|[\w./:-]+/g

/** What a shell makes of a word such as "git commit -m \"Don't\"" or 'echo '\''hi'\'''; null for anything else. */
function wordOf(written: string): string | null {
  if (written.replace(LITERAL, '') !== '') return null
  return written.replace(
    LITERAL,
    (piece, plain, escaped, quote) => plain ?? escaped?.replace(/\\(["\\$`])/g, '$1') ?? quote ?? piece,
  )
}

/**
 * There the line may have gone through a shell that ends quotes elsewhere, to which a backslash belongs to a path: only
 * of one pair of quotes, with none of its kind within, do all say the same.
 */
function wordOnWindows(written: string): string | null {
  // All that follows is the command.
  if (/^[\w ./\\:=,*-]+$/.test(written)) return written
  const [, plain, escaped] = /^(?:'([^'‘-‛]*)'|"((?:[^"“-„\\$`]|\\(?!["\\$`]))*)")$/.exec(written) ?? []
  return plain ?? escaped ?? null
}

/** As a shell has to be given this word. */
export const quotedWord = (word: string): string =>
  /^[\w./:=@%+,-]+$/.test(word) ? word : `'${word.replaceAll("'", String.raw`'\''`)}'`

/** Without leading changes of folder, variables and PowerShell's call operator. */
export function stripSetupPreambles(line: string): string {
  let command = line.trim()
  for (let removed = 0; removed < MOST_PREAMBLES; removed++) {
    const preamble = PREAMBLES.map(pattern => pattern.exec(command)?.[0]).find(Boolean)
    // What runs within it is no setup.
    if (!preamble || /`|[$<>]\(/.test(preamble)) break
    command = command.slice(preamble.length).trim()
  }
  return nameCalledProgram(command)
}

/** "& 'C:\tools\rg.exe' TODO" becomes "rg TODO". */
export function nameCalledProgram(command: string): string {
  const call = /^&\s*(?:'([^']+)'|"([^"]+)"|(\S+))(?=\s|$)/.exec(command)
  const target = call?.[1] ?? call?.[2] ?? call?.[3]
  if (!call || !target || /^[{$]/.test(target)) return command
  const name = target.replace(/^.*[\\/]/s, '').replace(/\.(?:exe|cmd|bat|ps1)$/i, '')
  return name ? name + command.slice(call[0].length) : command
}
