import { columnsOf } from '@tarn/shared/columns'

/** More than a line of a phone holds. */
const WIDEST_LINE = 60

/** A first guess, so that what depends on the answer mostly stands where it will stay. */
export function looksCut(text: string, lines: number): boolean {
  return text.length > lines * WIDEST_LINE || text.split('\n').length > lines
}

/** No line on a display holds so much. Browsers lay out all of a text to show five lines, again and again. */
const LONGEST_LINE = 400

/** As much of a text as its first lines can show. */
export function startOf(text: string, lines: number): string {
  return text.slice(0, lines * LONGEST_LINE)
}

/** As much of its end as one line can show. */
export const endOf = (text: string) => text.slice(-LONGEST_LINE)

/**
 * Whether a text goes on after the lines that it is held to. Phones add what is left out to the last of them. Android
 * marks it: it writes U+FEFF for these letters. On an iPhone the line has more of them than fit.
 */
export function goesOn(
  lines: readonly { text: string; width: number }[],
  text: string,
  marksHidden: boolean,
): boolean {
  const lettersOf = (some: string) => some.replace(/[\r\n\ufeff]/g, '')
  const above = lines.slice(0, -1)
  const lettersAbove = lettersOf(above.map(line => line.text).join(''))
  const lettersLast = lettersOf(lines.at(-1)?.text ?? '')
  if (lettersAbove.length + lettersLast.length < lettersOf(text).length) return true
  if (marksHidden) return false
  const widthAbove = above.reduce((sum, { width }) => sum + width, 0)
  const widest = Math.max(...lines.map(({ width }) => width))
  // Lines of Chinese are equally full, but for rounding.
  return columnsOf(lettersLast) * widthAbove > 1.01 * widest * columnsOf(lettersAbove)
}
