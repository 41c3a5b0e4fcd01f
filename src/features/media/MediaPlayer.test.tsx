// @vitest-environment happy-dom
import type { VideoPlayerStatus } from 'expo-video'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { InlineVideoCard, RemoteMediaPlayer } from './InlineVideoCard'
import { MediaPlayer } from './MediaPlayer'
import { FileReloadKeyContext } from './useMediaSource'

/**
 * The part of the `statusChange` event that the player reads.
 */
type Listener = (event: { status: VideoPlayerStatus }) => void
/**
 * Vitest moves `vi.mock` calls above the imports, so the objects that their factories use have to
 * be hoisted as well.
 */
const platform = vi.hoisted(() => ({ sources: [] as unknown[], player: {} as Record<string, unknown> }))
vi.mock('expo-video', () => ({
  // Records the source on every render, not only when a player is created. It ignores the setup
  // callback and returns the same object to every `Player`, even after a retry has mounted a new
  // one.
  useVideoPlayer: (source: unknown) => {
    platform.sources.push(source)
    return platform.player
  },
  VideoView: () => null,
}))
/**
 * `addListener` has to return a function, because `usePauseWhenHidden` calls it when the player
 * unmounts.
 */
const page = vi.hoisted(() => ({ isFocused: (): boolean => true, addListener: vi.fn(() => () => {}) }))
vi.mock('expo-router', () => ({ useNavigation: () => page }))

/**
 * Set whenever a `Player` subscribes, so after a retry it reaches the newest one. It can be called
 * only after a render.
 */
let emitStatus: Listener
let host: HTMLElement
let root: ReturnType<typeof createRoot>
/**
 * `beforeEach` copies these fields into a new object, but the copy shares the same `play` and
 * `pause` mocks. That is why tests can check them here.
 */
const player = { status: 'idle', play: vi.fn(), pause: vi.fn() }

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // Forgets earlier calls, so that `toHaveBeenCalledOnce` counts only those of the current test.
  vi.clearAllMocks()
  platform.sources = []
  platform.player = {
    ...player,
    addListener: (_: string, listener: Listener) => {
      emitStatus = listener
      return { remove() {} }
    },
  }
  host = document.createElement('div')
  root = createRoot(host)
})
afterEach(async () => {
  // Unmounts while the fake timers are still installed, so the cleanup clears a pending buffering
  // timer with the same clock that created it.
  await act(async () => root.unmount())
  vi.useRealTimers()
})

/**
 * Rendering again in one test updates the mounted `MediaPlayer` and keeps its state, because the
 * root and the element type stay the same.
 */
const renderPlayer = (props: Partial<React.ComponentProps<typeof MediaPlayer>> = {}) =>
  act(async () =>
    root.render(<MediaPlayer source={{ uri: 'a.mp4', headers: {} }} audio={false} {...props} />),
  )
/**
 * Sends a status and then lets `ms` pass on the fake clock. Both happen inside `act`, so state
 * that a timer sets is rendered before the test continues.
 */
const changeStatus = (status: VideoPlayerStatus, ms = 0) =>
  act(async () => {
    emitStatus({ status })
    await vi.advanceTimersByTimeAsync(ms)
  })

test('shows "Buffering…" only during longer waits', async () => {
  await renderPlayer()
  // One millisecond below the 400 ms delay. `readyToPlay` then clears the timer, so nothing
  // appears in the following 1000 ms either. The second wait lasts exactly 400 ms, which is
  // enough.
  await changeStatus('loading', 399)
  await changeStatus('readyToPlay', 1000)
  expect(host.textContent).toBe('')
  await changeStatus('loading', 400)
  expect(host.textContent).toBe('Buffering…')
})

test('after a failure, the user can open another app or try again, which starts from the beginning', async () => {
  const onOpenInSystem = vi.fn()
  await renderPlayer({ onOpenInSystem })
  await changeStatus('loading', 100)
  await changeStatus('error', 1000)
  expect(host.textContent).toBe("Couldn't play this media.Try againOpen in other app / Save")
  const before = platform.sources.length
  // The first button is "Try again". Without an `onRetry` prop, `MediaPlayer` increases `tries`,
  // and the new key mounts a new `Player`, which asks for its source again.
  await act(async () => host.querySelector('button')?.click())
  expect(platform.sources.length).toBeGreaterThan(before)
  expect(host.textContent).toBe('')
  await changeStatus('readyToPlay')
  // `autoPlay` was false here, so only the retry can have started playback.
  expect(player.play).toHaveBeenCalledOnce()
})

/** Returns a connection to a computer that returns a new URL for each request. */
function computerWithNewUrls() {
  // Increases with each `media.source` request, so the number in the URL tells which request a
  // player's source came from.
  let grant = 0
  const connection = {
    deviceKey: 'phone',
    connected: true,
    command: async (method: string) =>
      method === 'media.source' ? { uri: `http://desk/film.mp4?grant=${++grant}`, headers: {} } : { size: 9 },
  } as unknown as ConnectionValue
  return { subscribe: () => () => {}, value: () => connection }
}

