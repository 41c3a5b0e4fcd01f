// Highlights a block of code with highlight.js.

import type { Emitter } from 'highlight.js'
import hljs from 'highlight.js/lib/core'
import { colorOf } from './darkAndLightCodeColors'
import { HIGHLIGHT_GRAMMARS } from './grammars'

export interface CodeRun {
  text: string
  /** Index in `CODE_PALETTE`. */
  color: number
}

const highlighter = hljs.newInstance()

/**
 * Inner languages of each language, such as CSS in HTML or HTML in JSX. highlight.js leaves their code plain unless
 * their grammars are loaded, too.
 */
const EMBEDDED_LANGUAGES: ReadonlyMap<string, readonly string[]> = new Map([
  ['xml', ['css', 'javascript']],
  ['javascript', ['xml', 'css', 'graphql']],
  ['typescript', ['xml', 'css', 'graphql']],
  ['php', ['xml']],
  ['markdown', ['xml']],
  ['dart', ['markdown']],
  ['yaml', ['ruby']],
  ['dockerfile', ['bash']],
  ['shell', ['bash']],
])

function loadGrammar(language: string): boolean {
  if (highlighter.getLanguage(language)) return true
  const grammar = HIGHLIGHT_GRAMMARS.get(language)
  if (!grammar) return false
  highlighter.registerLanguage(language, grammar)
  for (const inner of EMBEDDED_LANGUAGES.get(language) ?? []) loadGrammar(inner)
  return true
}

interface HighlightedBlock {
  /** One list of runs for each line. */
  runs: CodeRun[][]
  /** Whether the text ends inside a comment, string or other construct that isn't closed. */
  open: boolean
}

/** Throws an error if the grammar fails on the text. */
export function highlightBlock(lines: readonly string[], language: string): HighlightedBlock {
  if (!loadGrammar(language)) return { runs: lines.map(toUncoloredCodeRuns), open: false }
  const result = highlighter.highlight(lines.join('\n'), { language, ignoreIllegals: true })
  if (result.errorRaised) throw result.errorRaised
  const { _emitter: colored, _top: mode } = result
  const runs = colored instanceof RunEmitter ? colored.runsByLine() : []
  return { runs: lines.map((_, i) => runs[i] ?? []), open: Boolean(mode && 'parent' in mode && mode.parent) }
}

export function toUncoloredCodeRuns(line: string): CodeRun[] {
  return line === '' ? [] : [{ text: line, color: 0 }]
}

/**
 * Marks text without a color of its own. If an embedded language contains such text, it gets the color of the code
 * around it.
 */
const INHERITED_COLOR = -1

/** Collects the colored runs while highlight.js parses the code. The default emitter would produce HTML instead. */
class RunEmitter implements Emitter {
  private readonly runs: CodeRun[] = []
  private readonly colorStack = [INHERITED_COLOR]

  startScope(scope: string): void {
    this.colorStack.push(colorOf(scope, this.currentColor))
  }

  endScope(): void {
    this.colorStack.pop()
  }

  // highlight.js also calls `startScope` and `endScope` by these names.
  openNode(scope: string): void {
    this.startScope(scope)
  }

  closeNode(): void {
    this.endScope()
  }

  addText(text: string): void {
    this.add(text, this.currentColor)
  }

  __addSublanguage(inner: Emitter): void {
    if (!(inner instanceof RunEmitter)) return
    for (const { text, color } of inner.runs)
      this.add(text, color === INHERITED_COLOR ? this.currentColor : color)
  }

  toHTML(): string {
    return ''
  }

  finalize(): void {}

  runsByLine(): CodeRun[][] {
    const lines: CodeRun[][] = [[]]
    for (const run of this.runs) {
      const color = Math.max(run.color, 0)
      run.text.split('\n').forEach((text, i) => {
        if (i > 0) lines.push([])
        const line = lines.at(-1)!
        const last = line.at(-1)
        if (last?.color === color) last.text += text
        else if (text !== '') line.push({ text, color })
      })
    }
    return lines
  }

  private get currentColor(): number {
    return this.colorStack.at(-1) ?? INHERITED_COLOR
  }

  private add(text: string, color: number): void {
    const last = this.runs.at(-1)
    if (last?.color === color) last.text += text
    else if (text !== '') this.runs.push({ text, color })
  }
}

highlighter.configure({ __emitter: RunEmitter })
