// Encodes the strokes over a picture as a PNG mask of the same size. Its transparent pixels mark where the picture may
// change. The code works with runs of pixels (spans), because visiting millions of single pixels would block the app.
import { bytesToBase64 } from '../../bytesToBase64'
import type { ImageSize } from './imageDimensions'
import type { MaskStroke } from './maskStrokes'
import { ZlibRunLengthEncoder } from './zlibRunLengthEncoder'

/** The pixels of a row from `from` up to, but not including, `to`. */
interface Span {
  from: number
  to: number
}

/** The painted spans of each row. Undefined for a row without any. */
type PaintedRows = (Span[] | undefined)[]

export function encodeAlphaMaskPng(strokes: readonly MaskStroke[], { width, height }: ImageSize): string {
  const rows: PaintedRows = new Array(height)
  for (const stroke of strokes) paintStroke(rows, stroke, { width, height })
  const file = encodePng({ width, height }, compressScanlines(rows, width))
  return `data:image/png;base64,${bytesToBase64(file)}`
}

/** Paints a stroke as discs that are close enough to look like a line. */
function paintStroke(rows: PaintedRows, { size, points }: MaskStroke, picture: ImageSize): void {
  const radius = Math.max(1, (size * picture.width) / 2)
  const step = Math.max(1, radius * 0.45)
  let last: { x: number; y: number } | null = null
  for (const point of points) {
    const [x, y] = [point.x * picture.width, point.y * picture.width]
    if (last) {
      const [dx, dy] = [x - last.x, y - last.y]
      const discs = Math.max(1, Math.ceil(Math.hypot(dx, dy) / step))
      for (let disc = 1; disc <= discs; disc++) {
        paintDisc(rows, last.x + (dx * disc) / discs, last.y + (dy * disc) / discs, radius, picture)
      }
    } else paintDisc(rows, x, y, radius, picture)
    last = { x, y }
  }
}

function paintDisc(
  rows: PaintedRows,
  x: number,
  y: number,
  radius: number,
  { width, height }: ImageSize,
): void {
  const lastRow = Math.min(height - 1, Math.floor(y + radius))
  for (let row = Math.max(0, Math.ceil(y - radius)); row <= lastRow; row++) {
    const halfWidth = Math.sqrt(radius * radius - (row - y) * (row - y))
    const from = Math.max(0, Math.ceil(x - halfWidth))
    const to = Math.min(width, Math.floor(x + halfWidth) + 1)
    if (from >= to) continue
    const spans = rows[row]
    const last = spans?.[spans.length - 1]
    if (!spans) rows[row] = [{ from, to }]
    // The new span usually touches the previous one, so extend that one.
    else if (last && from <= last.to && to >= last.from) {
      last.from = Math.min(from, last.from)
      last.to = Math.max(to, last.to)
    } else spans.push({ from, to })
  }
}

/**
 * Returns the compressed gray and alpha values of all pixels: 0 where painted, 255 elsewhere. Each value is stored as
 * the difference from the pixel to its left, so that almost all bytes are 0.
 */
function compressScanlines(rows: PaintedRows, width: number): Uint8Array {
  const deflater = new ZlibRunLengthEncoder()
  const subFilter = 1
  for (let row = 0; row < rows.length; row++) {
    deflater.appendRun(subFilter, 1)
    let at = 0
    let previousValue = 0
    const fillUntil = (until: number, value: number) => {
      if (until <= at) return
      deflater.appendRun((value - previousValue) & 255, 2)
      deflater.appendRun(0, 2 * (until - at - 1))
      at = until
      previousValue = value
    }
    for (const { from, to } of rows[row]?.sort((a, b) => a.from - b.from) ?? []) {
      fillUntil(from, 255)
      fillUntil(to, 0)
    }
    fillUntil(width, 255)
  }
  return deflater.finish()
}

function encodePng({ width, height }: ImageSize, scanlines: Uint8Array): Uint8Array {
  // Bit depth 8, and color type 4 (gray and alpha). The other values are the defaults.
  const grayAndAlpha = [8, 4, 0, 0, 0]
  const chunks = [
    buildPngChunk('IHDR', [...uint32Bytes(width), ...uint32Bytes(height), ...grayAndAlpha]),
    buildPngChunk('IDAT', scanlines),
    buildPngChunk('IEND', []),
  ]
  return concatBytes([[0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a], ...chunks])
}

function buildPngChunk(type: string, data: ArrayLike<number>): Uint8Array {
  const typeAndData = concatBytes([Array.from(type, letter => letter.charCodeAt(0)), data])
  return concatBytes([uint32Bytes(data.length), typeAndData, uint32Bytes(crc32(typeAndData))])
}

function uint32Bytes(value: number): number[] {
  return [value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255]
}

function concatBytes(parts: readonly ArrayLike<number>[]): Uint8Array {
  const bytes = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    bytes.set(part, at)
    at += part.length
  }
  return bytes
}

const CRC32_TABLE = Int32Array.from({ length: 256 }, (_, byte) => {
  let value = byte
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1
  return value
})

export function crc32(bytes: Uint8Array): number {
  let value = -1
  for (let at = 0; at < bytes.length; at++) {
    value = (value >>> 8) ^ (CRC32_TABLE[(value ^ (bytes[at] ?? 0)) & 255] ?? 0)
  }
  return ~value
}
