// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectionDependencies } from '@/features/connection/connectionDependencies'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import type { WebFrameProps } from '@/platform/webFrame'
import { ListenerSet } from '@/tarn/listeners'
import { HtmlFilePreview } from './HtmlFilePreview'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// The screen always counts as focused, and focus effects never run.
vi.mock('expo-router', () => ({ router: {}, useFocusEffect: () => {}, useIsFocused: () => true }))
/**
 * The latest props of the fake `WebFrame`. Through them a test reads which page is shown, and
 * calls `onError` to make that page fail.
 */
let frame: WebFrameProps | undefined
vi.mock('@/platform/webFrame', () => ({
  WebFrame(props: WebFrameProps) {
    frame = props
    return null
  },
}))

/**
 * Numbers the URLs, so the expected URL also tells how many requests were sent. It isn't reset
 * between tests: a test placed before the first one that sends this command would shift its
 * numbers.
 */
let requestCount = 0
const command = async () => ({ uri: `http://desk/page?${++requestCount}` })
const listeners = new ListenerSet()
let connection = {
  deviceKey: 'phone',
  connected: true,
  pairing: {},
  lostAt: null,
  command,
} as unknown as ConnectionValue
/**
 * `value` reads the variable at each call, so it returns the object that `setConnected` has put
 * there.
 */
const source = { subscribe: listeners.add.bind(listeners), value: () => connection }
const setConnected = (connected: boolean) =>
  act(async () => {
    // Makes a new object, so that a comparison by identity sees the change. It must be in place
    // before the listeners are told, because they read it then.
    connection = { ...connection, connected }
    listeners.notify()
  })

let host: HTMLElement
let root: ReturnType<typeof createRoot>
beforeEach(() => {
  // Keeps a test from passing with the page of the test before it.
  frame = undefined
  host = document.createElement('div')
  root = createRoot(host)
})
afterEach(() => act(async () => root.unmount()))
const render = (preview: React.ReactNode) =>
  act(async () => root.render(<ConnectionContext value={source}>{preview}</ConnectionContext>))

test('a page that failed is loaded from a new URL after "Try again" and over each new connection', async () => {
  // Separate from `listeners`, so the test can announce a new connection while `connected` stays
  // true.
  const newConnectionListeners = new ListenerSet()
  const link = { onNewConnection: (listener: () => void) => newConnectionListeners.add(listener) }
  vi.spyOn(connectionDependencies.computerAdapters, 'adapterFor').mockReturnValue({ link } as never)
  await render(<HtmlFilePreview file={{ id: 'a', name: 'a.html', ref: { path: '/a.html' } }} />)
  // 400 is the lowest HTTP error status.
  expect(frame).toMatchObject({ page: { uri: 'http://desk/page?1' }, minErrorStatus: 400 })
  await act(async () => frame?.onError?.())
  // If there is no button, the click is skipped without an error, and the check of the URL fails
  // instead.
  await act(async () => host.querySelector<HTMLElement>('[role=button]')?.click())
  expect(frame?.page).toEqual({ uri: 'http://desk/page?2' })

  // This time nobody presses the button: the reconnection alone must lead to the third request.
  await act(async () => frame?.onError?.())
  await setConnected(false)
  await setConnected(true)
  expect(frame?.page).toEqual({ uri: 'http://desk/page?3' })

  // The link has replaced its socket without being disconnected.
  await act(async () => frame?.onError?.())
  await act(async () => newConnectionListeners.notify())
  expect(frame?.page).toEqual({ uri: 'http://desk/page?4' })
  // The last reload has also removed the failure text.
  expect(host.textContent).toBe('')
})

// The file has an attachment ID and no path, so the page is made from `inlineHtml`. The test
// accepts markup around that text, because the component may wrap it in a sandboxed page.
test.each([true, false])(
  'an attachment is shown as a page, with a notice if it is cut off (%s)',
  async truncated => {
    const file = { id: 'a', name: 'a.html', size: 2_000_000, ref: { attachmentId: 'a' } }
    await render(<HtmlFilePreview file={file} inlineHtml="<p>One" truncated={truncated} />)
    expect(frame?.page).toEqual({ html: expect.stringContaining('<p>One') })
    expect(host.textContent).toBe(truncated ? 'The rest of this file is too long to show here.' : '')
  },
)
