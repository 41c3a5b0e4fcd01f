// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectionDependencies } from '@/features/connection/connectionDependencies'
import { downloadedMediaCache } from '@/features/connection/mediaCaches'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { mediaFileDownloader } from '@/platform/mediaFiles'
import { ComputerReportedError } from '@/tarn/link/requestErrors'
import { ListenerSet } from '@/tarn/listeners'
import { RemoteImage } from './RemoteImage'
import { FileReloadKeyContext } from './useMediaSource'

// Renders a plain `img`, so that tests can read the displayed URL from the page. It ignores the
// other props, so `onLoad` and `onError` are never called.
vi.mock('expo-image', () => ({
  Image: ({ source }: { source: { uri: string } }) => <img src={source.uri} alt="" />,
}))

const uri = 'http://desk/attachments/a'
const headers = { Authorization: 'Bearer secret' }
/**
 * Gives the same answer to every command. Tests count its calls to see how often the computer was
 * asked.
 */
const command = vi.fn(async () => ({ uri, headers }))
const listeners = new ListenerSet()
/**
 * Replaced by `setConnected` and `simulateLink`, and not reset between tests. `value` reads the
 * variable on each call, so components get the current object.
 */
let connection = { deviceKey: 'phone', connected: true, command } as unknown as ConnectionValue
const source = { subscribe: listeners.add.bind(listeners), value: () => connection }

let host: HTMLElement
let root: ReturnType<typeof createRoot>
/**
 * Replaces the actual download. The number of calls shows whether images share a copy or load it
 * again.
 */
const copy = vi.spyOn(mediaFileDownloader, 'downloadCopy')

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // happy-dom doesn't calculate a layout, so this places every element at the top of the page,
  // where images count as near the reader.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 100, 100))
  command.mockClear()
  // `mockReset` also removes a rejection that an earlier test has set, so each test starts with
  // downloads that succeed.
  copy.mockReset().mockResolvedValue('blob:a')
  host = document.body.appendChild(document.createElement('div'))
  root = createRoot(host)
})
afterEach(() => act(async () => root.unmount()))

/**
 * The images are passed as an array, so each needs a key. A different key in the next call
 * unmounts the old image and mounts a new one, while the same key updates it.
 */
const renderImages = (...images: React.ReactNode[]) =>
  act(async () => root.render(<ConnectionContext value={source}>{images}</ConnectionContext>))
const imageUrls = () => [...host.querySelectorAll('img')].map(image => image.getAttribute('src'))
/**
 * Creates a new connection object before notifying, so that subscribers see a changed value and
 * not the same object with another field.
 */
const setConnected = (connected: boolean) =>
  act(async () => {
    connection = { ...connection, connected }
    listeners.notify()
  })

test('several tiles of one image send one request, and no cache key contains the credential', async () => {
  // Has to be in place before the images render, or their calls would be missed.
  const viewSpy = vi.spyOn(downloadedMediaCache, 'loadAndRetain')
  const ref = { attachmentId: 'shared' }
  // The second reference is a copy with the same content, so requests must be shared by content
  // and not by object identity.
  await renderImages(<RemoteImage key="1" mediaRef={ref} />, <RemoteImage key="2" mediaRef={{ ...ref }} />)
  expect(imageUrls()).toEqual(['blob:a', 'blob:a'])
  expect(command).toHaveBeenCalledTimes(1)
  expect(copy).toHaveBeenCalledOnce()
  // The cache key is 16 hexadecimal digits. The credential may reach the downloader only in the
  // source, which is the second argument.
  expect(copy.mock.calls[0]?.slice(0, 2)).toEqual([expect.stringMatching(/^[\da-f]{16}$/), { uri, headers }])
  expect(JSON.stringify(viewSpy.mock.calls)).not.toContain('secret')
})

