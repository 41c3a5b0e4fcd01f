// Takes off what agents wrap around a command: the shell that runs it, the change into a folder before it.
import { type Dialect, firstExecutableName, stripOuterQuotes } from './syntax'

interface UnwrappedCommand {
  command: string
  dialect: Dialect
}

const POSIX_WRAPPERS = [
  '/bin/bash -lc ',
  '/bin/bash -c ',
  '/usr/bin/env bash -lc ',
  '/usr/bin/env bash -c ',
  '/bin/zsh -lc ',
  '/bin/zsh -c ',
  '/bin/sh -c ',
  'bash -lc ',
  'bash -c ',
  'zsh -lc ',
  'zsh -c ',
  'sh -c ',
]

const WINDOWS_SHELLS = {
  powershell: {
    opensWith: new Set(['-command', '-c', '/command', '/c']),
    skips: new Set(['-noprofile', '-nop', '-nologo', '-noninteractive', '-noni']),
  },
  cmd: { opensWith: new Set(['/c']), skips: new Set(['/d', '/s', '/q']) },
}

const VALUE = `(?:"[^"]*"|'[^']*'|\\S+)`
const PREAMBLES = [
  /^(?:cd|pushd|set-location)\s+(?:"[^"]+"|'[^']+'|[^\s;&|]+)\s*(?:&&|;)\s*/i,
  new RegExp(`^export\\s+[a-z_]\\w*=${VALUE}\\s*(?:&&|;)\\s*`, 'i'),
  new RegExp(`^\\$env:[a-z_]\\w*\\s*=\\s*${VALUE}\\s*;\\s*`, 'i'),
]
const MOST_PREAMBLES = 6

/** Some agents double every backslash. A run of odd length shows that this one did not. */
export function unescapeShellCall(text: string): string {
  const runs = text.match(/\\+/g)
  if (!runs || runs.some(run => run.length % 2 === 1)) return text
  return text.replace(/\\\\/g, '\\')
}

/** The command without its shell, but with what it sets up first. */
export function unwrapShell(line: string): UnwrappedCommand {
  const command = unescapeShellCall(line).trim()
  return unwrapWindowsShell(command) ?? unwrapPosixShell(command)
}

export function unwrapShellCommand(line: string): UnwrappedCommand {
  const { command, dialect } = unwrapShell(line)
  return { command: stripSetupPreambles(command), dialect }
}

function unwrapPosixShell(line: string): UnwrappedCommand {
  const start = line.slice(0, 32).toLowerCase()
  const wrapper = POSIX_WRAPPERS.find(prefix => start.startsWith(prefix))
  const command = wrapper ? unquoted(line.slice(wrapper.length).trim()) : line
  const isPowerShell = /^(?:get-content|gc|get-childitem|gci)(?:\.exe)?$/.test(firstExecutableName(command))
  return { command, dialect: isPowerShell ? 'powershell' : 'posix' }
}

const QUOTED = /'([^']*)'|"([^"\\]*(?:\\.[^"\\]*)*)"|\\(.)/gs

/** What a shell makes of a word such as "git commit -m \"Don't\"" or 'echo '\''hi'\'''. */
function unquoted(word: string): string {
  const isOneWord = /^["']/.test(word) && !/[\s"'\\]/.test(word.replace(QUOTED, ''))
  if (!isOneWord) return stripOuterQuotes(word)
  const text = word.replace(QUOTED, (_, plain, escaped, char) =>
    escaped === undefined ? (plain ?? char) : escaped.replace(/\\(["\\$`])/g, '$1'),
  )
  return text.trim()
}

export function unwrapWindowsShell(line: string): UnwrappedCommand | null {
  const program = firstExecutableName(line).replace(/\.exe$/, '')
  const dialect = program === 'pwsh' ? 'powershell' : program
  if (dialect !== 'powershell' && dialect !== 'cmd') return null
  const words = windowsWords(line)
  if (!words) return null
  const { opensWith, skips } = WINDOWS_SHELLS[dialect]
  for (let at = 1; at < words.length; at++) {
    const word = words[at]?.toLowerCase() ?? ''
    if (opensWith.has(word)) {
      const command = words
        .slice(at + 1)
        .join(' ')
        .trim()
      return command ? { command, dialect } : null
    }
    if (!skips.has(word)) return null
  }
  return null
}

/** Null when the line holds a bare backslash or a quote that never closes: then it is no wrapper. */
function windowsWords(line: string): string[] | null {
  const words: string[] = []
  let word: string | null = null
  let quote = ''
  for (let at = 0; at < line.length; at++) {
    const char = line.charAt(at)
    if (quote === '"' && char === '\\' && '"\\$`'.includes(line.charAt(at + 1) || ' '))
      word += line.charAt(++at)
    else if (char === quote) quote = ''
    else if (quote) word += char
    else if (char === '\\') return null
    else if (char === '"' || char === "'") {
      quote = char
      word ??= ''
    } else if (!' \t\n\r'.includes(char)) word = (word ?? '') + char
    else if (word !== null) {
      words.push(word)
      word = null
    }
  }
  if (word !== null) words.push(word)
  return quote ? null : words
}

/** Without leading changes of folder, variables and PowerShell's call operator. */
export function stripSetupPreambles(line: string): string {
  let command = line.trim()
  for (let removed = 0; removed < MOST_PREAMBLES; removed++) {
    const preamble = PREAMBLES.find(pattern => pattern.test(command))
    if (!preamble) break
    command = command.replace(preamble, '').trim()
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
