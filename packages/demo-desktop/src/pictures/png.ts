// Reads and writes PNG files. Generated and edited pictures always have this format.
import { crc32, deflateSync, inflateSync } from 'node:zlib'
import { RequestError } from '../service/requestError.ts'

export interface RgbaPicture {
  width: number
  height: number
  /** Red, green, blue and alpha of each pixel, row by row. */
  pixels: Uint8Array
}

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
/** Limits memory, because a few thousand bytes can unpack to gigabytes. */
const MAX_PIXELS = 60_000_000

/**
 * Bytes per pixel for each PNG color type, with 8 bits per channel: 0 gray, 2 RGB, 3 index in a palette, 4 gray with
 * alpha, 6 RGB with alpha.
 */
const BYTES_PER_PIXEL: ReadonlyMap<number, number> = new Map([
  [0, 1],
  [2, 3],
  [3, 1],
  [4, 2],
  [6, 4],
])

export function decodePng(pngBytes: Buffer): RgbaPicture {
  if (!pngBytes.subarray(0, 8).equals(SIGNATURE)) throw new RequestError('This isn’t a PNG.')
  const chunks = parseChunks(pngBytes)
  const header = chunks.find(({ kind }) => kind === 'IHDR')?.data
  if (header?.length !== 13) throw new RequestError('This PNG has no header.')
  const [width, height] = [header.readUInt32BE(0), header.readUInt32BE(4)]
  const [depth, colorType = -1, , , interlaced] = header.subarray(8)
  const bytesPerPixel = BYTES_PER_PIXEL.get(colorType)
  if (depth !== 8 || !bytesPerPixel || interlaced)
    throw new RequestError('PNGs of this kind can’t be read here.')
  if (!width || !height || width * height > MAX_PIXELS) throw new RequestError('This PNG is too large.')
  const packed = Buffer.concat(chunks.flatMap(({ kind, data }) => (kind === 'IDAT' ? [data] : [])))
  const rows = unfilterRows(
    inflateRows(packed, height * (width * bytesPerPixel + 1)),
    width * bytesPerPixel,
    height,
    bytesPerPixel,
  )
  const findChunkData = (kind: string) => chunks.find(each => each.kind === kind)?.data
  return {
    width,
    height,
    pixels: toRgba(rows, colorType, { palette: findChunkData('PLTE'), alpha: findChunkData('tRNS') }),
  }
}

function parseChunks(file: Buffer): { kind: string; data: Buffer }[] {
  const chunks = []
  for (let at = 8; at + 12 <= file.length; ) {
    const length = file.readUInt32BE(at)
    chunks.push({
      kind: file.toString('latin1', at + 4, at + 8),
      data: file.subarray(at + 8, at + 8 + length),
    })
    at += length + 12
  }
  return chunks
}

function inflateRows(packed: Buffer, length: number): Buffer {
  try {
    const rows = inflateSync(packed, { maxOutputLength: length })
    if (rows.length === length) return rows
  } catch {
    // Damaged data is reported below, like data of the wrong length.
  }
  throw new RequestError('This PNG is damaged.')
}

/**
 * Returns the pixel data without the byte at the start of each row, which names the row's filter. Reverses these
 * filters, which store each byte as the difference from its neighbors to the left and above.
 */
function unfilterRows(rows: Buffer, stride: number, height: number, bytesPerPixel: number): Uint8Array {
  const unfiltered = new Uint8Array(stride * height)
  for (let y = 0; y < height; y++) {
    const filter = rows[y * (stride + 1)]
    const from = y * (stride + 1) + 1
    const to = y * stride
    for (let x = 0; x < stride; x++) {
      const left = x >= bytesPerPixel ? unfiltered[to + x - bytesPerPixel]! : 0
      const up = y > 0 ? unfiltered[to + x - stride]! : 0
      let prediction = 0
      if (filter === 1) prediction = left
      else if (filter === 2) prediction = up
      else if (filter === 3) prediction = (left + up) >> 1
      else if (filter === 4)
        prediction = paethPredictor(
          left,
          up,
          x >= bytesPerPixel && y > 0 ? unfiltered[to + x - stride - bytesPerPixel]! : 0,
        )
      unfiltered[to + x] = rows[from + x]! + prediction
    }
  }
  return unfiltered
}

function paethPredictor(left: number, up: number, upperLeft: number): number {
  const [toLeft, toUp, toCorner] = [
    Math.abs(up - upperLeft),
    Math.abs(left - upperLeft),
    Math.abs(left + up - 2 * upperLeft),
  ]
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : upperLeft
}

function toRgba(
  unfiltered: Uint8Array,
  colorType: number,
  table: { palette?: Buffer; alpha?: Buffer },
): Uint8Array {
  if (colorType === 6) return unfiltered
  const bytesPerPixel = BYTES_PER_PIXEL.get(colorType)!
  const count = unfiltered.length / bytesPerPixel
  const pixels = new Uint8Array(count * 4)
  for (let pixel = 0; pixel < count; pixel++) {
    const at = pixel * bytesPerPixel
    const to = pixel * 4
    const first = unfiltered[at]!
    const isGray = colorType === 0 || colorType === 4
    for (let channel = 0; channel < 3; channel++) {
      pixels[to + channel] = isGray
        ? first
        : colorType === 3
          ? (table.palette?.[first * 3 + channel] ?? 0)
          : unfiltered[at + channel]!
    }
    pixels[to + 3] =
      colorType === 4 ? unfiltered[at + 1]! : colorType === 3 ? (table.alpha?.[first] ?? 255) : 255
  }
  return pixels
}

export function encodePng({ width, height, pixels }: RgbaPicture): Buffer {
  let opaque = true
  for (let at = 3; opaque && at < pixels.length; at += 4) opaque = pixels[at] === 255
  const bytesPerPixel = opaque ? 3 : 4
  const rows = Buffer.alloc(height * (width * bytesPerPixel + 1))
  for (let y = 0, to = 0; y < height; y++) {
    // Filter 1 stores the difference from the pixel to the left. Painted skies then compress to a third of the size.
    rows[to++] = 1
    for (let x = 0; x < width; x++) {
      const at = (y * width + x) * 4
      for (let channel = 0; channel < bytesPerPixel; channel++)
        rows[to++] = pixels[at + channel]! - (x > 0 ? pixels[at + channel - 4]! : 0)
    }
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, opaque ? 2 : 6], 8)
  return Buffer.concat([
    SIGNATURE,
    createChunk('IHDR', header),
    createChunk('IDAT', deflateSync(rows, { level: 5 })),
    createChunk('IEND', Buffer.alloc(0)),
  ])
}

function createChunk(kind: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(kind), data])
  const bytes = Buffer.alloc(body.length + 8)
  bytes.writeUInt32BE(data.length, 0)
  body.copy(bytes, 4)
  bytes.writeUInt32BE(crc32(body), body.length + 4)
  return bytes
}
