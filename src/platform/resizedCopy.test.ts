/*
 * Checks which format `createResizedCopy` picks from a picture's first bytes, with fakes in place
 * of the file system and the image library.
 */
import { expect, test, vi } from 'vitest'

/**
 * These are 25 bytes, so the number added after them lands at offset 25, where the color type is
 * read. The JPEG has a 6 there too, so only its first bytes tell it apart.
 */
const PNG_HEAD = [0x89, 0x50, 0x4e, 0x47, ...Array<number>(21).fill(0)]
const pictures: Record<string, number[]> = {
  'transparent.png': [...PNG_HEAD, 6],
  'opaque.png': [...PNG_HEAD, 2],
  'photo.jpg': [0xff, 0xd8, ...Array<number>(24).fill(6)],
}
vi.mock('expo-file-system', () => ({
  FileMode: { ReadOnly: 'r' },
  File: class {
    private readonly uri: string
    constructor(uri: string) {
      this.uri = uri
    }
    /** Apps can't write to the originals in the photo library. */
    open(mode = 'rw') {
      // `createResizedCopy` treats a file that it can't open as opaque, so opening it for writing
      // would make the first case fail.
      if (mode !== 'r') throw new Error('Permission denied')
      return { readBytesSync: (length: number) => pictures[this.uri]?.slice(0, length), close() {} }
    }
  },
}))
vi.mock('expo-image-manipulator', () => {
  const picture = { saveAsync: async () => ({ uri: 'copy' }), release() {} }
  const context = { renderAsync: async () => picture, release() {} }
  return { SaveFormat: { PNG: 'png', JPEG: 'jpeg' }, ImageManipulator: { manipulate: () => context } }
})
const { createResizedCopy } = await import('./resizedCopy.ts')

test.each([
  ['transparent.png', 'image/png'],
  ['opaque.png', 'image/jpeg'],
  ['photo.jpg', 'image/jpeg'],
])('the copy of %s from the photo library is an %s', async (uri, mimeType) => {
  expect(await createResizedCopy(uri, { quality: 1 })).toEqual({ uri: 'copy', mimeType })
})
