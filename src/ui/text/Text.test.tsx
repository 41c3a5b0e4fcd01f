// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Shimmer } from '../shimmer/Shimmer'
import { AppText } from './AppText'
import { FoldedText } from './FoldedText'
import { quickToEdit } from './quickToDraw'
import { AsWritten, Text } from './Text'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

const host = document.createElement('div')
let root: ReturnType<typeof createRoot>
beforeEach(() => {
  root = createRoot(host)
})
afterEach(() => act(() => root.unmount()))

async function drawn(text: ReactNode): Promise<string> {
  await act(() => root.render(text))
  return host.textContent ?? ''
}

const MANY = 100_000
const many = (piece: string) => piece.repeat(MANY / piece.length)

/** What takes browsers longest to lay out. */
const WORST = {
  'accents on one letter': `a${many('\u0301')}`,
  'unseen characters': many('a\u200b'),
  'letters of two directions': many('\u05e9a'),
  'directions within directions': many('\u2067a\u2069'),
  'one word': many('\u0645\u0631\u062d\u0628\u0627'),
  'empty lines': many('\n'),
}

const AS_CHEAP_AS_LETTERS = new Set(['unseen characters', 'empty lines'])

for (const [what, text] of Object.entries(WORST)) {
  test(`of 100,000 ${what} a text draws what can be seen`, async () => {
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
    for (const line of oneLine) expect((await drawn(line)).length).toBeLessThan(8000)
    expect(renderToStaticMarkup(<Shimmer>{text}</Shimmer>).length).toBeLessThan(8000)
    expect((await drawn(<FoldedText text={text} lines={4} />)).length).toBeLessThan(8000)
    const whole = await drawn(<AppText>{text}</AppText>)
    expect(whole.length).toBeLessThan(AS_CHEAP_AS_LETTERS.has(what) ? MANY + 1 : 40_000)
  })
}

test('a field lays out no endless word, and leaves what people write as it is', () => {
  for (const text of [WORST['letters of two directions'], WORST['one word'], many('\u0e01')])
    expect(quickToEdit(text)).not.toMatch(/\S{2000}/)
  for (const text of [many('שלום עולם '), many('灯塔每晚亮起。'), many('c2VjcmV0'), 'ก'.repeat(9000)])
    expect(quickToEdit(text)).toBe(text)
  const letterOfLove = `${'灯塔每晚亮起。'.repeat(70)}❤️`.repeat(30)
  expect(quickToEdit(letterOfLove)).toBe(letterOfLove)
})

test('a field asks each letter of a long text once, however long its words are', () => {
  const ask = (text: string) => {
    const begin = performance.now()
    quickToEdit(text)
    return performance.now() - begin
  }
  const long = `${'灯'.repeat(999)}\n`.repeat(2000)
  const short = `${'灯'.repeat(9)}\n`.repeat(200_000)
  ask(short)
  expect(ask(long)).toBeLessThan(10 * ask(short))
})

test('names from outside are marked, and what the app writes between them never is', async () => {
  const line = (
    <AppText numberOfLines={1}>
      {'main\xa0'}
      <AsWritten>{'\xa0 ·\u2009 '}</AsWritten>
      <AppText>{'\u202egnp.js'}</AppText>
    </AppText>
  )
  expect(await drawn(line)).toBe('main⟨U+00A0⟩\xa0 ·\u2009 ⟨U+202E⟩gnp.js')
})

test('a long text can be read to its end, and an honest one at once', async () => {
  const log = many('The lamp turns every ten seconds.\n')
  expect(await drawn(<AppText>{log}</AppText>)).toBe(log)
  const story = many('שלום עולם ')
  let read = await drawn(<AppText key="story">{story}</AppText>)
  for (let press = 0; press < 20 && read.endsWith('Show more'); press++) {
    await act(() => host.querySelector<HTMLElement>('[role="button"]')?.click())
    read = host.textContent ?? ''
  }
  expect(read).toBe(story)
})
