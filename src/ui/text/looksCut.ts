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
