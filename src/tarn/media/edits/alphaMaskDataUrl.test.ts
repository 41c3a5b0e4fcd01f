/*
 * Checks the mask encoder against fixed bytes for tiny pictures and against a slow second drawing
 * for random strokes. The decoder undoes the data URL, the compression and the row filter, so both
 * sides are compared as pairs of gray and alpha bytes. The slow drawing repeats the encoder's
 * radius and disc spacing but tests every pixel, so a change to either has to be made in both
 * places.
 */
import { crc32, inflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { encodeAlphaMaskPng } from './alphaMaskDataUrl'
import { type ImageSize, parseImageDimensions } from './imageDimensions'
import type { MaskStroke } from './maskStrokes'

const stroke = (size: number, ...points: [x: number, y: number][]): MaskStroke => ({
  id: 1,
  size,
  points: points.map(([x, y]) => ({ x, y })),
})

const decodeDataUrl = (dataUrl: string) => Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')

/** Returns the compressed rows, which are the content of the PNG's only data chunk. */
const compressedRows = (file: Buffer) => file.subarray(41, file.length - 16)

/** Decodes the gray and alpha values of each pixel, as any PNG reader would. */
function decodePixels(dataUrl: string, { width, height }: ImageSize): Uint8Array {
  const lines = inflateSync(compressedRows(decodeDataUrl(dataUrl)))
  expect(lines.length).toBe(height * (1 + 2 * width))
  const all = new Uint8Array(height * width * 2)
  for (let row = 0; row < height; row++) {
    const line = lines.subarray(row * (1 + 2 * width), (row + 1) * (1 + 2 * width))
    // PNG filter type 1 stores each byte as the difference from the same channel of the pixel to
    // the left, two bytes back.
    expect(line[0]).toBe(1)
    for (let at = 0; at < 2 * width; at++) {
      const left = at < 2 ? 0 : (all[row * 2 * width + at - 2] ?? 0)
      // The array keeps sums modulo 256. A painted pixel after an unpainted one is stored as 1,
      // and 255 + 1 becomes 0.
      all[row * 2 * width + at] = (line[at + 1] ?? 0) + left
    }
  }
  return all
}

/** Draws the same discs by checking every pixel. */
function drawPixelByPixel(strokes: readonly MaskStroke[], { width, height }: ImageSize): Uint8Array {
  const all = new Uint8Array(width * height * 2).fill(255)
  const drawDisc = (x: number, y: number, radius: number) => {
    for (let row = 0; row < height; row++) {
      for (let column = 0; column < width; column++) {
        if ((column - x) ** 2 + (row - y) ** 2 > radius ** 2) continue
        all.fill(0, 2 * (row * width + column), 2 * (row * width + column) + 2)
      }
    }
  }
  for (const { size, points } of strokes) {
    const radius = Math.max(1, (size * width) / 2)
    // Both coordinates are fractions of the width, so [0.5, 0.25] is the center of a 100 by 50
    // picture.
    const centers = points.map(({ x, y }) => ({ x: x * width, y: y * width }))
    centers.forEach((to, index) => {
      const from = centers[index - 1] ?? to
      const distance = Math.hypot(to.x - from.x, to.y - from.y)
      const discs = Math.max(1, Math.ceil(distance / Math.max(1, 0.45 * radius)))
      // Starts at 1 because the previous point already has its disc. With a radius of 10 and a
      // distance of 20, ceil(20 / 4.5) gives 5 discs.
      for (let k = 1; k <= discs; k++) {
        drawDisc(from.x + ((to.x - from.x) * k) / discs, from.y + ((to.y - from.y) * k) / discs, radius)
      }
    })
  }
  return all
}

const countPainted = (all: Uint8Array) => all.filter(value => value === 0).length / 2

test('the mask is byte for byte what the media service has always received', () => {
  const file = decodeDataUrl(encodeAlphaMaskPng([], { width: 1, height: 1 }))
  // The checksum covers the chunk's type and its 11 data bytes, but not its length.
  const checksum = crc32(file.subarray(37, 52)).toString(16).padStart(8, '0')
  expect(file.toString('hex')).toBe(
    '89504e470d0a1a0a0000000d4948445200000001000000010804000000b51c0c02' +
      `0000000b49444154780163fcff1f0003030200${checksum}0000000049454e44ae426082`,
  )
  const four = compressedRows(decodeDataUrl(encodeAlphaMaskPng([], { width: 4, height: 1 })))
  expect(four.toString('hex')).toBe('780163fcff9f010c000f030200')
  expect(compressedRows(decodeDataUrl(encodeAlphaMaskPng([], { width: 300, height: 1 })))).toHaveLength(17)
})

// The first dot has a radius of 0.4 * 10 / 2 = 2, and 13 pixels lie within that distance of (5,
// 5), edge included. The last stroke ends at y = -10 with a radius of 3.25, so it never reaches
// row 0.
test.each([
  ['a dot', 10, 10, stroke(0.4, [0.5, 0.5]), 13],
  ['a dot with a fractional radius', 100, 50, stroke(0.065, [0.5, 0.25]), 37],
  ['a stroke outside the picture', 100, 50, stroke(0.065, [0.5, -0.5], [1.5, -0.1]), 0],
])('%s marks the pixels that it covers', (_name, width, height, line, count) => {
  expect(countPainted(decodePixels(encodeAlphaMaskPng([line], { width, height }), { width, height }))).toBe(
    count,
  )
})

test('random strokes mark the same pixels as a check of every pixel', () => {
  // Each run draws other strokes. The failure message shows the seed, which repeats the run when
  // it is set here.
  const seed = Date.now() % 1_000_000
  let state = seed
  const random = () => {
    state = (state * 48_271 + 11) % 2_147_483_647
    return state / 2_147_483_647
  }
  for (let round = 0; round < 60; round++) {
    const picture = { width: 1 + Math.floor(random() * 70), height: 1 + Math.floor(random() * 70) }
    const strokes = Array.from({ length: Math.floor(random() * 4) }, () =>
      stroke(
        random() * 0.4,
        ...Array.from(
          { length: 1 + Math.floor(random() * 6) },
          () => [random() * 1.4 - 0.2, random() * 1.4 - 0.2] as [number, number],
        ),
      ),
    )
    const mask = encodeAlphaMaskPng(strokes, picture)
    expect(parseImageDimensions(mask)).toEqual(picture)
    expect(
      Buffer.compare(decodePixels(mask, picture), drawPixelByPixel(strokes, picture)),
      `seed ${seed}`,
    ).toBe(0)
  }
})
