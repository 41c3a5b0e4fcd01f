import { afterEach, expect, test, vi } from 'vitest'
import { mediaFileDownloader } from './mediaFiles.web'

afterEach(() => vi.unstubAllGlobals())

test('a file that is downloaded again keeps its copy, unless it has changed or the copy was deleted', async () => {
  const source = { uri: 'http://desk/film.mp4', headers: { Authorization: 'Bearer secret' } }
  const fetchObjectUrl = fetch
  const film = new Uint8Array(5_000_000)
  vi.stubGlobal('fetch', async (uri: string) =>
    uri === source.uri ? new Response(film.slice()) : fetchObjectUrl(uri),
  )
  const first = await mediaFileDownloader.downloadCopy('', source)
  expect(first).toMatch(/^blob:/)
  expect(await mediaFileDownloader.downloadCopy('', source, first!)).toBe(first)
  film[film.length - 1] = 1
  const second = await mediaFileDownloader.downloadCopy('', source, first!)
  expect(second).not.toBe(first)
  mediaFileDownloader.deleteCopy(second!)
  expect(await mediaFileDownloader.downloadCopy('', source, second!)).not.toBe(second)
})
