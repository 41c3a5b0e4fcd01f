/*
 * Checks `goesOn` with lines shaped like those that a phone's text layout reports. Made-up widths
 * replace a real font. The rows cover both ways to an answer: letters of the text are missing from
 * the lines, or the last line holds too much for its width.
 */
import { expect, test } from 'vitest'
import { goesOn } from './looksCut'

const first = [
  'On Tuesday we sing in the small ',
  'hall again. Please be there at half ',
  'past seven, bring your folders, ',
]
const last = 'and whoever still has last year’s '
const rest = 'notes gives them to Anna.'
const fits = [...first, last]

/** As wide as in a common font. */
const widthOf = (text: string) => text.trimEnd().replace(/[ijlft.,’ ]/g, '').length * 8 + text.length * 2
const told = (lines: string[], room = 400) =>
  lines.map(text => ({ text, width: Math.min(room, widthOf(text)) }))
/**
 * 236 here. The iPhone's last line has 59 letters in that width, while the 100 letters above it
 * take 688.
 */
const room = widthOf(last)

test.each([
  ['an iPhone tells of a text that goes on', told([...first, last + rest], room), fits.join('') + rest, true],
  [
    'an Android phone does',
    told([...first, `${last.slice(0, -2)}…${'\ufeff'.repeat(1 + rest.length)}`], room),
    fits.join('') + rest,
    true,
  ],
  ['another paragraph follows', told(fits), `${fits.join('')}\n${rest}`, true],
  ['all fits', told(fits), fits.join(''), false],
  [
    'the last of some short lines is long',
    told(['1. A\n', '2. Tea\n', '3. All\n', last]),
    `1. A\n2. Tea\n3. All\n${last}`,
    false,
  ],
])('after its lines a text goes on or not: %s', (_, lines, text, expected) => {
  expect(goesOn(lines, text)).toBe(expected)
})
