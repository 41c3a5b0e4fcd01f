import { columnsOf } from '@tarn/shared/columns'

/** More than a line of a phone holds. */
const LONG_LINE_CHARACTERS = 60

/** A first guess, so that what depends on the answer mostly stands where it will stay. */
export function isProbablyTruncated(text: string, maxLines: number): boolean {
  return text.length > maxLines * LONG_LINE_CHARACTERS || text.split('\n').length > maxLines
}

/** No line on a display holds so much. Browsers lay out all of a text to show five lines, again and again. */
const MAX_LINE_CHARACTERS = 400

/** As much of a text as its first lines can show. */
export function clipToVisibleLines(text: string, maxLines: number): string {
  return text.slice(0, maxLines * MAX_LINE_CHARACTERS)
}

/** As much of its end as one line can show. */
export const keepEndThatFitsLine = (text: string) => text.slice(-MAX_LINE_CHARACTERS)

/**
 * Whether a text goes on after the lines that it is held to. Phones add what is left out to the last of them. Android
 * marks it: it writes U+FEFF for these letters. On an iPhone the line has more of them than fit.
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
  const widest = Math.max(...lines.map(({ width }) => width))
  // Lines of Chinese are equally full, but for rounding.
  return columnsOf(lettersLast) * widthAbove > 1.01 * widest * columnsOf(lettersAbove)
}
