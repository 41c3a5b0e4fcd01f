/*
 * Checks when `downloadCopy` reuses an object URL and when it creates a new one, with `fetch`
 * stubbed in each test. The sources carry a header because without headers the downloader returns
 * the address itself and fetches nothing. Stubs and spies are removed after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { mediaFileDownloader } from './mediaFiles.web'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a file that is downloaded again keeps its copy, unless it has changed or the copy was deleted', async () => {
  const source = { uri: 'http://desk/film.mp4', headers: { Authorization: 'Bearer secret' } }
  // Larger than one compared block of 4,194,304 bytes, so the last byte, changed below, is found
  // only in the second round.
  const film = new Uint8Array(5_000_000)
  vi.stubGlobal('fetch', async () => new Response(film.slice()))
  const first = await mediaFileDownloader.downloadCopy('', source)
  expect(first).toMatch(/^blob:/)
  expect(await mediaFileDownloader.downloadCopy('', source, first!)).toBe(first)
  film[film.length - 1] = 1
  const second = await mediaFileDownloader.downloadCopy('', source, first!)
  expect(second).not.toBe(first)
  // Replaces only the first `slice`, that of the new download. The bytes are still equal, so only
  // the deletion can lead to a new URL.
  vi.spyOn(Blob.prototype, 'slice').mockImplementationOnce(start => {
    // The copy is deleted while it is compared.
    mediaFileDownloader.deleteCopy(second!)
    return new Blob([film.slice(start, 4 * 1024 * 1024)])
  })
  expect(await mediaFileDownloader.downloadCopy('', source, second!)).not.toBe(second)
})

test("a file comes from the browser's cache only if it hasn't changed on the computer", async () => {
  let file = 'old'
  let stored: string | undefined
  let downloads = 0
  vi.stubGlobal('fetch', async (_: string, { cache }: RequestInit) => {
    const isUsable = cache === 'no-cache' ? stored === file : cache !== 'no-store' && stored !== undefined
    if (!isUsable) {
      downloads++
      stored = file
    }
    return new Response(stored)
  })
  const source = { uri: 'http://desk/chart.png', headers: { Authorization: 'Bearer secret' } }
  const first = await mediaFileDownloader.downloadCopy('', source)
  // `downloads` is read after the awaited call, so 1 means that `stored` answered the second
  // request.
  expect([await mediaFileDownloader.downloadCopy('', source, first!), downloads]).toEqual([first, 1])
  file = 'new'
  expect(await mediaFileDownloader.downloadCopy('', source, first!)).not.toBe(first)
})
