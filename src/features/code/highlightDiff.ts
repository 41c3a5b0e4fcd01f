// Highlights a diff hunk by hunk. Old and new lines are highlighted separately, because each side is valid code only on
// its own.
import { type CodeRun, HighlightJob } from './codeHighlight'
import { languageFor } from './codeLanguages'

/** The fields of a diff line that highlighting needs. */
export interface HighlightableLine {
  kind: 'hunk' | 'add' | 'del' | 'context'
  text: string
  runs?: CodeRun[]
}

const MAX_DIFF_LINES = 4000
const MAX_LINE_LENGTH = 2000
/** Limit for one side of a hunk. Lower than for files, because a diff is highlighted without pauses. */
const MAX_CHARACTERS = 100_000

/** Returns copies of the lines with their runs, or the same list if there is nothing to highlight. */
export function highlightDiff<Line extends HighlightableLine>(lines: Line[], path: string): Line[] {
  const language = languageFor(path)
  if (language === null || lines.length === 0 || lines.length > MAX_DIFF_LINES) return lines
  const colored = lines.map(line => ({ ...line }))
  let start = 0
  for (let index = 0; index <= colored.length; index++) {
    if (index < colored.length && colored[index]?.kind !== 'hunk') continue
    highlightHunk(colored.slice(start, index), language)
    start = index + 1
  }
  return colored
}

function highlightHunk(lines: readonly HighlightableLine[], language: string): void {
  const newLines = lines.filter(({ kind }) => kind !== 'del')
  const oldLines = lines.filter(({ kind }) => kind !== 'add')
  highlightSide(newLines, language, () => true)
  if (oldLines.some(isRemoved)) highlightSide(oldLines, language, isRemoved)
}

function isRemoved({ kind }: HighlightableLine): boolean {
  return kind === 'del'
}

function highlightSide(
  side: readonly HighlightableLine[],
  language: string,
  shouldHighlight: (line: HighlightableLine) => boolean,
): void {
  if (side.length === 0 || side.some(({ text }) => text.length > MAX_LINE_LENGTH)) return
  const job = new HighlightJob(side.map(({ text }) => text).join('\n'), language)
  job.budget = MAX_CHARACTERS
  while (job.step());
  side.forEach((line, i) => {
    if (shouldHighlight(line)) line.runs = job.lines[i]
  })
}
