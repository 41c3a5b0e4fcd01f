// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Shimmer } from '../shimmer/Shimmer'
import { AppText } from './AppText'
import { ExpandableText } from './ExpandableText'
import { insertBreaksInLongWords } from './fastTextRendering'
import { Text, VerbatimText } from './Text'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

/**
 * Shared by all tests and never added to the document. Clicks still work, because React listens on
 * the root's container.
 */
const host = document.createElement('div')
let root: ReturnType<typeof createRoot>
beforeEach(() => {
  root = createRoot(host)
})
// Unmounting empties `host`, so that the next test can create a new root on it.
afterEach(() => act(() => root.unmount()))

async function renderedText(text: ReactNode): Promise<string> {
  await act(() => root.render(text))
  return host.textContent ?? ''
}

const LENGTH = 100_000
/**
 * `repeat` rounds its count down, so the result can be slightly shorter: a piece of 34 characters
 * gives 2941 * 34 = 99,994.
 */
const repeatToLength = (piece: string) => piece.repeat(LENGTH / piece.length)

/** Texts that take browsers longest to lay out. */
const SLOW_TEXTS = {
  'accents on one letter': `a${repeatToLength('\u0301')}`,
  'unseen characters': repeatToLength('a\u200b'),
  'letters of two directions': repeatToLength('\u05e9a'),
  'directions within directions': repeatToLength('\u2067a\u2069'),
  'one word': repeatToLength('\u0645\u0631\u062d\u0628\u0627'),
  'empty lines': repeatToLength('\n'),
}

/**
 * Neither text has characters that `SLOW_CHARACTERS` matches. At a cost of 1 each, 100,000
 * characters just fit the budget of one chunk in `truncateToChunks`, so they may be rendered
 * completely.
 */
const ALWAYS_FAST = new Set(['unseen characters', 'empty lines'])

for (const [what, text] of Object.entries(SLOW_TEXTS)) {
  test(`of 100,000 ${what}, only the part that can be visible is rendered`, async () => {
    // Three ways for a text to get its limit: directly, from the component around it, and as one
    // of several children that are each truncated separately.
    const oneLine: ReactNode[] = [
      <AppText key="a" numberOfLines={1}>
        {text}
      </AppText>,
      <AppText key="b" numberOfLines={1}>
        {'Read '}
        <AppText>{text}</AppText>
      </AppText>,
      <Text key="c" numberOfLines={1}>
        {text} {text}
      </Text>,
    ]
    for (const line of oneLine) expect((await renderedText(line)).length).toBeLessThan(8000)
    expect(renderToStaticMarkup(<Shimmer>{text}</Shimmer>).length).toBeLessThan(8000)
    expect((await renderedText(<ExpandableText text={text} lines={4} />)).length).toBeLessThan(8000)
    const rendered = await renderedText(<AppText>{text}</AppText>)
    expect(rendered.length).toBeLessThan(ALWAYS_FAST.has(what) ? LENGTH + 1 : 40_000)
  })
}

test('a text field breaks up extremely long words, and leaves ordinary text unchanged', () => {
  for (const text of [
    SLOW_TEXTS['letters of two directions'],
    SLOW_TEXTS['one word'],
    repeatToLength('\u0e01'),
  ])
    expect(insertBreaksInLongWords(text)).not.toMatch(/\S{2000}/)
  // Unchanged for different reasons: the first has spaces, the next two are endless words without
  // slow characters, and the last is below 10,000 characters.
  for (const text of [
    repeatToLength('שלום עולם '),
    repeatToLength('灯塔每晚亮起。'),
    repeatToLength('c2VjcmV0'),
    'ก'.repeat(9000),
  ])
    expect(insertBreaksInLongWords(text)).toBe(text)
  // The 14,760 characters are one word, and the U+FE0F in each heart counts as slow. But a piece
  // of 1000 contains at most three of them, far below the limit of 100.
  const letterOfLove = `${'灯塔每晚亮起。'.repeat(70)}❤️`.repeat(30)
  expect(insertBreaksInLongWords(letterOfLove)).toBe(letterOfLove)
})

test("the time to prepare a text for a field doesn't depend on the length of its words", () => {
  const measureMs = (text: string) => {
    const begin = performance.now()
    insertBreaksInLongWords(text)
    return performance.now() - begin
  }
  // Both texts have 2,000,000 characters and differ only in word length. Words of 999 are still
  // too short to match `ENDLESS_WORD`, so this measures the search itself.
  const long = `${'灯'.repeat(999)}\n`.repeat(2000)
  const short = `${'灯'.repeat(9)}\n`.repeat(200_000)
  // A first run, whose time is ignored, so that warming up doesn't distort the comparison.
  measureMs(short)
  expect(measureMs(long)).toBeLessThan(10 * measureMs(short))
})

test("invisible characters are marked in names from outside, but not in the app's own text between them", async () => {
  const line = (
    <AppText numberOfLines={1}>
      {'main\xa0'}
      <VerbatimText>{'\xa0 ·\u2009 '}</VerbatimText>
      <AppText>{'\u202egnp.js'}</AppText>
    </AppText>
  )
  // The inner `AppText` has no limit of its own. It marks U+202E because it inherits the limit of
  // the outer one.
  expect(await renderedText(line)).toBe('main⟨U+00A0⟩\xa0 ·\u2009 ⟨U+202E⟩gnp.js')
})

test('a long ordinary text is rendered at once, and one that is slow to lay out can be read to its end with “Show more”', async () => {
  const log = repeatToLength('The lamp turns every ten seconds.\n')
  expect(await renderedText(<AppText>{log}</AppText>)).toBe(log)
  const story = repeatToLength('שלום עולם ')
  // The `key` mounts a new component, so no state is left from the log.
  let rendered = await renderedText(<AppText key="story">{story}</AppText>)
  // The button's label comes last in `textContent`, so it shows whether text remains. The limit of
  // 20 ends the loop even if the button never disappears.
  for (let press = 0; press < 20 && rendered.endsWith('Show more'); press++) {
    await act(() => host.querySelector<HTMLElement>('[role="button"]')?.click())
    rendered = host.textContent ?? ''
  }
  expect(rendered).toBe(story)
})
