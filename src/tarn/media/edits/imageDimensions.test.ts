/*
 * Builds tiny image headers byte by byte and checks the size that is read from them, or null where
 * the header can't be used. Most samples stop right after the header, since no pixels are needed.
 */
import { expect, test } from 'vitest'
import { parseImageDimensions } from './imageDimensions'

const dataUrlOf = (type: string, ...bytes: (number | string)[]) => {
  // Latin-1 turns each character into one byte, so '\xff' stays a single byte. UTF-8 would make it
  // two.
  const parts = bytes.map(part => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Buffer.of(part)))
  return `data:image/${type};base64,${Buffer.concat(parts).toString('base64')}`
}
/**
 * `length` is the last byte of the IHDR length, which must be 13. `width` is the third of four
 * bytes, so 1 gives 0x120.
 */
const png = (length: number, width: number) =>
  dataUrlOf('png', '\x89PNG\r\n\x1a\n\0\0\0', length, 'IHDR\0\0', width, '\x20\0\0\0\x40\b\x04\0\0\0')

/**
 * A JPEG frame stores the height before the width, after a length of 11 that counts its own two
 * bytes.
 */
const frame = (marker: number) => `\xff${String.fromCharCode(marker)}\0\x0b\b\x01\x02\x03\x04\x01\0\0\0`
const FRAME_SIZE = { width: 0x304, height: 0x102 }

// In the lossy WebP, 0x4304 & 0x3fff leaves 0x304, because the upper two bits are no part of the
// width. The extended one stores sizes minus 1, so 0x101 means 258, and a padding byte follows its
// one-byte chunk.
test.each([
  ['a PNG', png(13, 1), { width: 0x120, height: 0x40 }],
  ['a PNG with a width of 0', dataUrlOf('png', '\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\0\0\0\0\x40'), null],
  ['a PNG with an invalid header', png(12, 1), null],
  ['a PNG with the MIME type of a GIF', png(13, 1).replace('png', 'gif'), null],
  [
    'a JPEG with metadata before its frame',
    dataUrlOf('JPEG', '\xff\xd8\xff\xe1\0\x04ab', frame(0xc0)),
    FRAME_SIZE,
  ],
  ['a progressive JPEG', dataUrlOf('jpg', '\xff\xd8\xff\xc4\0\x02', frame(0xc2)), FRAME_SIZE],
  ['a JPEG with fill bytes before its frame', dataUrlOf('jpeg', '\xff\xd8\xff\xff', frame(0xc0)), FRAME_SIZE],
  [
    'a JPEG whose image data starts before any frame',
    dataUrlOf('jpeg', '\xff\xd8\xff\xda\0\x02', frame(0xc0)),
    null,
  ],
  ['a truncated JPEG', dataUrlOf('jpeg', '\xff\xd8\xff\xe1'), null],
  [
    'a lossy WebP',
    dataUrlOf('webp', 'RIFF\0\0\0\0WEBPVP8 \x0a\0\0\0\0\0\0\x9d\x01\x2a\x04\x43\x02\x81'),
    { width: 0x304, height: 0x102 },
  ],
  [
    'a lossy WebP without a key frame',
    dataUrlOf('webp', 'RIFF\0\0\0\0WEBPVP8 \x0a\0\0\0\x01\0\0\x9d\x01\x2a\x04\0\x02\0'),
    null,
  ],
  [
    'a lossless WebP',
    dataUrlOf('webp', 'RIFF\0\0\0\0WEBPVP8L\x05\0\0\0\x2f\x03\x40\0\0'),
    { width: 4, height: 2 },
  ],
  [
    'an extended WebP after a chunk of odd length',
    dataUrlOf('webp', 'RIFF\0\0\0\0WEBPICCP\x01\0\0\0a\0VP8X\x0a\0\0\0\0\0\0\0\x03\0\0\x01\x01\0'),
    { width: 4, height: 258 },
  ],
  ['a text file', 'data:text/plain;base64,AAAA', null],
])('reads the size of %s, or returns null', (_name, dataUrl, size) => {
  expect(parseImageDimensions(dataUrl)).toEqual(size)
})

test('ignores line breaks in the Base64 text', () => {
  expect(
    parseImageDimensions(
      png(13, 1)
        .replace(/(.{30})/g, '$1\n')
        .replace('\n', ''),
    ),
  ).toEqual({
    width: 0x120,
    height: 0x40,
  })
})
