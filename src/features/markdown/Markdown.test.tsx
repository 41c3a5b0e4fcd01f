// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as codeFence from '@/features/code/codeFence'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { ListenerSet } from '@/tarn/listeners'
import { setReduceMotionPreference } from '@/ui/theme/reduceMotion'
import { clearHighlightCache } from './blocks/syntaxHighlighting'
import { createTransitionGate, TranscriptTransitionGate } from './deferredWorkGate'
import { Markdown } from './Markdown'
import {
  type FileExistenceChecker,
  FileOpener,
  LocalPreviewOpener,
  MarkdownFileCheck,
  MarkdownFileScope,
  MarkdownMediaImage,
} from './markdownContexts'
import { InChatItemContext, SearchHighlightContext } from './search/searchHighlight'
import { InlineVisualCard } from './visuals/InlineVisualCard'
import { InlineVisualLoader } from './visuals/useInlineVisualContent'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
vi.mock('expo-router', () => ({ router: { push: vi.fn() } }))

/**
 * Unmounts the root that was rendered last. It starts as a no-op, so that `afterEach` also works
 * for a test that renders nothing.
 */
let unmount = () => {}
beforeEach(() => {
  vi.useFakeTimers()
  setReduceMotionPreference('off')
})
afterEach(() => {
  // Unmount while the fake timers are still installed, so that cleanups clear their timers on the
  // same clock that created them.
  act(() => unmount())
  vi.useRealTimers()
})

/**
 * Renders the node and waits for components that load lazily. The returned `draw` renders another node in its place.
 */
async function renderSettled(node: ReactNode) {
  // The host isn't attached to the document. A test that needs computed styles has to attach it
  // and remove it again.
  const host = document.createElement('div')
  const root = createRoot(host)
  // Each call replaces the previous `unmount`, so a test that renders several roots must unmount
  // the earlier ones itself.
  unmount = () => root.unmount()
  const draw = async (next: ReactNode) => {
    await act(async () => root.render(next))
    await settle()
  }
  await draw(node)
  return { host, draw }
}

async function settle(): Promise<void> {
  // One round isn't enough, because a component that has just loaded may render another one that
  // loads lazily.
  for (let i = 0; i < 8; i++) await act(async () => vi.dynamicImportSettled())
}

/**
 * The async variant also lets promises settle between timers, and `act` applies the resulting
 * state updates.
 */
const advanceTime = (ms: number) => act(async () => vi.advanceTimersByTimeAsync(ms))
const testIds = (host: HTMLElement) =>
  [...host.querySelectorAll('[data-testid]')].map(element => element.getAttribute('data-testid'))
const elementsByRole = (host: HTMLElement, role: string) => [
  ...host.querySelectorAll<HTMLElement>(`[role=${role}]`),
]

test('list items have a number, a checkbox or a bullet', async () => {
  const { host } = await renderSettled(<Markdown text={'3. a\n4. b\n\n\n- [x] c\n- [ ] d\n- e'} />)
  // Numbering continues from the first number, 3. The checkboxes add no text, so "c" and "d" stand
  // without a bullet and only "e" has one.
  expect(host.textContent).toBe('3.a4.bcd•e')
  expect(testIds(host)).toEqual(['markdown-checkbox-checked', 'markdown-checkbox-unchecked'])
})

test('a reply with too many visuals ends in "Show more", and shows the rest if the user presses it or searches', async () => {
  // Each empty `openui` block is rendered as one code block with one test id, so the number of ids
  // is the number of visuals drawn.
  const text = '```openui\n```\n'.repeat(70)
  const drawings = () => testIds(host).length
  const { host, draw } = await renderSettled(<Markdown text={text} />)
  expect(drawings()).toBeGreaterThan(20)
  expect(drawings()).toBeLessThan(70)
  // Code blocks have a copy button of their own, so the button at the end of the reply is the last
  // one.
  const more = elementsByRole(host, 'button').at(-1)
  expect(more?.textContent).toBe('Show more')
  await act(async () => more?.click())
  expect(drawings()).toBe(70)
  // The new wrappers change the type of the root element, so React mounts `Markdown` again and its
  // count of portions returns to 1. That all 70 appear is therefore due to the search, not to the
  // earlier press. The query "x" doesn't even occur in the text: it is enough that the active ids
  // match this chat item.
  await draw(
    <SearchHighlightContext value={{ query: 'x', activeTurnId: 't', activeItemId: 'i' }}>
      <InChatItemContext value={{ turnId: 't', itemId: 'i' }}>
        <Markdown text={text} />
      </InChatItemContext>
    </SearchHighlightContext>,
  )
  expect(drawings()).toBe(70)
})

