/*
 * Tests how a search match is located in a rendered message, with plain objects in place of real
 * elements. Finding a match yields an element and a character count, which the estimate functions
 * then interpolate into window coordinates.
 */
import { expect, test } from 'vitest'
import {
  estimateOccurrenceXInWindow,
  estimateOccurrenceYInWindow,
  findOccurrencePosition,
  type RenderedTextNode,
} from './searchOccurrencePosition'

/** A text without a box of its own, as phones render text inside text. */
const textNode = (textContent: string): RenderedTextNode => ({ textContent, childNodes: [] })
/**
 * Joins the children without a separator, so neighbouring texts touch: "Another" and "lamp" become
 * "Anotherlamp".
 */
const element = (top: number, height: number, ...childNodes: RenderedTextNode[]): RenderedTextNode => ({
  textContent: childNodes.map(child => child.textContent).join(''),
  childNodes,
  getBoundingClientRect: () => ({ top, height, left: 20, width: 400 }),
})

const reply = element(
  -900,
  3000,
  element(-900, 20, textNode('A lamp')),
  element(
    -800,
    1000,
    element(-800, 400, textNode('Another'), textNode('lamp')),
    element(0, 200, textNode('0123456789 LAMP 456789')),
  ),
  element(1500, 20, textNode('The last summer'), textNode('time')),
)

// With 3 occurrences found of 6, index 5 maps to floor(5 * 3 / 6) = 2, the same element as for
// index 2 of 3.
test.each([
  ['lamp', 0, 3, -897],
  ['lamp', 1, 3, -545],
  ['lamp', 2, 3, 100],
  ['summer time', 0, 1, 1512],
  // Three of these six occurrences belong to a diagram, whose text can't be found on the screen.
  ['lamp', 5, 6, 100],
])('finds "%s", index %d of %d, at %d', (needle, index, count, top) => {
  const position = findOccurrencePosition(reply, { needle, index, count })
  // A null position fails here too, because toBeLessThan rejects it. The tolerance allows for the
  // estimate: "summer time" comes out near 1508, not 1512.
  expect(position && Math.abs(estimateOccurrenceYInWindow(position) - top)).toBeLessThan(13)
})

test("text that isn't rendered has no position", () => {
  expect(findOccurrencePosition(reply, { needle: 'ferry', index: 0, count: 1 })).toBeNull()
})

test('the horizontal position in code depends on the position in the line', () => {
  const code = element(
    0,
    60,
    textNode('on\n  if dark: light the lamp\n'),
    textNode('0123456789012345678901234567890123456789'),
  )
  const left = (needle: string) =>
    estimateOccurrenceXInWindow(findOccurrencePosition(code, { needle, index: 0, count: 1 })!)
  expect([left('on'), left('if'), left('lamp'), left('0')]).toEqual([20, 40, 230, 20])
})
