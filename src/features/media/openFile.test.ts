/*
 * Checks what the viewer will find after a file is opened. Navigation is mocked, so the tests read
 * the module state that `openImages` leaves behind, and the recorded calls of `push`. That state
 * outlives each call, which lets the tests show that a later opening replaces it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { openFile, openImages, openLocalPreview, viewedImages } from './openFile'
import { getViewerMeta, getViewerVersions } from './viewedImageMetadata'

/**
 * `vi.mock` is moved above the imports, so the mock it uses must be created by `vi.hoisted`.
 */
const push = vi.hoisted(() => vi.fn())
vi.mock('expo-router', () => ({ router: { push } }))
beforeEach(() => push.mockClear())

const file = (name: string, mimeType?: string): MediaFile => ({
  id: name,
  name,
  ...(mimeType && { mimeType }),
  ref: { path: name },
})

test('an image opens together with the other images shown next to it, or alone', () => {
  // `c` has no extension and counts as an image only through its MIME type. The PDF is filtered
  // out, so `c` moves from index 2 to 1.
  const [a, b, c] = [file('a.png'), file('b.pdf'), file('c', 'image/png')]
  openFile(c, [a, b, c])
  expect(viewedImages()).toEqual({ files: [a, c], index: 1 })
  openFile(c, [a, b])
  expect(viewedImages()).toEqual({ files: [c], index: 0 })
  openFile(a)
  expect(viewedImages()).toEqual({ files: [a], index: 0 })
  // `openImages` neither filters the files nor checks the index, so 7 is kept.
  openImages([b], 7)
  expect(viewedImages()).toEqual({ files: [b], index: 7 })
  expect(push.mock.calls.every(([to]) => to === '/viewer')).toBe(true)
})

test('the viewer gets the chat of each image, and nothing that belongs to images opened before', () => {
  const [a, b] = [file('a.png'), file('b.png')]
  const metas = [a, b].map(({ id }) => ({ fileId: id, conversationId: 'first chat' }))
  openImages([a, b], 0, { metas, asVersions: true })
  expect(getViewerVersions()).toEqual(metas)
  openFile({ ...a, ref: { path: 'a.png', threadId: 'second chat' } }, [])
  expect(getViewerVersions()).toEqual([])
  expect(getViewerMeta('a.png')?.conversationId).toBe('second chat')
  openFile(a)
  expect(getViewerMeta('a.png')).toEqual({ fileId: 'a.png' })
})

test('any other file opens on its own screen, and so does a preview', () => {
  openFile(file('film.mp4'), [file('a.png')])
  // The empty title is left out of the params.
  openLocalPreview({ url: 'http://localhost:1', title: '', threadId: 't' })
  expect(push.mock.calls).toEqual([
    [{ pathname: '/file', params: { media: JSON.stringify(file('film.mp4')) } }],
    [{ pathname: '/preview', params: { url: 'http://localhost:1', threadId: 't' } }],
  ])
})
