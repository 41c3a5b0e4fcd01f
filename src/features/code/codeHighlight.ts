// Colours texts of any size in steps that never hold up the app for long.
import { type CodeRun, highlightBlock, plainCodeSpans } from './highlighter'

export { languageFor } from './codeLanguages'
export { CODE_PALETTE, LIGHT_TWIN } from './codePalette'
export type { CodeRun } from './highlighter'

/** A job colours about so many characters; the rest of its text stays plain. */
export const HIGHLIGHT_MAX_CHARS = 400_000

/**
 * How many lines and characters a block has, and to what it grows while a construct stays open at its end. The time that
 * some grammars take grows with the square of what they get.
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
  /** The lines that are ready, from the first. */
  readonly lines: CodeRun[][] = []
  budget = HIGHLIGHT_MAX_CHARS

  constructor(text: string, language: string | null) {
    this.source = text.split('\n')
    this.language = language
  }

  get total(): number {
    return this.source.length
  }

  get done(): boolean {
    return this.lines.length >= this.total
  }

  /** Colours the next block. Answers whether lines are left. */
  step(): boolean {
    if (this.done) return false
    const start = this.lines.length
    if (this.language === null || this.budget <= 0) {
      for (const line of this.source.slice(start)) this.lines.push(plainCodeSpans(line))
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

  /** One line at least. */
  private findBlockEnd(start: number, { lines, characters }: (typeof BLOCK_SIZES)[number]): number {
    const last = Math.min(start + lines, this.total)
    let end = start
    let charactersLeft = characters
    do charactersLeft -= (this.source[end++]?.length ?? 0) + 1
    while (end < last && charactersLeft >= (this.source[end]?.length ?? 0))
    return end
  }

  /** Plain when a line is too long for the grammars, or when they fail. */
  block(start: number, end: number): ReturnType<typeof highlightBlock> {
    const lines = this.source.slice(start, end)
    if (this.language !== null && !lines.some(isTooLong)) {
      try {
        return highlightBlock(lines, this.language)
      } catch {
        // The block stays plain.
      }
    }
    return { runs: lines.map(plainCodeSpans), open: false }
  }
}

function isTooLong(line: string): boolean {
  return line.length > MAX_LINE_LENGTH
}

/** One list of runs for each line of the text. */
export function highlightText(text: string, language: string | null): CodeRun[][] {
  const job = new HighlightJob(text, language)
  while (job.step());
  return job.lines
}
