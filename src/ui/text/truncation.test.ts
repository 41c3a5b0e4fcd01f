/*
 * Checks `isTruncated` with made-up line layouts, each paired with the full text. The rows cover
 * both ways to an answer: characters are missing from the lines, or the last line holds too much
 * for its width.
 */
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

/** Approximate width of a text in a common font. */
const widthOf = (text: string) => text.trimEnd().replace(/[ijlft.,’ ]/g, '').length * 8 + text.length * 2
const layoutLines = (lines: string[], room = 400) =>
  lines.map(text => ({ text, width: Math.min(room, widthOf(text)) }))
const room = widthOf(last)

/**
 * The 25 Chinese characters would need 400, but get 236. None is missing, so only the width can
 * tell. At one column each, 25 * 788 = 19700 would stay below the limit of about 26935, so the row
 * needs `columnsOf` to count them as wider.
 */
const layoutWideLine = (text: string) => ({ text, width: Math.min(room, text.length * 16) })
/**
 * 49 characters in a width of 170. Judged by width, this would seem truncated (49 * 688 = 33712,
 * limit about 23432). With the Android flag, only the character count decides.
 */
const narrow = 'still, till it is filled, I’ll sit still a little'
const textOf = (lines: { text: string }[]) => lines.map(({ text }) => text).join('')
const log = layoutLines([...first, 'It ends here.\n'], room)
const chineseText = '这是昨晚的日志，请看看为什么灯塔的警报没有响，谢谢'

test.each([
  [
    'hidden text as reported by an iPhone',
    layoutLines([...first, last + rest], room),
    fits.join('') + rest,
    true,
  ],
  [
    'hidden text as reported by an Android phone',
    layoutLines([...first, `${last.slice(0, -2)}…${'\ufeff'.repeat(1 + rest.length)}`], room),
    fits.join('') + rest,
    true,
    true,
  ],
  ['a hidden paragraph', layoutLines(fits), `${fits.join('')}\n${rest}`, true],
  ['everything fits', layoutLines(fits), fits.join(''), false],
  [
    'everything fits, with many narrow letters in the last line, on Android',
    layoutLines([...first, narrow]),
    first.join('') + narrow,
    false,
    true,
  ],
  [
    'everything fits, with a long line after several short ones',
    layoutLines(['1. A\n', '2. Tea\n', '3. All\n', last]),
    `1. A\n2. Tea\n3. All\n${last}`,
    false,
  ],
  [
    'hidden text after a line in Chinese',
    [...log, layoutWideLine(chineseText)],
    textOf([...log, layoutWideLine(chineseText)]),
    true,
  ],
])(
  'detects whether a text continues after its last visible line: %s',
  (_, lines, text, expected, isAndroid = false) => {
    expect(isTruncated(lines, text, isAndroid)).toBe(expected)
  },
)
