/** More than a line of a phone holds. */
const WIDEST_LINE = 60

/** A first guess, so that what depends on the answer mostly stands where it will stay. */
export function looksCut(text: string, lines: number): boolean {
  return text.length > lines * WIDEST_LINE || text.split('\n').length > lines
}
