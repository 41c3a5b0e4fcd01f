// What a picture costs before it can be changed: all of this runs on the thread that draws.
import { crc32, encodeAlphaMaskPng } from '@/tarn/media/edits/alphaMask'
import { Brush } from '@/tarn/media/edits/brush'
import { parseImageDimensions } from '@/tarn/media/edits/imageDimensions'
import type { MaskStroke } from '@/tarn/media/edits/maskStrokes'
import { compare } from './measure'

const PHOTO = { width: 4000, height: 3000 }

/** A finger that goes round and round over a third of the photo. */
const scribble = (id: number, points: number): MaskStroke => ({
  id,
  size: 0.11,
  points: Array.from({ length: points }, (_, at) => ({
    x: 0.5 + 0.3 * Math.sin(at / 9 + id),
    y: 0.4 + 0.3 * Math.cos(at / 11),
  })),
})
const strokes = [1, 2, 3].map(id => scribble(id, 300))

const scanlines = new Uint8Array(PHOTO.height * (1 + 2 * PHOTO.width))
compare(
  'the mask of a photo of 12 megapixels, against one checksum over its rows',
  () => crc32(scanlines),
  () => encodeAlphaMaskPng(strokes, PHOTO),
  { atMost: 4 },
)

const head = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAgAAAAIACAYAAAD0eNT6'
const [small, large] = [head + 'A'.repeat(10_000), head + 'A'.repeat(10_000_000)]
compare(
  'the size of a picture of 10 MB, against one of 10 KB',
  () => parseImageDimensions(small),
  () => parseImageDimensions(large),
  { atMost: 1.5 },
)

/** Each point is drawn as it comes. */
function paint(points: number): void {
  const brush = new Brush()
  brush.subscribe(() => brush.snapshot())
  brush.putDown(0.1, { x: 0, y: 0 })
  for (let at = 1; at < points; at++) brush.moveTo({ x: at / 3000, y: 0.5 })
  brush.lift()
}
compare(
  'a stroke of 2,000 points, against 100 strokes of 20',
  () => {
    for (let stroke = 0; stroke < 100; stroke++) paint(20)
  },
  () => paint(2000),
  { atMost: 1.2 },
)