test('requests a new URL for an image whose copy was evicted, because the old one may no longer be valid', async () => {
  const mediaRef = { libraryId: 'evicted' }
  await renderImages(<RemoteImage key="1" mediaRef={mediaRef} />)
  // The new key mounts another image, but the copy is still cached, so the number of downloads
  // stays at one.
  await renderImages(<RemoteImage key="2" mediaRef={mediaRef} />)
  expect(copy).toHaveBeenCalledOnce()
  // Removes the downloaded copy. The third image must then ask the computer again and not reuse
  // the URL from the first request.
  downloadedMediaCache.clear()
  command.mockResolvedValueOnce({ uri: 'http://desk/new', headers })
  await renderImages(<RemoteImage key="3" mediaRef={mediaRef} />)
  expect(copy.mock.lastCall?.[1]).toEqual({ uri: 'http://desk/new', headers })
  expect(command).toHaveBeenCalledTimes(2)
})

test('30 tiles of 10 images cause 10 downloads', async () => {
  const tile = (_: unknown, at: number) => (
    <RemoteImage
      key={at}
      directSource={{ uri: `http://desk/pictures/${at % 10}`, headers: { ...headers } }}
    />
  )
  await renderImages(...Array.from({ length: 30 }, tile))
  expect(imageUrls()).toHaveLength(30)
  expect(copy).toHaveBeenCalledTimes(10)
})

test('an image that failed to load is loaded when the computer is back, or when the user taps "Retry" in the viewer', async () => {
  copy.mockRejectedValue(new Error('no way'))
  await renderImages(<RemoteImage key="1" mediaRef={{ attachmentId: 'late' }} label="Lamp" />)
  // The label stays available to screen readers while there is no image to show.
  expect(host.querySelector('[role=img]')?.getAttribute('aria-label')).toBe('Lamp')
  await setConnected(false)
  copy.mockResolvedValue('blob:late')
  await setConnected(true)
  expect(imageUrls()).toEqual(['blob:late'])

  // A download that returns null counts as a failure too, just like one that throws.
  copy.mockResolvedValue(null)
  await renderImages(<RemoteImage key="2" mediaRef={{ attachmentId: 'empty' }} variant="viewer" />)
  expect(host.textContent).toContain("Couldn't load this image")
  copy.mockResolvedValue('blob:full')
  const requestCount = command.mock.calls.length
  await act(async () => host.querySelector<HTMLElement>('[aria-label=Retry]')?.click())
  expect(imageUrls()).toEqual(['blob:full'])
  // Exactly one more request: "Retry" asks for a new URL instead of downloading from the old one
  // again.
  expect(command).toHaveBeenCalledTimes(requestCount + 1)
})

/** Returns a function that replaces the link's socket, without disconnecting the link. */
function simulateLink() {
  const newConnectionListeners = new ListenerSet()
  const link = { onNewConnection: (listener: () => void) => newConnectionListeners.add(listener) }
  vi.spyOn(connectionDependencies.computerAdapters, 'adapterFor').mockReturnValue({ link } as never)
  // Adds a pairing so that the mocked adapter, and with it the link, can be looked up. `connected`
  // isn't changed.
  connection = { ...connection, pairing: {} } as ConnectionValue
  return () => act(async () => newConnectionListeners.notify())
}

test('an image whose download broke is loaded again over the next connection, even if the link was never down', async () => {
  const loadOverNewConnection = simulateLink()
  copy.mockRejectedValue(new Error('aborted'))
  await renderImages(<RemoteImage key="1" mediaRef={{ attachmentId: 'suspended' }} />)
  await loadOverNewConnection()
  // The first download and one retry have failed, which makes two. A failed retry must leave the
  // image waiting for the next connection.
  expect([imageUrls(), copy.mock.calls.length]).toEqual([[], 2])
  copy.mockResolvedValue('blob:suspended')
  await loadOverNewConnection()
  await loadOverNewConnection()
  // The second new connection brings the third download. The last one adds none, because the image
  // is already loaded.
  expect([imageUrls(), copy.mock.calls.length]).toEqual([['blob:suspended'], 3])
})

