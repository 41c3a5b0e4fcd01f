import { expect, test } from 'vitest'
import { isTruncated } from './truncation'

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
const layoutLines = (lines: string[], room = 400) =>
  lines.map(text => ({ text, width: Math.min(room, widthOf(text)) }))
const room = widthOf(last)

const wide = (text: string) => ({ text, width: Math.min(room, text.length * 16) })
const narrow = 'still, till it is filled, I’ll sit still a little'
const textOf = (lines: { text: string }[]) => lines.map(({ text }) => text).join('')
const log = layoutLines([...first, 'It ends here.\n'], room)
const asked = '这是昨晚的日志，请看看为什么灯塔的警报没有响，谢谢'

test.each([
  [
    'an iPhone tells of a text that goes on',
    layoutLines([...first, last + rest], room),
    fits.join('') + rest,
    true,
  ],
  [
    'an Android phone does',
    layoutLines([...first, `${last.slice(0, -2)}…${'\ufeff'.repeat(1 + rest.length)}`], room),
    fits.join('') + rest,
    true,
    true,
  ],
  ['another paragraph follows', layoutLines(fits), `${fits.join('')}\n${rest}`, true],
  ['all fits', layoutLines(fits), fits.join(''), false],
  [
    'its last line has many narrow letters, on Android',
    layoutLines([...first, narrow]),
    first.join('') + narrow,
    false,
    true,
  ],
  [
    'the last of some short lines is long',
    layoutLines(['1. A\n', '2. Tea\n', '3. All\n', last]),
    `1. A\n2. Tea\n3. All\n${last}`,
    false,
  ],
  ['it ends in Chinese', [...log, wide(asked)], textOf([...log, wide(asked)]), true],
])('after its lines a text goes on or not: %s', (_, lines, text, expected, isAndroid = false) => {
  expect(isTruncated(lines, text, isAndroid)).toBe(expected)
})