test('"Try again" requests a new URL from the computer, because the old one may have expired', async () => {
  const computer = computerWithNewUrls()
  await act(async () =>
    root.render(
      <ConnectionContext value={computer}>
        <RemoteMediaPlayer file={{ ref: { attachmentId: 'film' } }} onOpenInSystem={() => {}} />
      </ConnectionContext>,
    ),
  )
  // The player's code is loaded by a dynamic import, so no source is recorded until that import
  // has finished.
  await act(() => vi.dynamicImportSettled())
  // A plain string, not an object, because the source has no headers.
  expect(platform.sources.at(-1)).toBe('http://desk/film.mp4?grant=1')
  await changeStatus('error')
  await act(async () => host.querySelector('button')?.click())
  // Repeating the old source would leave `grant=1` here. Compare the test with a `blob:` source
  // below, where no new URL is wanted.
  expect(platform.sources.at(-1)).toBe('http://desk/film.mp4?grant=2')
  await changeStatus('readyToPlay')
  expect(player.play).toHaveBeenCalledOnce()
})

test('a video in a chat keeps playing from the same URL when the agent finishes', async () => {
  const computer = computerWithNewUrls()
  const file = { id: 'film', name: 'film.mp4', ref: { path: '/home/me/film.mp4' } }
  // Only the reload key differs between renders, so the card stays mounted and has to cope with
  // the change itself.
  const renderCard = (reloadKey: string) =>
    act(async () =>
      root.render(
        <ConnectionContext value={computer}>
          <FileReloadKeyContext value={reloadKey}>
            <InlineVideoCard file={file} own={false} onPress={() => {}} />
          </FileReloadKeyContext>
        </ConnectionContext>,
      ),
    )
  await renderCard('working')
  await act(async () => host.querySelector<HTMLElement>('[aria-label="Play video"]')?.click())
  await act(() => vi.dynamicImportSettled())
  expect(platform.sources.at(-1)).toBe('http://desk/film.mp4?grant=1')
  await renderCard('finished')
  // A second request would give `grant=2`, and a changed source would interrupt the video.
  expect(platform.sources.at(-1)).toBe('http://desk/film.mp4?grant=1')
})

test("a copy in the browser isn't downloaded again when the connection returns or the user tries again", async () => {
  const onRetry = vi.fn()
  // The `blob:` prefix makes `MediaPlayer` use its own retry even though the caller passes
  // `onRetry`. The error still disappears, because a new `Player` is mounted.
  await renderPlayer({ source: { uri: 'blob:film', headers: {} }, onRetry })
  await changeStatus('error')
  await act(async () => host.querySelector('button')?.click())
  expect(host.textContent).toBe('')
  expect(onRetry).not.toHaveBeenCalled()
})

test('sends the credential only to a source that needs it, and starts playing only once', async () => {
  const headers = { Authorization: 'Bearer secret' }
  await renderPlayer({ autoPlay: true, source: { uri: 'b.mp4', headers } })
  expect(platform.sources.at(-1)).toEqual({ uri: 'b.mp4', headers })
  await changeStatus('readyToPlay')
  // The first `readyToPlay` uses up the automatic start. A later one, such as after buffering,
  // must not start a video that the user has paused.
  await changeStatus('readyToPlay')
  expect(player.play).toHaveBeenCalledOnce()
  // Back to the default source without headers, which is passed as a bare URL.
  await renderPlayer()
  expect(platform.sources.at(-1)).toBe('a.mp4')
})

test("a video doesn't start if the user has left the app before it was ready", async () => {
  await renderPlayer({ autoPlay: true })
  const visibilityState = vi.spyOn(document, 'visibilityState', 'get')
  const setVisibility = (state: DocumentVisibilityState) => {
    visibilityState.mockReturnValue(state)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  setVisibility('hidden')
  // This uses up the automatic start although `play` isn't called, because `shouldStart` is
  // cleared before visibility is checked. Becoming visible and ready again therefore doesn't start
  // the video.
  await changeStatus('readyToPlay')
  setVisibility('visible')
  await changeStatus('readyToPlay')
  expect(player.play).not.toHaveBeenCalled()
})

test("a video stops when the user opens another page, and doesn't start there", async () => {
  await renderPlayer({ autoPlay: true })
  // Takes the `blur` handler that the player registered, so that the test can leave the page by
  // calling it.
  const [event, leavePage] = page.addListener.mock.lastCall as unknown as [string, () => void]
  expect([event, player.pause.mock.calls.length]).toEqual(['blur', 0])
  // Leaving has two effects to imitate: the page is no longer focused, which prevents a later
  // start, and the `blur` handler pauses the player.
  vi.spyOn(page, 'isFocused').mockReturnValue(false)
  leavePage()
  expect(player.pause).toHaveBeenCalledOnce()
  await changeStatus('readyToPlay')
  expect(player.play).not.toHaveBeenCalled()
})
