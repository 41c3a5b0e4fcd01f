/*
 * Checks the steps that let a growing reply be shown without flicker. Tables of input and exact
 * output cover how begun markdown is completed and where the last whole word ends. One long reply
 * is then cut at each length, completed and turned into plain text, to show that later characters
 * only add to what was visible. The clock tests pass their own times in, so nothing waits, and
 * each builds a new WordClock because stamps build on earlier ones.
 */
import { expect, test } from 'vitest'
import { plainText } from '../text/plainText'
import { closeOpenMarkers } from './closeOpenMarkers'
import { revealEnd } from './revealedTextEnd'
import { fadeEase, WordClock } from './wordFadeTimeline'

// Each row holds the text so far and its exact completion. Marks close innermost first: "*a **b"
// has "*" and then "**" open, so "***" is added. A trailing blank moves behind the closing marks,
// since "**bold **" would not close. Rows with equal sides guard against closing what isn't open,
// such as "2 * 3" or a price.
test.each([
  ['**bold', '**bold**'],
  ['**bold ', '**bold** '],
  ['*a **b', '*a **b***'],
  ['**a** b', '**a** b'],
  ['_a_ ', '_a_ '],
  ['***a*** b', '***a*** b'],
  ['***Note***: te', '***Note***: te'],
  ['**a *b***: c', '**a *b***: c'],
  ['*a **b***: c', '*a **b***: c'],
  ['**a ** b', '**a ** b**'],
  ['**a *', '**a**'],
  ['***\na', '***\na'],
  // Markers left open in an earlier list item or cell don't affect the last one.
  ['- all *.ts `\n- **b', '- all *.ts `\n- **b**'],
  ['- **a\n  b', '- **a\n  b**'],
  ['| a |\n|-|\n| *.ts | b', '| a |\n|-|\n| *.ts | b'],
  ['~~a ~b', '~~a ~b~~'],
  ['snake_case 2 * 3', 'snake_case 2 * 3'],
  ['f(*args) or (*b) c', 'f(*args) or (*b) c'],
  ['f(*args)', 'f(*args)'],
  ['(**recommended)', '(**recommended)**'],
  ['a) b, **c) d** e', 'a) b, **c) d** e'],
  ['**f(**args) b', '**f(**args) b**'],
  ['**a (**`b`) c', '**a (**`b`) c'],
  ['值班_一月', '值班_一月'],
  ['，_重点_是', '，_重点_是'],
  ['tmp_、log', 'tmp_、log'],
  ['_注意 用户_id', '_注意 用户_id_'],
  ['**a\n\nb', '**a\n\nb'],
  ['some `code', 'some `code`'],
  ['**some `co*de', '**some `co*de`**'],
  ['**`a` b', '**`a` b**'],
  ['`a*b` c', '`a*b` c'],
  ['``a`b`` c', '``a`b`` c'],
  ['```a b``` c', '```a b``` c'],

  ['see [guide](docs/gu', 'see [guide](docs/gu)'],
  ['see [page](app/(shop)/pa', 'see [page](app/(shop)/pa)'],
  ['see [notes](/My Shop/no (1', 'see [notes](/My Shop/no (1))'],
  ['see [app/[id]/pa', 'see [app/[id]/pa](#)'],
  ['see [`app/[id]`](app/[i', 'see [`app/[id]`](app/[i)'],
  ['see [_layout.tsx](app/_layout.tsx) so', 'see [_layout.tsx](app/_layout.tsx) so'],
  ['[a/[id]/_b.ts](a/[id]/_b.ts) so', '[a/[id]/_b.ts](a/[id]/_b.ts) so'],
  ['[a/(b)/_c.ts](a/(b)/_c.ts) so', '[a/(b)/_c.ts](a/(b)/_c.ts) so'],
  ['**open http://localhost:3000/_next/a and', '**open http://localhost:3000/_next/a and**'],
  ['list [a and [the gui', 'list [a and [the gui](#)'],
  ['see [notes](<', 'see [notes](<#>)'],
  ['see [notes](</My Shop/no (1', 'see [notes](</My Shop/no (1#>)'],
  ['see [notes](</My Shop/no.md>', 'see [notes](</My Shop/no.md>)'],
  ['see ![a map](<My Shop/m', 'see '],
  ['see [`', 'see '],
  ['see [`app.t', 'see [`app.t`](#)'],
  ['see [`app.ts`](src/a', 'see [`app.ts`](src/a)'],
  ['list[0] or `a', 'list[0] or `a`'],
  ['**see [the gui', '**see [the gui](#)**'],
  ['[a](b) list[0', '[a](b) list[0'],
  ['[sales]', '[sales](#)'],
  ['[sales](ta', '[sales](#)'],
  ['[sales](tarn:visual:we', '[sales](#)'],
  ['**a\n', '**a\n'],
  ['see ![a map](https://a.io/m', 'see '],
  ['- [', '- '],
  ['- [x', '- '],
  ['see [1]', 'see [1](#)'],
  ['see [1] ', 'see [1] '],
  ['> [!TI', '> '],

  ['$$\nx^2', '$$\nx^2\n$$'],
  ['$$E = mc', '$$E = mc$$'],
  ['$$E = \\', '$$E =$$'],
  ['so **that** $$\\', 'so **that** '],
  ['so **that $$', 'so **that** '],
  ['$$E = mc$', '$$E = mc$$'],
  ['$$E = m3$$', '$$E = m3$$'],
  ['$$a*b$$ *c', '$$a*b$$ *c*'],
  ['$a_b$ for $x_i', '$a_b$ for $x_i$'],
  ['$5 and US$a', '$5 and US$a'],
  ['set $HOME to', 'set $HOME to'],
  ['**$12** instead of $10 and', '**$12** instead of $10 and'],
  ['~~$2~~ or **$1', '~~$2~~ or **$1**'],
  ['$5 for each $x_i', '$5 for each $x_i$'],
  ['从$5涨到$', '从$5涨到'],
  ['$a$ and $x \\', '$a$ and $x$'],
  ['5 $ or 10 $, **a', '5 $ or 10 $, **a**'],
  ['**a** ($$), **b** ($$), *c', '**a** ($$), **b** ($$), *c*'],
  ['5 $ is $$a*b$$ and **c', '5 $ is $$a*b$$ and **c**'],
  ['Lunch ($$$), **b', 'Lunch ($$$), **b**'],
  ['`x` and $user->', '`x` and $user->'],
  ['so $ABC = 9', 'so $ABC = 9$'],
  ['- **', '- '],
  ['a\n- *', 'a\n- '],

  ['```\n**a', '```\n**a'],
  ['````\n```\n**a', '````\n```\n**a'],
  ['- a\n     ```\n     **b', '- a\n     ```\n     **b'],
  ['1. ```\n   a\n   ```\n2. **b', '1. ```\n   a\n   ```\n2. **b**'],
  ['```\na\n```\n**b', '```\na\n```\n**b**'],

  // A marker without content isn't shown yet.
  ['a\n```py', 'a\n'],
  ['```py\na\n``', '```py\na\n'],
  ['a\n##', 'a\n'],
  ['a\n\n| b', 'a\n\n'],
  // A header row is already shown as a table before its delimiter row arrives.
  ['| a | b', '| a | b\n|-|-'],
  ['| a | b |\n', '| a | b |\n|-|-'],
  ['| a | b |\n|-', '| a | b |\n|-|-'],
  ['a | b\n--- ', 'a | b\n|-|-'],
  ['| a | b |\n|-|-|\n| c', '| a | b |\n|-|-|\n| c'],
])('%j is completed as %j', (text, closed) => {
  expect(closeOpenMarkers(text)).toBe(closed)
})

