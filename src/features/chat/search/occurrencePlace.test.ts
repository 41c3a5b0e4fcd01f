/*
 * Checks the estimated positions of search occurrences against a hand-made tree of boxes. The
 * needle is first resolved to a box and a count of letters before it; that pair is then turned
 * into a coordinate.
 */
import { expect, test } from 'vitest'
import { type DrawnNode, leftOf, placeOfOccurrence, topOf } from './occurrencePlace'

/** Words without a box of their own, as a phone draws a text within a text. */
const words = (textContent: string): DrawnNode => ({ textContent, childNodes: [] })
const box = (top: number, height: number, ...childNodes: DrawnNode[]): DrawnNode => ({
  textContent: childNodes.map(child => child.textContent).join(''),
  childNodes,
  getBoundingClientRect: () => ({ top, height, left: 20, width: 400 }),
})

const reply = box(
  -900,
  3000,
  box(-900, 20, words('A lamp')),
  box(
    -800,
    1000,
    box(-800, 400, words('Another'), words('lamp')),
    box(0, 200, words('0123456789 LAMP 456789')),
  ),
  box(1500, 20, words('The last summer'), words('time')),
)

// The second lamp has 7 of its box's 11 letters before it, so it stands at -800 + 400 * 7 / 11,
// about -545.
test.each([
  ['lamp', 0, 3, -897],
  ['lamp', 1, 3, -545],
  ['lamp', 2, 3, 100],
  ['summer time', 0, 1, 1512],
  // In a diagram, whose words aren't there to be found.
  ['lamp', 5, 6, 100],
])('%s, the %dth of %d, stands at %d', (needle, index, count, top) => {
  const place = placeOfOccurrence(reply, { needle, index, count })
  expect(place && Math.abs(topOf(place) - top)).toBeLessThan(13)
})

test('what is not drawn has no place', () => {
  expect(placeOfOccurrence(reply, { needle: 'ferry', index: 0, count: 1 })).toBeNull()
})

test('a place in code is as far right as its line says', () => {
  // The longest line has 40 characters in a width of 400, so a column is 10 wide: lamp, in column
  // 21, stands at 20 + 210 = 230.
  const code = box(
    0,
    60,
    words('on\n  if dark: light the lamp\n'),
    words('0123456789012345678901234567890123456789'),
  )
  const left = (needle: string) => leftOf(placeOfOccurrence(code, { needle, index: 0, count: 1 })!)
  expect([left('on'), left('if'), left('lamp'), left('0')]).toEqual([20, 40, 230, 20])
})
