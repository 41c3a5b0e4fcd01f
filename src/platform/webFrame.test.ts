// @vitest-environment happy-dom

import { PAGE_GUARD } from '@tarn/shared/pagesOfOthers'
import { act, createElement, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
const phone = { begun: 0, webViewProps: {} as Record<string, () => void> }
vi.mock('react-native-webview', () => ({
  WebView(props: typeof phone.webViewProps) {
    phone.webViewProps = props
    useEffect(() => void phone.begun++, [])
    return null
  },
}))
vi.mock('react-native', () => ({
  StyleSheet: { create: (styles: object) => styles },
  View: 'div',
}))
const { canWebFrameNavigateTo, WebFrame } = await import('./webFrame.tsx')
const { WebFrame: BrowserFrame } = await import('./webFrame.web.tsx')

const served = { uri: 'http://desk:4310/api/local-preview/a/' }
const text = { html: '<p>x</p>' }

test.each([
  [served, 'http://desk:4310/other?x', true],
  [served, 'HTTP://DESK:4310/', true],
  [served, 'http://desk:43100/', false],
  [served, 'http://desk:4310@evil.io/', false],
  [served, 'http://desk:4310\\@evil.io/', true],
  [served, 'https://evil.io/', false],
  [served, 'tarn://pair?origin=x', false],
  [served, 'tel:1', false],
  [text, 'about:blank', true],
  [text, 'about:srcdoc', true],
  [text, 'data:text/html,<script>fetch("//evil.io")</script>', false],
  [text, 'http://desk:4310/', false],
])('the page %j may navigate to %s: %s', (page, url, may) => {
  expect(canWebFrameNavigateTo(page, url)).toBe(may)
})

test('a page restarts after the system has ended its process, but not endlessly', async () => {
  const frame = createElement(WebFrame, { page: served, title: 'Lamp' })
  await act(async () => createRoot(document.createElement('div')).render(frame))
  for (const ended of ['onContentProcessDidTerminate', 'onRenderProcessGone']) {
    const before = phone.begun
    await act(async () => phone.webViewProps[ended]?.())
    expect(phone.begun).toBe(before + 1)
  }
  for (let ends = 0; ends < 50; ends++) await act(async () => phone.webViewProps.onRenderProcessGone?.())
  expect(phone.begun).toBeLessThan(10)
})

test.each([
  [served.uri, 404, undefined, false],
  [served.uri, 502, undefined, true],
  [served.uri, 404, 400, true],
  [`${served.uri}missing.html`, 404, 400, false],
  [`${served.uri}missing.html`, 502, 400, true],
])(
  'if %s responds with %i and the minimum is %s, the page has failed: %s',
  async (url, statusCode, minErrorStatus, hasFailed) => {
    const onError = vi.fn()
    const frame = createElement(WebFrame, { page: served, title: 'Lamp', onError, minErrorStatus })
    await act(async () => createRoot(document.createElement('div')).render(frame))
    const { onHttpError } = phone.webViewProps as never as { onHttpError: (event: object) => void }
    onHttpError({ nativeEvent: { url, statusCode } })
    expect(onError).toHaveBeenCalledTimes(hasFailed ? 1 : 0)
  },
)

test('in a browser, the server is checked after the page has loaded, or after a timeout', async () => {
  vi.useFakeTimers()
  const ask = vi.fn(async () => ({ status: 200 }))
  vi.stubGlobal('fetch', ask)
  const onError = vi.fn()
  const frame = createElement(BrowserFrame, { page: served, title: 'Lamp', onError })
  await act(async () => createRoot(document.createElement('div')).render(frame))
  const wait = (ms: number) => act(async () => void vi.advanceTimersByTime(ms))
  await wait(4000)
  expect(ask).not.toHaveBeenCalled()
  await wait(60_000)
  const question = expect.objectContaining({ method: 'HEAD', redirect: 'manual' })
  expect(ask).toHaveBeenCalledExactlyOnceWith(served.uri, question)
  expect(onError).not.toHaveBeenCalled()
  ask.mockResolvedValue({ status: 502 })
  await act(async () => void window.dispatchEvent(new MessageEvent('message', { data: 'loaded' })))
  expect(onError).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

interface WebViewProps {
  injectedJavaScriptBeforeContentLoaded: string
  source: { html: string }
}

test("the script that iPhones run before each page doesn't remove the iframe of an HTML page", async () => {
  const frame = createElement(WebFrame, { page: text, title: 'Lamp', scripts: true })
  await act(async () => createRoot(document.createElement('div')).render(frame))
  const { injectedJavaScriptBeforeContentLoaded: before, source } =
    phone.webViewProps as never as WebViewProps
  new Function(before)()
  document.body.innerHTML = source.html
  await new Promise(resolve => setTimeout(resolve))
  expect(document.querySelector('iframe')?.srcdoc).toContain(text.html)
})

test('the script that iPhones run before each page blocks dialogs that no tap has allowed', async () => {
  const frame = createElement(WebFrame, { page: served, title: 'Lamp', scripts: true })
  await act(async () => createRoot(document.createElement('div')).render(frame))
  const show = vi.fn()
  vi.stubGlobal('alert', show)
  new Function((phone.webViewProps as never as WebViewProps).injectedJavaScriptBeforeContentLoaded)()
  window.alert('Again')
  expect(show).not.toHaveBeenCalled()
})

test('if the user takes time for a dialog, the page may show more of them, up to a limit, and never gets access to the guard', async () => {
  const frame = createElement(WebFrame, { page: served, title: 'Lamp', scripts: true })
  await act(async () => createRoot(document.createElement('div')).render(frame))
  let isActive = true
  class UserActivation {
    get isActive() {
      return isActive
    }
  }
  vi.stubGlobal('UserActivation', UserActivation)
  Object.defineProperty(navigator, 'userActivation', { value: new UserActivation(), configurable: true })
  const answers = ['Ada', '', null, 'Lamp', null, null, null, 'Too much']
  vi.stubGlobal('prompt', () => answers.shift())
  const showAlert = vi.fn((text: unknown) => void String(text))
  vi.stubGlobal('alert', showAlert)
  const now = vi.spyOn(performance, 'now').mockReturnValue(0)
  const print = vi.fn(() => void now.mockReturnValue(performance.now() + 2000))
  vi.stubGlobal('print', print)
  vi.stubGlobal('confirm', new Function('return function ask() { return ask.caller }')())
  new Function((phone.webViewProps as never as WebViewProps).injectedJavaScriptBeforeContentLoaded)()
  expect(window.confirm()).toBe(null)
  const first = window.prompt()
  isActive = false
  window.alert('A message that is read slowly')
  const more = Array.from({ length: 9 }, () => window.prompt())
  expect([first, ...more]).toEqual(['Ada', '', null, 'Lamp', null, null, null, null, null, null])
  expect(answers).toEqual(['Too much'])
  expect(window.confirm()).toBe(false)
  const tap = () => {
    isActive = true
    window.dispatchEvent(new Event('click'))
    isActive = false
  }
  tap()
  expect(window.prompt()).toBe('Too much')
  answers.push(...Array.from({ length: 100 }, () => null))
  vi.spyOn(answers, 'shift').mockImplementation(() => {
    now.mockReturnValue(performance.now() + 2000)
    return answers.pop()
  })
  for (let question = 0; question < 100; question++) window.prompt('Each is read')
  expect(answers).toHaveLength(70)
  tap()
  showAlert.mockClear()
  for (let round = 1; round < 10; round++) {
    now.mockReturnValue(performance.now() + 9000)
    window.alert('A timer has ended')
  }
  for (let more = 0; more < 10; more++) window.alert('All at once')
  expect(showAlert).toHaveBeenCalledTimes(9 + 3)
  tap()
  showAlert.mockClear()
  const slow = { toString: () => String(now.mockReturnValue(performance.now() + 2000)) }
  for (let more = 0; more < 10; more++) window.alert(slow as never)
  expect(showAlert).toHaveBeenCalledTimes(3)
  tap()
  for (let more = 0; more < 10; more++) window.print()
  expect(print).toHaveBeenCalledTimes(3)
  now.mockRestore()
})

test('a page can only show one dialog at a time, even if reading its text opens another one', () => {
  class UserActivation {
    get isActive() {
      return true
    }
  }
  vi.stubGlobal('UserActivation', UserActivation)
  Object.defineProperty(navigator, 'userActivation', { value: new UserActivation(), configurable: true })
  const shownTexts: string[] = []
  vi.stubGlobal('confirm', (text: unknown) => void shownTexts.push(String(text)))
  new Function(PAGE_GUARD)()
  let remaining = 5
  const again = {
    toString() {
      if (remaining-- > 0) window.confirm(again as never)
      return 'Again'
    },
  }
  window.confirm(again as never)
  window.confirm('Next')
  expect(shownTexts).toEqual(['Again', 'Next'])
})