const reloadList = vi.fn()
/**
 * Uses the hook directly, to compare a list that wants reloading after a disconnection with an
 * image that failed.
 */
function ListThatReloads() {
  useRetryOnReconnect(true, reloadList)
  return null
}

test("a new connection doesn't repeat requests that the computer refused, or reload lists that are fine", async () => {
  const replaceSocket = simulateLink()
  // Applies to the first request only. This error means that the computer did answer, so the
  // connection wasn't the cause.
  command.mockRejectedValueOnce(new ComputerReportedError('This file was deleted.'))
  await renderImages(
    <RemoteImage key="1" mediaRef={{ attachmentId: 'deleted' }} />,
    <ListThatReloads key="2" />,
  )
  await replaceSocket()
  // Replacing the socket alone repeats neither the refused request nor the list.
  expect([command.mock.calls.length, reloadList.mock.calls.length]).toEqual([1, 0])
  await setConnected(false)
  await setConnected(true)
  // After an actual disconnection, both are tried once more, because the computer's answer may be
  // different now.
  expect([command.mock.calls.length, reloadList.mock.calls.length]).toEqual([2, 1])
})

test.each([{ path: 'lamp.png', projectId: 'p' }, { libraryId: 'lamp' }])(
  'reloads a file that may have changed when it is opened, or else when the computer is back: %j',
  async mediaRef => {
    const imageInMention = (opening: string) => (
      <FileReloadKeyContext key={opening} value={opening}>
        <RemoteImage mediaRef={mediaRef} />
      </FileReloadKeyContext>
    )
    await renderImages(imageInMention('first'))
    expect(imageUrls()).toEqual(['blob:a'])
    copy.mockRejectedValue(new Error('no way'))
    await renderImages(imageInMention('second'))
    // The reload has failed, but the earlier copy stays visible until a newer one has been
    // downloaded.
    expect(imageUrls()).toEqual(['blob:a'])
    await setConnected(false)
    copy.mockResolvedValue('blob:changed')
    await setConnected(true)
    expect(imageUrls()).toEqual(['blob:changed'])
  },
)

test('an image that is far away is reloaded only when the reader comes near it', async () => {
  const imageInVersion = (version: string) => (
    <FileReloadKeyContext key="page" value={version}>
      <RemoteImage mediaRef={{ path: 'chart.png', projectId: 'p' }} />
    </FileReloadKeyContext>
  )
  await renderImages(imageInVersion('old'))
  const position = vi.spyOn(Element.prototype, 'getBoundingClientRect')
  // 9000 pixels down the page, far from the visible part.
  position.mockReturnValue(new DOMRect(0, 9000, 100, 100))
  copy.mockResolvedValue('blob:new')
  await renderImages(imageInVersion('new'))
  expect(imageUrls()).toEqual(['blob:a'])
  expect(copy).toHaveBeenCalledOnce()
  position.mockReturnValue(new DOMRect(0, 0, 100, 100))
  await renderImages(imageInVersion('newest'))
  expect(imageUrls()).toEqual(['blob:new'])
  // The version `new` was never downloaded while the image was far away. Only `newest` caused a
  // second download, so skipped versions cost nothing.
  expect(copy).toHaveBeenCalledTimes(2)
})

test('shows a direct source without requesting another one', async () => {
  const direct = { uri: 'data:image/png;base64,AA', headers: {} }
  // The direct source takes precedence even though a reference is given as well.
  await renderImages(<RemoteImage key="1" directSource={direct} mediaRef={{ attachmentId: 'x' }} />)
  expect(imageUrls()).toEqual([direct.uri])
  // With neither a source nor a reference there is nothing to ask for, and the check below covers
  // this case too.
  await renderImages(<RemoteImage key="2" />)
  expect(command).not.toHaveBeenCalled()
})
