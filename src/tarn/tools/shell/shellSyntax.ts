// Parses a command line just far enough to distinguish plain words from syntax that the shell interprets.
export type ShellDialect = 'posix' | 'powershell' | 'cmd'

const DISCARDED_OUTPUT = /[\d&]?>{1,2}\s*(?:\/dev\/null|\$null|nul|&\d)(?![^\s;&|)])/iy

/** A comment starts with "#" at the start of a word. An escaped space before it doesn't end the previous word. */
const COMMENT = /(?<=^|(?<![\\`])[\s;|&(])#(?:(?!…$)[^\r\n])*/y

/**
 * Matches a here-document and other syntax after which "#" may be part of a text, as in `"$(gh issue view "Bug #1")"`.
 * No comments are left out from there on, because that could hide a command.
 */
const POSSIBLE_TEXT_START = /<[<#]|`|\$[(']|\$\{[^}$]*\s#|@['"]/

interface SplitLine {
  /** The text between the operators, including spaces. Comments are left out. */
  parts: string[]
  /**
   * Operators such as "|", "&&" and ">". The substitutions "`" and "$(" also count as operators inside double quotes.
   */
  operators: string[]
}

/**
 * Splits a line at every operator outside of quotes. With `ignoreDiscardedOutput`, redirections such as "2>/dev/null"
 * and "2>&1" are removed first, because they don't matter to the user.
 */
export function splitAtOperators(
  line: string,
  dialect: ShellDialect,
  ignoreDiscardedOutput = false,
): SplitLine {
  const result: SplitLine = { parts: [], operators: [] }
  let quote = ''
  let part = ''
  let from = 0
  const textStart = line.search(POSSIBLE_TEXT_START)
  const cut = (at: number, operator: string) => {
    result.parts.push(part + line.slice(from, at))
    result.operators.push(operator)
    part = ''
    from = at + operator.length
  }
  for (let at = 0; at < line.length; at++) {
    const char = line.charAt(at)
    if (quote === "'") {
      if (char === quote) quote = ''
    } else if (char === '\\' && dialect === 'posix') {
      at++
    } else if (char === '`' || (char === '$' && line[at + 1] === '(')) {
      cut(at, char === '`' ? char : '$(')
      at = from - 1
    } else if (quote) {
      if (char === quote) quote = ''
    } else if (char === '"' || char === "'") {
      quote = char
    } else if (char === '#' && dialect !== 'cmd' && (textStart < 0 || at < textStart)) {
      COMMENT.lastIndex = at
      if (!COMMENT.test(line)) continue
      part += line.slice(from, at)
      from = COMMENT.lastIndex
      at = from - 1
    } else if ('|;&<>\n\r'.includes(char)) {
      const discarded = ignoreDiscardedOutput ? discardedOutputAt(line, at) : null
      if (discarded) {
        part += `${line.slice(from, discarded.start)} `
        from = discarded.end
      } else cut(at, line[at + 1] === char && '|&<>'.includes(char) ? char + char : char)
      at = from - 1
    }
  }
  result.parts.push(part + line.slice(from))
  return result
}

function discardedOutputAt(line: string, at: number): { start: number; end: number } | null {
  const start = /\s\d$/.test(line.slice(Math.max(0, at - 2), at)) ? at - 1 : at
  DISCARDED_OUTPUT.lastIndex = start
  return DISCARDED_OUTPUT.test(line) ? { start, end: DISCARDED_OUTPUT.lastIndex } : null
}

/**
 * True if the command is more than a program with its arguments. Pipes, redirections, substitutions and line breaks
 * count.
 */
export function hasCompoundOrSideEffectSyntax(command: string, dialect: ShellDialect): boolean {
  return /[\r\n]/.test(command) || splitAtOperators(command, dialect).operators.length > 0
}

/** Splits a plain command into words and removes their quotes. */
export function tokenizeSimpleArgs(argsWithoutOperators: string): string[] {
  const words: string[] = []
  for (const [word] of argsWithoutOperators.matchAll(/(?:[^\s"']+|"[^"]*(?:"|$)|'[^']*(?:'|$))+/g)) {
    const bare = word.replace(/"([^"]*)(?:"|$)|'([^']*)(?:'|$)/g, '$1$2')
    if (bare) words.push(bare)
  }
  return words
}

/** Returns the name of the program that a command starts, in lowercase and without its folder. */
export function firstExecutableName(command: string): string {
  const line = command.trim()
  const program = /^(?:"([^"]+)"|'([^']+)'|(\S+))/.exec(line)
  return executableBaseName(program?.[1] ?? program?.[2] ?? program?.[3] ?? '')
}

export function executableBaseName(pathOrName: string): string {
  return pathOrName
    .slice(Math.max(pathOrName.lastIndexOf('/'), pathOrName.lastIndexOf('\\')) + 1)
    .toLowerCase()
}
