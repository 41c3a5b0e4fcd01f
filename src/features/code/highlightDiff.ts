// Colours a diff hunk by hunk, the old and the new side each as the code it is.
import { type CodeRun, HighlightJob } from './codeHighlight'
import { languageFor } from './languages'

/** What a line of a diff needs to have to be coloured. */
export interface DiffText {
  kind: 'hunk' | 'add' | 'del' | 'context'
  text: string
  runs?: CodeRun[]
}

const LONGEST_DIFF = 4000
const LONGEST_LINE = 2000
/** Coloured at once, so it is less than of a file. */
const MOST_CHARACTERS = 100_000

/** The same list when there is nothing to colour, else copies of the lines with their runs. */
export function highlightDiff<Line extends DiffText>(lines: Line[], path: string): Line[] {
  const language = languageFor(path)
  if (language === null || lines.length === 0 || lines.length > LONGEST_DIFF) return lines
  const colored = lines.map(line => ({ ...line }))
  let start = 0
  for (let at = 0; at <= colored.length; at++) {
    if (at < colored.length && colored[at]?.kind !== 'hunk') continue
    colorHunk(colored.slice(start, at), language)
    start = at + 1
  }
  return colored
}

function colorHunk(lines: readonly DiffText[], language: string): void {
  const added = lines.filter(({ kind }) => kind !== 'del')
  const removed = lines.filter(({ kind }) => kind !== 'add')
  colorSide(added, language, () => true)
  if (removed.some(isRemoved)) colorSide(removed, language, isRemoved)
}

function isRemoved({ kind }: DiffText): boolean {
  return kind === 'del'
}

function colorSide(side: readonly DiffText[], language: string, takes: (line: DiffText) => boolean): void {
  if (side.length === 0 || side.some(({ text }) => text.length > LONGEST_LINE)) return
  const job = new HighlightJob(side.map(({ text }) => text).join('\n'), language)
  job.budget = MOST_CHARACTERS
  while (job.step());
  side.forEach((line, i) => {
    if (takes(line)) line.runs = job.lines[i]
  })
}