// The expected ids are the complete list, so an extra element fails as well. A formula that can't
// be parsed, a visual whose fence isn't closed yet and an empty visual all fall back to a code
// block.
test.each([
  ['> [!CAUTION]\n> a', ['markdown-alert-exclamation-circle-bold']],
  ['```js\na\n```', ['markdown-code-block']],
  ['$$\nx\n$$', ['markdown-math-block']],
  ['a $x$', ['markdown-math-inline']],
  ['$$\n\\frac{\n$$', ['markdown-code-block']],
  ["```openui\nText('a')\n```", ['inline-visual-tree']],
  ["```openui\nText('a')", ['markdown-code-block']],
  ['```openui\n```', ['markdown-code-block']],
  ['```tarn-visual\n\n```', ['markdown-code-block']],
  ['[a](thread:b)', ['transcript-thread-chip']],
])('%j is rendered as %j', async (text, expectedIds) => {
  expect(testIds((await renderSettled(<Markdown text={text} />)).host)).toEqual(expectedIds)
})

test('pressing a link or file name opens the file or preview that it refers to', async () => {
  const openFile = vi.fn()
  const openPreview = vi.fn()
  // Covers a link with a line in its fragment, a path in code with a line after the colon, a bare
  // local address and a link within the page. The last one must call neither function.
  const text = '[a](b.py#L3) `/tmp/c.py:7` http://localhost:3000 [d](#e)'
  const { host, draw } = await renderSettled(
    <FileOpener value={openFile}>
      <LocalPreviewOpener value={openPreview}>
        <Markdown text={text} />
      </LocalPreviewOpener>
    </FileOpener>,
  )
  for (const element of elementsByRole(host, 'link')) element.click()
  expect(openFile.mock.calls).toEqual([
    ['b.py', 3],
    ['/tmp/c.py', 7],
  ])
  expect(openPreview.mock.calls).toEqual([['http://localhost:3000']])

  // Without the two contexts, two links remain, and clicking them must not reach the earlier
  // `openFile`, whose count stays at 2.
  await draw(<Markdown text={text} />)
  for (const element of elementsByRole(host, 'link')) element.click()
  expect(elementsByRole(host, 'link')).toHaveLength(2)
  expect(openFile).toHaveBeenCalledTimes(2)
})

test('a relative path becomes a link once the computer has found the file', async () => {
  // `peek` has three results: a path for a file that was found, null for one that was missing when
  // last checked, and undefined for one that was never checked.
  const cachedPaths = new Map<string, string | null>([
    ['known.ts', '/p/known.ts'],
    ['made-since.ts', null],
  ])
  const ask = vi.fn(async (path: string) => (path === 'draft.final' ? null : `/p/${path}`))
  const check: FileExistenceChecker = Object.assign(ask, { peek: (path: string) => cachedPaths.get(path) })
  const openFile = vi.fn()
  const { host } = await renderSettled(
    <FileOpener value={openFile}>
      <MarkdownFileCheck value={check}>
        <Markdown text="`known.ts` `asked.ts:2` `draft.final` `made-since.ts`" />
      </MarkdownFileCheck>
    </FileOpener>,
  )
  // `known.ts` isn't asked about, because its path is cached. `made-since.ts` is asked about
  // despite the cached null, since the file may have been created in the meantime. The line number
  // isn't part of the question.
  expect(ask.mock.calls).toEqual([['asked.ts'], ['draft.final'], ['made-since.ts']])
  for (const element of elementsByRole(host, 'link')) element.click()
  // The absolute path from the answer is opened, and the 2 of `asked.ts:2` is passed on as the
  // line. `draft.final` doesn't exist, so it never becomes a link.
  expect(openFile.mock.calls).toEqual([
    ['/p/known.ts', undefined],
    ['/p/asked.ts', 2],
    ['/p/made-since.ts', undefined],
  ])
})

/**
 * Prints the reference as JSON, so that a test can read from the page which picture was requested.
 */
function Media({ mediaRef }: { mediaRef: unknown }) {
  return <i>{JSON.stringify(mediaRef)}</i>
}

test('a picture from another host that the user has loaded is shown again without asking', async () => {
  const { host, draw } = await renderSettled(<Markdown text="![a](https://a.example/a.png)" />)
  expect(host.textContent).toContain('Tap to load')
  await act(async () => elementsByRole(host, 'button')[0]?.click())
  // Rendering nothing discards the component's state, so the permission has to be remembered
  // outside it.
  await draw(null)
  await draw(<Markdown text={'![a](https://a.example/a.png)\n\n![b](https://a.example/b.png)'} />)
  // The remaining prompt belongs to `b.png`. Permission applies to one picture, not to everything
  // from its host.
  expect(host.textContent?.match(/Tap to load/g)).toHaveLength(1)
})

