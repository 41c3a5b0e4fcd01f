// Highlights text of any length in short steps, so that the app stays responsive.
import { type CodeRun, highlightBlock, toUncoloredCodeRuns } from './coloredCodeRuns'

export { languageFor } from './codeLanguages'
export type { CodeRun } from './coloredCodeRuns'
export { CODE_PALETTE, LIGHT_TWIN } from './darkAndLightCodeColors'

/** After about this many characters, the rest of a text gets no colors. */
export const HIGHLIGHT_MAX_CHARS = 400_000

/**
 * Size limits of the blocks in which text is highlighted. If a block ends inside a comment or string, it grows to the
 * next size. Small blocks are faster, because some grammars need quadratic time.
 */
const BLOCK_SIZES = [
  { lines: 300, characters: 4000 },
  { lines: 450, characters: 12_000 },
  { lines: 750, characters: 24_000 },
  { lines: 1350, characters: 48_000 },
]
const MAX_LINE_LENGTH = 2000

export class HighlightJob {
  readonly source: readonly string[]
  readonly language: string | null
  /** The lines highlighted so far, from the start of the text. */
  readonly lines: CodeRun[][] = []
  /** How many more characters get colors. The rest of the text stays plain. */
  budget = HIGHLIGHT_MAX_CHARS

  constructor(text: string, language: string | null) {
    this.source = text.split('\n')
    this.language = language
  }

  /** Number of lines. */
  get total(): number {
    return this.source.length
  }

  get done(): boolean {
    return this.lines.length >= this.total
  }

  /** Highlights the next block. Returns whether there are more lines to highlight. */
  step(): boolean {
    if (this.done) return false
    const start = this.lines.length
    if (this.language === null || this.budget <= 0) {
      for (const line of this.source.slice(start)) this.lines.push(toUncoloredCodeRuns(line))
      return false
    }
    let end = start
    let block: ReturnType<typeof highlightBlock> = { runs: [], open: true }
    for (const size of BLOCK_SIZES) {
      const nextEnd = this.findBlockEnd(start, size)
      if (!block.open || nextEnd === end) break
      end = nextEnd
      block = this.block(start, end)
    }
    for (const line of this.source.slice(start, end)) this.budget -= line.length + 1
    for (const runs of block.runs) this.lines.push(runs)
    return !this.done
  }

  /**
   * Returns the index of the line after the block. A block has at least one line, even if that line is longer than the
   * limit.
   */
  private findBlockEnd(start: number, { lines, characters }: (typeof BLOCK_SIZES)[number]): number {
    const last = Math.min(start + lines, this.total)
    let end = start
    let charactersLeft = characters
    do charactersLeft -= (this.source[end++]?.length ?? 0) + 1
    while (end < last && charactersLeft >= (this.source[end]?.length ?? 0))
    return end
  }

  /**
   * Highlights the lines from `startLine` up to `endLine`. Returns them without colors if a line is too long for the
   * grammars, or if the grammar throws an error.
   */
  block(startLine: number, endLine: number): ReturnType<typeof highlightBlock> {
    const lines = this.source.slice(startLine, endLine)
    if (this.language !== null && !lines.some(isTooLong)) {
      try {
        return highlightBlock(lines, this.language)
      } catch {
        // Return the block without colors.
      }
    }
    return { runs: lines.map(toUncoloredCodeRuns), open: false }
  }
}

function isTooLong(line: string): boolean {
  return line.length > MAX_LINE_LENGTH
}

/** Highlights the complete text at once. Returns one list of runs for each line. */
export function highlightText(code: string, language: string | null): CodeRun[][] {
  const job = new HighlightJob(code, language)
  while (job.step());
  return job.lines
}
