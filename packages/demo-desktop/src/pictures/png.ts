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
  const [depth, type = -1, , , interlaced] = header.subarray(8)
  const samples = BYTES_PER_PIXEL.get(type)
  if (depth !== 8 || !samples || interlaced) throw new RequestError('PNGs of this kind can’t be read here.')
  if (!width || !height || width * height > MAX_PIXELS) throw new RequestError('This PNG is too large.')
  const packed = Buffer.concat(chunks.flatMap(({ kind, data }) => (kind === 'IDAT' ? [data] : [])))
  const rows = unfilterRows(
    inflateRows(packed, height * (width * samples + 1)),
    width * samples,
    height,
    samples,
  )
  const of = (kind: string) => chunks.find(each => each.kind === kind)?.data
  return { width, height, pixels: toRgba(rows, type, { palette: of('PLTE'), alpha: of('tRNS') }) }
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
 * filters, which store each byte as the difference from its neighbours to the left and above.
 */
function unfilterRows(rows: Buffer, stride: number, height: number, samples: number): Uint8Array {
  const plain = new Uint8Array(stride * height)
  for (let y = 0; y < height; y++) {
    const filter = rows[y * (stride + 1)]
    const from = y * (stride + 1) + 1
    const to = y * stride
    for (let x = 0; x < stride; x++) {
      const left = x >= samples ? plain[to + x - samples]! : 0
      const up = y > 0 ? plain[to + x - stride]! : 0
      let prediction = 0
      if (filter === 1) prediction = left
      else if (filter === 2) prediction = up
      else if (filter === 3) prediction = (left + up) >> 1
      else if (filter === 4)
        prediction = paethPredictor(left, up, x >= samples && y > 0 ? plain[to + x - stride - samples]! : 0)
      plain[to + x] = rows[from + x]! + prediction
    }
  }
  return plain
}

function paethPredictor(left: number, up: number, corner: number): number {
  const [toLeft, toUp, toCorner] = [
    Math.abs(up - corner),
    Math.abs(left - corner),
    Math.abs(left + up - 2 * corner),
  ]
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : corner
}

function toRgba(plain: Uint8Array, type: number, table: { palette?: Buffer; alpha?: Buffer }): Uint8Array {
  if (type === 6) return plain
  const samples = BYTES_PER_PIXEL.get(type)!
  const count = plain.length / samples
  const pixels = new Uint8Array(count * 4)
  for (let pixel = 0; pixel < count; pixel++) {
    const at = pixel * samples
    const to = pixel * 4
    const first = plain[at]!
    const isGrey = type === 0 || type === 4
    for (let part = 0; part < 3; part++) {
      pixels[to + part] = isGrey
        ? first
        : type === 3
          ? (table.palette?.[first * 3 + part] ?? 0)
          : plain[at + part]!
    }
    pixels[to + 3] = type === 4 ? plain[at + 1]! : type === 3 ? (table.alpha?.[first] ?? 255) : 255
  }
  return pixels
}

export function encodePng({ width, height, pixels }: RgbaPicture): Buffer {
  let opaque = true
  for (let at = 3; opaque && at < pixels.length; at += 4) opaque = pixels[at] === 255
  const samples = opaque ? 3 : 4
  const rows = Buffer.alloc(height * (width * samples + 1))
  for (let y = 0, to = 0; y < height; y++) {
    // Filter 1 stores the difference from the pixel to the left. Painted skies then compress to a third of the size.
    rows[to++] = 1
    for (let x = 0; x < width; x++) {
      const at = (y * width + x) * 4
      for (let part = 0; part < samples; part++)
        rows[to++] = pixels[at + part]! - (x > 0 ? pixels[at + part - 4]! : 0)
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
