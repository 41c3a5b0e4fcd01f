// Reads the dimensions of an image from the first bytes of its data URL, so that a photo of 10 MB takes no longer than
// an icon.

export interface ImageSize {
  width: number
  height: number
}

/**
 * `bytes` is how much of the file is read to find the dimensions. A JPEG needs more, because a thumbnail may come
 * first.
 */
const READERS = new Map<string, { bytes: number; read: (bytes: Uint8Array) => ImageSize | null }>([
  ['png', { bytes: 32, read: readPngSize }],
  ['jpeg', { bytes: 65_536, read: readJpegSize }],
  ['jpg', { bytes: 65_536, read: readJpegSize }],
  ['webp', { bytes: 4_096, read: readWebpSize }],
])

export function parseImageDimensions(dataUrl: string): ImageSize | null {
  const head = /^data:image\/([\w.+-]+);base64,/i.exec(dataUrl)
  const reader = head?.[1] && READERS.get(head[1].toLowerCase())
  return reader ? reader.read(decodeBase64Prefix(dataUrl, head[0].length, reader.bytes)) : null
}

/** Decodes at most `maxBytes` bytes of the Base64 text that begins at `start`. Stops at the first invalid character. */
function decodeBase64Prefix(text: string, start: number, maxBytes: number): Uint8Array {
  const bytes = new Uint8Array(maxBytes)
  let length = 0
  let bits = 0
  let charCount = 0
  for (let at = start; at < text.length && length < maxBytes; at++) {
    const charCode = text.charCodeAt(at)
    if (charCode === 32 || (charCode >= 9 && charCode <= 13)) continue
    const value = decodeBase64Char(charCode)
    if (value < 0) break
    bits = ((bits << 6) | value) & 0xffffff
    charCount++
    const remainingBits = (charCount * 6) % 8
    if (remainingBits !== 6) bytes[length++] = (bits >> remainingBits) & 255
  }
  return bytes.subarray(0, length)
}

function decodeBase64Char(charCode: number): number {
  if (charCode >= 65 && charCode <= 90) return charCode - 65
  if (charCode >= 97 && charCode <= 122) return charCode - 71
  if (charCode >= 48 && charCode <= 57) return charCode + 4
  return charCode === 43 ? 62 : charCode === 47 ? 63 : -1
}

const dataViewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength)

function hasTextAt(bytes: Uint8Array, at: number, text: string): boolean {
  for (let i = 0; i < text.length; i++) if (bytes[at + i] !== text.charCodeAt(i)) return false
  return true
}

function validSize(width: number, height: number): ImageSize | null {
  return width > 0 && height > 0 ? { width, height } : null
}

function readPngSize(bytes: Uint8Array): ImageSize | null {
  if (bytes.length < 24 || !hasTextAt(bytes, 0, '\x89PNG\r\n\x1a\n\0\0\0\rIHDR')) return null
  return validSize(dataViewOf(bytes).getUint32(16), dataViewOf(bytes).getUint32(20))
}

/**
 * Returns the dimensions from the frame header of a JPEG. All segments before this header are skipped by their length.
 */
function readJpegSize(bytes: Uint8Array): ImageSize | null {
  if (bytes.length < 4 || !hasTextAt(bytes, 0, '\xff\xd8')) return null
  const data = dataViewOf(bytes)
  let at = 2
  while (at + 1 < bytes.length) {
    while (at < bytes.length && bytes[at] !== 0xff) at++
    while (bytes[at] === 0xff) at++
    const marker = bytes[at++]
    if (marker === undefined) return null
    const hasNoLength = marker <= 1 || (marker >= 0xd0 && marker <= 0xd8)
    if (hasNoLength) continue
    const isEndOfHeaders = marker === 0xd9 || marker === 0xda
    if (isEndOfHeaders || at + 1 >= bytes.length) return null
    const length = data.getUint16(at)
    if (length < 2) return null
    const isFrame = marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc
    if (isFrame) {
      if (length < 7 || at + 6 >= bytes.length) return null
      return validSize(data.getUint16(at + 5), data.getUint16(at + 3))
    }
    at += length
  }
  return null
}

function readWebpSize(bytes: Uint8Array): ImageSize | null {
  if (bytes.length < 16 || !hasTextAt(bytes, 0, 'RIFF') || !hasTextAt(bytes, 8, 'WEBP')) return null
  const data = dataViewOf(bytes)
  for (let chunk = 12; chunk + 8 <= bytes.length; ) {
    const at = chunk + 8
    const length = data.getUint32(chunk + 4, true)
    const hasBytes = (count: number) => at + count <= bytes.length
    if (hasTextAt(bytes, chunk, 'VP8 ')) {
      const isKeyFrame =
        hasBytes(10) && (data.getUint8(at) & 1) === 0 && hasTextAt(bytes, at + 3, '\x9d\x01\x2a')
      // Ignore the upper two bits of each number, which specify upscaling.
      return isKeyFrame
        ? validSize(data.getUint16(at + 6, true) & 0x3fff, data.getUint16(at + 8, true) & 0x3fff)
        : null
    }
    if (hasTextAt(bytes, chunk, 'VP8L')) {
      if (!hasBytes(5) || bytes[at] !== 0x2f) return null
      const bits = data.getUint32(at + 1, true)
      return validSize((bits & 0x3fff) + 1, ((bits >> 14) & 0x3fff) + 1)
    }
    if (hasTextAt(bytes, chunk, 'VP8X')) {
      if (!hasBytes(10)) return null
      return validSize(
        (data.getUint32(at + 4, true) & 0xffffff) + 1,
        (data.getUint32(at + 6, true) >>> 8) + 1,
      )
    }
    chunk = at + length + (length & 1)
  }
  return null
}
