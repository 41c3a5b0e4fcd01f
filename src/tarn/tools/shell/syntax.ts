// Reads a command line just far enough to tell plain words from what the shell itself would act on.
export type Dialect = 'posix' | 'powershell' | 'cmd'

const DISCARDED_OUTPUT = /[\d&]?>{1,2}\s*(?:\/dev\/null|\$null|nul|&\d)(?![^\s;&|)])/iy

interface Syntax {
  /** The commands between the operators, blanks included. */
  parts: string[]
  /** "|", "&&", ">" …; "`" and "$(" also count inside double quotes. */
  operators: string[]
}

/**
 * Cuts a line at every operator outside quotes. With `forgetDiscardedOutput`, "2>/dev/null" and "2>&1" leave
 * no trace: they change nothing that a reader wants to know.
 */
export function splitAtOperators(line: string, dialect: Dialect, forgetDiscardedOutput = false): Syntax {
  const syntax: Syntax = { parts: [], operators: [] }
  let quote = ''
  let part = ''
  let from = 0
  const cut = (at: number, operator: string) => {
    syntax.parts.push(part + line.slice(from, at))
    syntax.operators.push(operator)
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
    } else if ('|;&<>\n\r'.includes(char)) {
      const discarded = forgetDiscardedOutput ? discardedOutputAt(line, at) : null
      if (discarded) {
        part += `${line.slice(from, discarded.start)} `
        from = discarded.end
      } else cut(at, line[at + 1] === char && '|&<>'.includes(char) ? char + char : char)
      at = from - 1
    }
  }
  syntax.parts.push(part + line.slice(from))
  return syntax
}

function discardedOutputAt(line: string, at: number): { start: number; end: number } | null {
  const start = /\s\d$/.test(line.slice(Math.max(0, at - 2), at)) ? at - 1 : at
  DISCARDED_OUTPUT.lastIndex = start
  return DISCARDED_OUTPUT.test(line) ? { start, end: DISCARDED_OUTPUT.lastIndex } : null
}

/** More than one plain command: pipes, redirections, substitutions, several lines. */
export function hasCompoundOrSideEffectSyntax(command: string, dialect: Dialect): boolean {
  return /[\r\n]/.test(command) || splitAtOperators(command, dialect).operators.length > 0
}

/** The words of a plain command without their quotes. */
export function tokenizeSimpleArgs(text: string): string[] {
  const words: string[] = []
  for (const [word] of text.matchAll(/(?:[^\s"']+|"[^"]*(?:"|$)|'[^']*(?:'|$))+/g)) {
    const bare = word.replace(/"([^"]*)(?:"|$)|'([^']*)(?:'|$)/g, '$1$2')
    if (bare) words.push(bare)
  }
  return words
}

/** The name of the program that a command starts, without its folder and in small letters. */
export function firstExecutableName(command: string): string {
  const line = command.trim()
  const program = /^(?:"([^"]+)"|'([^']+)'|(\S+))/.exec(line)
  return programName(program?.[1] ?? program?.[2] ?? program?.[3] ?? '')
}

export function programName(word: string): string {
  return word.slice(Math.max(word.lastIndexOf('/'), word.lastIndexOf('\\')) + 1).toLowerCase()
}
