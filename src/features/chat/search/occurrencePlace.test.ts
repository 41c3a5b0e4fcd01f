import { expect, test } from 'vitest'
import { type DrawnNode, occurrenceTop } from './occurrencePlace'

/** Words without a box of their own, as a phone draws a text within a text. */
const words = (textContent: string): DrawnNode => ({ textContent, childNodes: [] })
const box = (top: number, height: number, ...childNodes: DrawnNode[]): DrawnNode => ({
  textContent: childNodes.map(child => child.textContent).join(''),
  childNodes,
  getBoundingClientRect: () => ({ top, height }),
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

test.each([
  ['lamp', 0, 3, 3],
  ['lamp', 1, 3, 355],
  ['lamp', 2, 3, 1000],
  ['summer time', 0, 1, 2412],
  // In a diagram, whose words aren't there to be found.
  ['lamp', 5, 6, 1000],
  ['ferry', 0, 1, 0],
])('%s, the %dth of %d, is so far down: %d', (needle, index, count, down) => {
  expect(Math.abs(occurrenceTop(reply, { needle, index, count }) - down)).toBeLessThan(13)
})