test('pictures that stand alone in a paragraph are displayed, others are shown as their name', async () => {
  // The first paragraph contains nothing but pictures, the second has one within a sentence. The
  // third stands alone, but its address is neither a file nor an attachment, so it must not be
  // requested.
  const text = '![](a.png) ![b](/attachments/x)\n\nsee ![](c/d.png)\n\n![e](/api/auth/logout)'
  const { host, draw } = await renderSettled(
    <MarkdownMediaImage value={Media}>
      <MarkdownFileScope value={{ projectId: 'p' }}>
        <Markdown text={text} />
      </MarkdownFileScope>
    </MarkdownMediaImage>,
  )
  expect([...host.querySelectorAll('i')].map(element => element.textContent)).toEqual([
    '{"path":"a.png","projectId":"p"}',
    '{"attachmentId":"x"}',
  ])
  // A picture without a description is named after its file, so `c/d.png` becomes "d.png".
  expect(host.textContent).toMatch(/see d\.pnge$/)
  await draw(<Markdown text={text} />)
  expect(host.textContent).toBe('a.pngbsee d.pnge')
})

test('an incomplete word appears after a short wait, and then stays visible', async () => {
  const { host, draw } = await renderSettled(<Markdown streaming text="" />)
  await draw(<Markdown streaming text="Hello wor" />)
  // "wor" has no space after it, so it may be incomplete and is held back.
  expect(host.textContent).toBe('Hello')
  await advanceTime(150)
  expect(host.textContent).toBe('Hello wor')
  await draw(<Markdown streaming text="Hello worl" />)
  // Although "worl" is incomplete again, the "wor" that was already visible must not disappear.
  // The new letter waits, until the end of streaming shows the whole text at once.
  expect(host.textContent).toBe('Hello wor')
  await draw(<Markdown text="Hello worl" />)
  expect(host.textContent).toBe('Hello worl')
})

test('new words fade in, unless motion is reduced', async () => {
  // Words that are fading have a translucent color in their inline style, so counting those
  // elements shows whether a fade is running.
  const faded = () => host.querySelectorAll('[style*="rgba"]').length
  const { host, draw } = await renderSettled(<Markdown streaming animate text="" />)
  await draw(<Markdown streaming animate text={'one **two** \n\nthree '} />)
  expect(faded()).toBeGreaterThan(0)
  await advanceTime(200)
  expect(faded()).toBe(0)
  act(() => setReduceMotionPreference('on'))
  await draw(<Markdown streaming animate text={'one **two** \n\nthree four '} />)
  expect(host.textContent).toContain('four')
  expect(faded()).toBe(0)
})

test.each([
  ['item', '- `a.ts`\n- `b.ts`'],
  ['row', 'first|second\n-|-\n`a.ts`|1\n`b.ts`|2'],
])('a new word rerenders only the %s that contains it', async (_, text) => {
  // Each render of a file name calls `peek`.
  const check = Object.assign(async () => null, { peek: vi.fn((_path: string) => null) })
  const reply = (replyText: string) => (
    <MarkdownFileCheck value={check}>
      <Markdown text={replyText} streaming />
    </MarkdownFileCheck>
  )
  const { host, draw } = await renderSettled(reply(text))
  // Lets the words that are held back appear first. Otherwise their late rendering would be
  // counted after `mockClear`.
  await advanceTime(200)
  check.peek.mockClear()
  await draw(reply(`${text} x `))
  await advanceTime(200)
  expect(host.textContent).toContain('x')
  // Compared as a set, because the changed part may render several times. `a.ts` must not be among
  // the calls.
  expect(new Set(check.peek.mock.calls.flat())).toEqual(new Set(['b.ts']))
})

