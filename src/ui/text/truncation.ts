import { columnsOf } from '@tarn/shared/columns'

/** More characters than fit in a line on a phone. */
const LONG_LINE_CHARACTERS = 60

/**
 * Guesses whether a text will be truncated, before it is measured. If the guess is right, the layout doesn't jump
 * afterwards.
 */
export function isProbablyTruncated(text: string, maxLines: number): boolean {
  return text.length > maxLines * LONG_LINE_CHARACTERS || text.split('\n').length > maxLines
}

/**
 * Maximum number of characters that are rendered for each line. No display shows more, and browsers would take very
 * long to lay out the complete text.
 */
const MAX_LINE_CHARACTERS = 400

/** Returns as much of the beginning of a text as can be visible in `maxLines` lines. */
export function truncateToLines(text: string, maxLines: number): string {
  return text.slice(0, maxLines * MAX_LINE_CHARACTERS)
}

/** Returns as much of the end of a text as can be visible in one line. */
export const truncateStartToFitLine = (text: string) => text.slice(-MAX_LINE_CHARACTERS)

/**
 * Whether a text continues after its line limit. Phones add the hidden text to the last visible line. Android replaces
 * its characters with U+FEFF. On an iPhone, the line contains more text than fits.
 */
export function isTruncated(
  lines: readonly { text: string; width: number }[],
  text: string,
  isHiddenTextMarked: boolean,
): boolean {
  const lettersOf = (part: string) => part.replace(/[\r\n\ufeff]/g, '')
  const linesAbove = lines.slice(0, -1)
  const lettersAbove = lettersOf(linesAbove.map(line => line.text).join(''))
  const lettersLast = lettersOf(lines.at(-1)?.text ?? '')
  if (lettersAbove.length + lettersLast.length < lettersOf(text).length) return true
  if (isHiddenTextMarked) return false
  const widthAbove = linesAbove.reduce((sum, { width }) => sum + width, 0)
  const maxWidth = Math.max(...lines.map(({ width }) => width))
  // The factor 1.01 allows for rounding, because all lines of a Chinese text are equally wide.
  return columnsOf(lettersLast) * widthAbove > 1.01 * maxWidth * columnsOf(lettersAbove)
}
