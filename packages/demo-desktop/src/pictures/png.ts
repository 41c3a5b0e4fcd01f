// PNG files: the only form in which the desktop paints pictures and changes them.
import { crc32, deflateSync, inflateSync } from 'node:zlib'
import { Refusal } from '../service/refusal.ts'

export interface Picture {
  width: number
  height: number
  /** Red, green, blue and alpha of each pixel, row by row. */
  pixels: Uint8Array
}

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
/** A few thousand bytes can unpack to gigabytes. */
const MOST_PIXELS = 60_000_000

/** How many bytes a pixel has in each colour type, with 8 bits to the byte. */
const SAMPLES: ReadonlyMap<number, number> = new Map([
  [0, 1],
  [2, 3],
  [3, 1],
  [4, 2],
  [6, 4],
])

export function readPng(file: Buffer): Picture {
  if (!file.subarray(0, 8).equals(SIGNATURE)) throw new Refusal('This isn’t a PNG.')
  const chunks = chunksOf(file)
  const header = chunks.find(({ kind }) => kind === 'IHDR')?.data
  if (header?.length !== 13) throw new Refusal('This PNG has no header.')
  const [width, height] = [header.readUInt32BE(0), header.readUInt32BE(4)]
  const [depth, type = -1, , , interlaced] = header.subarray(8)
  const samples = SAMPLES.get(type)
  if (depth !== 8 || !samples || interlaced) throw new Refusal('PNGs of this kind can’t be read here.')
  if (!width || !height || width * height > MOST_PIXELS) throw new Refusal('This PNG is too large.')
  const packed = Buffer.concat(chunks.flatMap(({ kind, data }) => (kind === 'IDAT' ? [data] : [])))
  const rows = unfiltered(unpacked(packed, height * (width * samples + 1)), width * samples, height, samples)
  const of = (kind: string) => chunks.find(each => each.kind === kind)?.data
  return { width, height, pixels: colours(rows, type, { palette: of('PLTE'), alpha: of('tRNS') }) }
}

function chunksOf(file: Buffer): { kind: string; data: Buffer }[] {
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

function unpacked(packed: Buffer, length: number): Buffer {
  try {
    const rows = inflateSync(packed, { maxOutputLength: length })
    if (rows.length === length) return rows
  } catch {
    // Told below.
  }
  throw new Refusal('This PNG is damaged.')
}

/** Each row was written as its difference from what lies to the left of it and above. */
function unfiltered(rows: Buffer, stride: number, height: number, samples: number): Uint8Array {
  const plain = new Uint8Array(stride * height)
  for (let y = 0; y < height; y++) {
    const filter = rows[y * (stride + 1)]
    const from = y * (stride + 1) + 1
    const to = y * stride
    for (let x = 0; x < stride; x++) {
      const left = x >= samples ? plain[to + x - samples]! : 0
      const up = y > 0 ? plain[to + x - stride]! : 0
      let guess = 0
      if (filter === 1) guess = left
      else if (filter === 2) guess = up
      else if (filter === 3) guess = (left + up) >> 1
      else if (filter === 4)
        guess = nearest(left, up, x >= samples && y > 0 ? plain[to + x - stride - samples]! : 0)
      plain[to + x] = rows[from + x]! + guess
    }
  }
  return plain
}

function nearest(left: number, up: number, corner: number): number {
  const [toLeft, toUp, toCorner] = [
    Math.abs(up - corner),
    Math.abs(left - corner),
    Math.abs(left + up - 2 * corner),
  ]
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : corner
}

function colours(plain: Uint8Array, type: number, table: { palette?: Buffer; alpha?: Buffer }): Uint8Array {
  if (type === 6) return plain
  const samples = SAMPLES.get(type)!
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

export function writePng({ width, height, pixels }: Picture): Buffer {
  let opaque = true
  for (let at = 3; opaque && at < pixels.length; at += 4) opaque = pixels[at] === 255
  const samples = opaque ? 3 : 4
  const rows = Buffer.alloc(height * (width * samples + 1))
  for (let y = 0, to = 0; y < height; y++) {
    // As the difference from the pixel to the left: painted skies then pack to a third.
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
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows, { level: 5 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

function chunk(kind: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(kind), data])
  const whole = Buffer.alloc(body.length + 8)
  whole.writeUInt32BE(data.length, 0)
  body.copy(whole, 4)
  whole.writeUInt32BE(crc32(body), body.length + 4)
  return whole
}