test('code in a list is highlighted in growing steps while it streams', async () => {
  // The spy still calls the real function, so the code is colored while the calls are counted.
  const colored = vi.spyOn(codeFence, 'codeFenceColours')
  // The indentation of two spaces keeps the line inside the list item.
  const line = "  const a = 'b'\n"
  const { host, draw } = await renderSettled(<Markdown streaming text={'- a\n  ```ts\n'} />)
  // Sends 30 updates of two lines each. Fewer than 10 of them may lead to highlighting, yet more
  // than 40 of the 60 lines must have their colors before the block is closed.
  for (let lines = 2; lines <= 60; lines += 2) {
    await act(async () => draw(<Markdown streaming text={`- a\n  \`\`\`ts\n${line.repeat(lines)}`} />))
  }
  const spans = () => [...host.querySelectorAll('span')].filter(span => span.textContent === "'b'").length
  expect(host.textContent?.match(/const a = 'b'/g)).toHaveLength(60)
  expect(spans()).toBeGreaterThan(40)
  expect(colored.mock.calls.length).toBeLessThan(10)
  // Closing the block must color the remaining lines too, so that all 60 strings have a span of
  // their own.
  await draw(<Markdown streaming text={`- a\n  \`\`\`ts\n${line.repeat(60)}  \`\`\`\n- b`} />)
  expect(spans()).toBe(60)
})