test('text that has been shown never changes while more of the reply arrives', () => {
  // The template literal keeps line starts and blank lines as they stand, so indenting it would
  // change the markdown. Its "\\*" reaches the parser as "\*", an escaped star.
  const reply = `It is **bold**, *really* and __very__ ~~old~~: \`code()\` in **\`bold\`**, 中文**也**一样，see [the docs](https://a.io/x_y).

- [ ] a task with _one_ note
- [x] list[0] and a \\*star\\*

> [!TIP]
> The chat [has](thread:abc) $E = mc^2$ in it.

| a | b |
|---|---|
| c | d |

## Done`
  // Any text starts with the empty string, so the first cut always passes.
  let before = ''
  for (let cut = 1; cut <= reply.length; cut++) {
    // The completed markdown can't be compared itself: "**bo**" is no beginning of "**bol**",
    // though "bo" is one of "bol".
    const visibleText = plainText(closeOpenMarkers(reply.slice(0, cut)))
    expect(
      visibleText.startsWith(before),
      `${JSON.stringify(before)} became ${JSON.stringify(visibleText)}`,
    ).toBe(true)
    // Comparing with the previous cut is enough, because a beginning of a beginning is also a
    // beginning of the whole.
    before = visibleText
  }
})

// With hold, position 5 in "ab cd" goes back behind the space, to 3, and "abcd" without any
// boundary gives 0. Position 2.5 is rounded up to 3, where the first CJK character ends at 4.
test.each([
  ['ab cd', 0, false, 2],
  ['ab cd', 5, true, 3],
  ['abcd', 4, true, 0],
  ['ab cd', 5, false, 5],
  ['ab 你好', 5, true, 5],
  ['ab 你好', 2.5, true, 4],
])('%j at position %d (hold: %s) is shown up to %d', (text, position, hold, end) => {
  expect(revealEnd(text, position, hold)).toBe(end)
})

test('the first words fade in together, later words as they arrive', () => {
  const clock = new WordClock()
  expect(clock.stamp(2, 100, true)).toBe(true)
  expect(clock.stamp(3, 160, true)).toBe(true)
  expect(clock.stamp(3, 170, true)).toBe(false)
  // At 160 the first two words are 60 of 120 ms old, and the third was born just then, so its
  // opacity is 0. Index 3 has no recorded time and counts as fully opaque.
  expect([0, 1, 2, 3].map(word => clock.alpha(word, 160, 120) > 0)).toEqual([true, true, false, true])
  // At 225 the third word is 65 ms old and still fades, while the first two are past 120 ms.
  expect(clock.firstFading(225, 120)).toBe(2)
})

test('after a text is replaced by a shorter one, only new words fade in', () => {
  const clock = new WordClock()
  // The first stamp with false shows its five words at once, but it also opens the clock: later
  // words fade in despite the false.
  clock.stamp(5, 0, false)
  // Shrinking drops the times of the last two words, so the fourth word below gets a new time
  // instead of its old one.
  clock.stamp(3, 50, false)
  clock.stamp(4, 100, false)
  expect(clock.born).toEqual([-Infinity, -Infinity, -Infinity, 100])
})

test('the opacity increases steadily', () => {
  const steps = Array.from({ length: 21 }, (_, i) => fadeEase(i / 20))
  expect(steps[0]).toBeCloseTo(0)
  expect(steps[20]).toBeCloseTo(1)
  // The copy is needed because sort works in place: without it, the steps would be compared with
  // themselves. Equal neighbours pass too.
  expect(steps).toEqual([...steps].sort((a, b) => a - b))
})
