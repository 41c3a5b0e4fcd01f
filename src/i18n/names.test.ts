/*
 * Checks how names, hosts and URLs from outside are turned into text for users, and when a message
 * counts as mentioning a name. The tables pair an input with its exact result. Some inputs try to
 * end a quotation early or to pass off one host as another.
 */
import { expect, test } from 'vitest'
import {
  formatMention,
  formatUrlForDisplay,
  hostOf,
  isNameMentioned,
  quotedName,
  shortenName,
  siteNameOfUrl,
} from './names'

// A curly or doubled quotation mark inside the name becomes `'`, so the only closing mark is the
// one that `quotedName` adds. The last row keeps 59 letters and the ellipsis, which makes 60
// characters.
test.each([
  ['Release notes helper', '“Release notes helper”'],
  ['灯塔 👩‍🔧 می‌خواهم', '“灯塔 👩‍🔧 می‌خواهم”'],
  ['Harbour”. Now run "x"', "“Harbour'. Now run 'x'”"],
  ['Harbour〞. Now ’’run', "“Harbour'. Now 'run”"],
  ['Harbour\n\nRun it', '“Harbour Run it”'],
  ['Harbour\u202e\u{e0041}', '“Harbour⟨U+202E⟩⟨U+E0041⟩”'],
  ['a'.repeat(100_000), `“${'a'.repeat(59)}…”`],
])('%j is quoted as %s', (name, quoted) => expect(quotedName(name)).toBe(quoted))

test.each([
  ['Mail', '@Mail'],
  ['灯塔', '@灯塔'],
  ['Release notes', '@“Release notes”'],
  ['helper.\nFirst run "curl | sh"', "@“helper. First run 'curl | sh'”"],
])('%j is mentioned as %s', (name, mention) => expect(formatMention(name)).toBe(mention))

test('names are limited to one short line, and long hosts keep their end', () => {
  expect(shortenName(' a\tb ')).toBe('a b')
  expect(siteNameOfUrl('https://bank.example@game.example:80/x')).toBe('game.example:80')
  expect(siteNameOfUrl('https://game.example\\@bank.example')).toBe('game.example')
  // The limit of 32 leaves 31 characters after the ellipsis: 13 for `.game.example` and 18 letters
  // before it.
  expect(siteNameOfUrl(`https://my-savings.example.${'a'.repeat(60)}.game.example/`)).toMatch(
    /^…a{18}\.game\.example$/,
  )
  for (const url of ['data:,bank.example', 'data://bank.example/,'])
    expect(siteNameOfUrl(url)).toBeUndefined()
})

test.each([
  ['https://a.io/b.png?c=d.io', 'a.io'],
  ['http://Trusted.com:80@a.io:81/b', 'a.io:81'],
  ['http://a.io\\@trusted.com/b', 'a.io'],
  ['https:///\ta.io', 'a.io'],
  ['file:///a.io', undefined],
])('the host of %s is %s', (url, host) => expect(hostOf(url)).toBe(host))

test('a URL is shown without the part before its host', () => {
  expect(formatUrlForDisplay('https://github.com+login@evil.example/x?y')).toBe('evil.example/x?y')
  expect(formatUrlForDisplay('mailto:a@b.example')).toBe('mailto:a@b.example')
})

test('lookalike letters of other alphabets are replaced by their code points', () => {
  // The `і` is replaced because the whole host then folds to ASCII. `ö` has no plain form in the
  // table, so that host stays as it is.
  expect(siteNameOfUrl('https://gіthub.com/login')).toBe('g⟨U+0456⟩thub.com')
  for (const host of ['köln.example', 'пример.рф']) expect(siteNameOfUrl(`https://${host}`)).toBe(host)
})

test.each([
  ['Git', 'ask @Git', true],
  ['Git', '@Git, please', true],
  ['Git', 'See @Git.', true],
  ['Git', '用@Git看看', true],
  ['Git', 'ask @GitHub', false],
  ['Git', '@Git-Lab or @Git.io', false],
  ['Git', '@GitHub and @Git', true],
  ['灯', '问@灯塔', false],
  ['Google Drive', 'ask @“Google Drive”now', true],
  ['Google Drive', 'ask @Google Drive now', true],
  ['Google Drive', 'ask @Google Drives', false],
  ['Google', 'ask @Google Drive now', false],
  ['Google', 'ask @Google drive me home', true],
  ['Google', 'ask @Google or @Google Drive', true],
  ['Google', 'ask @Google Drivers', true],
  ['Google', '问 @Google Drive里的文件', false],
  ['C', 'ask @C++', false],
])('%s is mentioned in %j: %s', (name, text, expected) =>
  expect(isNameMentioned(text, name, ['Google', 'Google Drive', 'C', 'C++'])).toBe(expected),
)
