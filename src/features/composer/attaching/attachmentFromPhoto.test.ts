/*
 * Checks which photos are sent unchanged and which as a JPEG copy, then the size limits and MIME
 * types. Resizing and storage are mocked, so the photo tests judge the decision, not pixels. Each
 * starts from one small PNG and overrides some fields.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { PickedPhoto } from '@/platform/photoPicker'
import { createResizedCopy } from '@/platform/resizedCopy'
import { fromPhoto } from './attachmentFromPhoto'
import { mimeFor, tooLarge } from './attachmentSizeLimits'

vi.mock('@/platform/resizedCopy', () => ({
  createResizedCopy: vi.fn(async () => ({ uri: 'copy.jpg', mimeType: 'image/jpeg' })),
}))
vi.mock('@/platform/attachmentStorage', () => ({ attachmentStorage: { sizeOf: async () => 5 } }))

const MB = 1_048_576
const photo = (more: Partial<PickedPhoto>): PickedPhoto => ({
  uri: 'picked',
  width: 1200,
  height: 800,
  fileName: 'IMG_1.PNG',
  fileSize: MB,
  ...more,
})

// Several rows below expect identical arguments, so a call left from an earlier row would satisfy
// a later one.
beforeEach(() => vi.mocked(createResizedCopy).mockClear())

test('a small picture in a common format is sent unchanged', async () => {
  expect(await fromPhoto(photo({}))).toMatchObject({
    name: 'IMG_1.PNG',
    mimeType: 'image/png',
    uri: 'picked',
  })
  expect(createResizedCopy).not.toHaveBeenCalled()
})

// Only the longer side is limited: 4032 × 3024 gives `width: 2048`. An empty scale re-encodes
// without resizing. The original is kept only if its format is supported and its size is known and
// within the image limit.
test.each<[string, Partial<PickedPhoto>, object, boolean]>([
  ['large', { width: 4032, height: 3024, fileSize: 3 * MB }, { width: 2048 }, true],
  ['tall', { width: 800, height: 4000 }, { height: 2048 }, true],
  ['too large in bytes', { fileSize: 12 * MB }, {}, false],
  ['of unknown size', { fileSize: undefined }, {}, false],
  ['in an uncommon format', { fileName: 'IMG_1.heic' }, {}, false],
])('a picture that is %s is converted to a JPEG', async (_, more, scale, keepsOriginal) => {
  const attachment = await fromPhoto(photo(more))
  expect(attachment).toMatchObject({ name: 'IMG_1.jpg', mimeType: 'image/jpeg', uri: 'copy.jpg', size: 5 })
  expect(attachment.original !== undefined).toBe(keepsOriginal)
  expect(createResizedCopy).toHaveBeenCalledWith('picked', { ...scale, quality: 0.85 })
})

test('the message about a file that is too large contains its name and the limit for its type', () => {
  expect(tooLarge({ name: 'a.png', mimeType: 'image/png', size: 10 * MB + 1 })).toContain(
    'a.png is larger than 10 MB',
  )
  expect(tooLarge({ name: 'a.pdf', mimeType: 'application/pdf', size: 25 * MB })).toBeNull()
})

test("the MIME type is derived from the file name if the picker doesn't provide one", () => {
  const mimeTypes = [mimeFor('A.PDF'), mimeFor('b.md', 'application/octet-stream'), mimeFor('c.md', 'text/x')]
  // `constructor` exists on every plain object, so a careless table lookup would return a function
  // instead of the fallback type.
  expect([...mimeTypes, mimeFor('constructor')]).toEqual([
    'application/pdf',
    'text/markdown',
    'text/x',
    'application/octet-stream',
  ])
})