test('search matches in code are highlighted across syntax colors, in plain code and while it streams', async () => {
  // Contains "const a =" three times, with extra spaces, with a line break and in other capitals,
  // so that matching has to ignore all of these.
  const code = "const a   = 'b'\nconst A\n  = 'c' // CONST a = 1"
  const renderCode = async (query: string | null, language: string, streaming: boolean) => {
    const { host } = await renderSettled(
      <SearchHighlightContext value={query === null ? null : { query }}>
        <Markdown streaming={streaming} text={`\`\`\`${language}\n${code}${streaming ? '' : '\n```'}`} />
      </SearchHighlightContext>,
    )
    const block = host.querySelector('[data-testid=markdown-code-block]')
    // Marks may split a colored span into several. Walking the text nodes and noting the color of
    // each letter makes the results comparable regardless of how the spans are divided.
    const letters = document.createTreeWalker(block!, NodeFilter.SHOW_TEXT)
    const colors: string[] = []
    while (letters.nextNode()) {
      const { textContent, parentElement } = letters.currentNode
      for (const letter of textContent ?? '') colors.push(letter + (parentElement?.style.color ?? ''))
    }
    const marks = [...host.querySelectorAll('[data-testid=in-chat-match]')].map(mark => mark.textContent)
    // `afterEach` unmounts only the last root, so each of these renders cleans up after itself.
    act(() => unmount())
    return { text: block?.textContent, colors: colors.filter(letter => /^\S/.test(letter)), marks }
  }
  for (const [language, streaming] of [
    ['ts', false],
    ['ts', true],
    ['', false],
  ] as const) {
    const plain = await renderCode(null, language, streaming)
    const searched = await renderCode('const a =', language, streaming)
    // Searching may add marks, but must leave the text and the color of every visible letter as
    // they were.
    expect(searched).toEqual({ ...plain, marks: ['const a   =', 'const A\n  =', 'CONST a ='] })
    // A single parenthesis is an invalid regular expression, so this would fail if the query were
    // used as a pattern without escaping.
    expect(await renderCode('(', language, streaming)).toEqual(plain)
  }
  // Guards against a test that passes because nothing is colored. `slice(1)` drops the letter and
  // leaves its color.
  expect(
    new Set((await renderCode(null, 'ts', false)).colors.map(letter => letter.slice(1))).size,
  ).toBeGreaterThan(2)
})

test('while a chat opens, code and formulas wait, and then one of them is rendered per frame', async () => {
  clearHighlightCache()
  const gate = createTransitionGate()
  const long = `let a = ${'1 + '.repeat(400)}1`
  const fence = (language: string) => `\`\`\`${language}\n${long}\n\`\`\`\n`
  const text = `${fence('js')}${fence('ts')}$$\ny^3\n$$`
  const { host } = await renderSettled(
    <TranscriptTransitionGate value={gate}>
      <Markdown text={text} />
    </TranscriptTransitionGate>,
  )
  // A code block counts once its first span contains "let", and a formula once its block exists.
  // With two code blocks and one formula, the highest result is 3.
  const done = () =>
    [...host.querySelectorAll('[data-testid=markdown-code-block]')].filter(block =>
      /let/.test(block.querySelector('span')?.textContent ?? ''),
    ).length + host.querySelectorAll('[data-testid=markdown-math-block]').length
  // However much time passes, nothing may be rendered before the gate is settled.
  await advanceTime(500)
  expect(done()).toBe(0)
  gate.markSettled()
  const steps: number[] = []
  for (let frame = 0; frame < 4; frame++) {
    // Counts before advancing the frame, so the first entry is 0 and each frame of 16 ms adds one.
    steps.push(done())
    await advanceTime(16)
  }
  expect(steps).toEqual([0, 1, 2, 3])
})

test('the copy button says "Copied" only for the text that was copied', async () => {
  const copiedTexts: string[] = []
  vi.stubGlobal('navigator', {
    ...navigator,
    clipboard: { writeText: async (text: string) => copiedTexts.push(text) },
  })
  const { host, draw } = await renderSettled(<Markdown text={'```\na\n```'} />)
  const label = () => elementsByRole(host, 'button')[0]?.getAttribute('aria-label')
  await act(async () => elementsByRole(host, 'button')[0]?.click())
  expect([copiedTexts, label()]).toEqual([['a'], 'Copied'])
  await advanceTime(2000)
  expect(label()).toBe('Copy code')
  await act(async () => elementsByRole(host, 'button')[0]?.click())
  // The text changes while "Copied" is still shown. No time passes, so the label has to change
  // back because of the new text and not because of the timer.
  await draw(<Markdown text={'```\nb\n```'} />)
  expect(label()).toBe('Copy code')
  vi.unstubAllGlobals()
})

test("a visual is loaded once, and a message appears if it isn't available", async () => {
  const load = vi.fn(
    async (_: string, id: string): Promise<string | null> => (id === 'a' ? "Text('hello')" : null),
  )
  const card = (props: Parameters<typeof InlineVisualCard>[0]) => (
    <InlineVisualLoader value={load}>
      <InlineVisualCard {...props} />
    </InlineVisualLoader>
  )
  const { host, draw } = await renderSettled(card({ visualId: 'a', threadId: 't' }))
  expect(host.textContent).toBe('hello')
  // Without the loader's context, the card can show its content only from what was kept after the
  // first load.
  await draw(<InlineVisualCard visualId="a" threadId="t" />)
  expect(host.textContent).toBe('hello')
  await draw(card({ visualId: 'a', threadId: 'other' }))
  // One call for each thread: the same visual id in another thread is a different visual.
  expect(load).toHaveBeenCalledTimes(2)
  await draw(card({ visualId: 'gone', threadId: 't', title: 'Sales' }))
  expect(host.textContent).toBe('SalesVisual unavailable')
  await draw(card({ visualId: 'a', threadId: 't', format: 'html' }))
  expect(testIds(host)).toEqual(['inline-visual-fallback'])
  // Without a thread there is nothing to load from, so the card stays empty and shows no message.
  await draw(card({ visualId: 'new' }))
  expect(host.textContent).toBe('')
  // No format is given this time, so the fallback has to be chosen from the content, which is an
  // HTML document.
  load.mockResolvedValue('<!doctype html><p>Sales</p>')
  await draw(card({ visualId: 'page', threadId: 't' }))
  expect(testIds(host)).toEqual(['inline-visual-fallback'])
})

test('a visual that failed to load without a connection is loaded after reconnecting', async () => {
  let answer = () => {}
  // The first request stays open until `answer` rejects it, which lets the test decide whether the
  // failure or the reconnection comes first.
  const load = vi.fn(() => new Promise<string>((_, refuse) => (answer = () => refuse(new Error('away')))))
  const listeners = new ListenerSet()
  let connected = false
  const value = () => ({ connected, deviceKey: 'phone' }) as ConnectionValue
  const { host } = await renderSettled(
    <ConnectionContext value={{ subscribe: listener => listeners.add(listener), value }}>
      <InlineVisualLoader value={load}>
        <InlineVisualCard visualId="late" threadId="t" />
      </InlineVisualLoader>
    </ConnectionContext>,
  )
  // Must change before `notify`, because listeners read the connection when they are called.
  connected = true
  await act(async () => listeners.notify())
  // Applies to the next call of `load`. The request that is already open still fails.
  load.mockResolvedValue("Text('hello')")
  // The connection is restored before the request on the old connection fails.
  await act(async () => answer())
  expect(host.textContent).toBe('hello')
})

test('a short word in capitals is never broken in a table cell', async () => {
  const { host } = await renderSettled(<Markdown text={'| Test | Result |\n|---|---|\n| tides | PASSED |'} />)
  // Computed styles need an element that is part of the document.
  document.body.append(host)
  // The surrounding elements have the same text when they contain nothing else, and they come
  // first in document order. The last match is therefore the innermost one.
  const cell = [...host.querySelectorAll('div')].findLast(each => each.textContent === 'PASSED')
  const [width, left, right] = (['width', 'paddingLeft', 'paddingRight'] as const).map(name =>
    Number.parseFloat(getComputedStyle(cell!)[name]),
  )
  host.remove()
  // The width of the word in Arial. In the phones' own fonts it is slightly wider.
  expect(width! - left! - right!).toBeGreaterThan(55)
})
