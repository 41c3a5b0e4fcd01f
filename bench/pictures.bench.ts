// Benchmarks the work that is needed for editing an image. All of it runs on the JavaScript thread, and would block the
// app if it took long.
import { crc32, encodeAlphaMaskPng } from '@/tarn/media/edits/alphaMaskDataUrl'
import { parseImageDimensions } from '@/tarn/media/edits/imageDimensions'
import { MaskBrush } from '@/tarn/media/edits/maskBrush'
import type { MaskStroke } from '@/tarn/media/edits/maskStrokes'
import { createVersionCountLookup } from '@/tarn/media/versionChain'
import { compareSpeed } from './compareSpeed'

const PHOTO = { width: 4000, height: 3000 }

/** A stroke that circles over a third of the photo. */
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
compareSpeed(
  'the mask of a photo of 12 megapixels, against one checksum over its rows',
  () => crc32(scanlines),
  () => encodeAlphaMaskPng(strokes, PHOTO),
  { maxRatio: 4 },
)

const pngStart = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAgAAAAIACAYAAAD0eNT6'
const [small, large] = [pngStart + 'A'.repeat(10_000), pngStart + 'A'.repeat(10_000_000)]
compareSpeed(
  'the size of a picture of 10 MB, against one of 10 KB',
  () => parseImageDimensions(small),
  () => parseImageDimensions(large),
  { maxRatio: 1.5 },
)

/** Draws one stroke. Every point is rendered as soon as it is added. */
function paintStroke(points: number): void {
  const brush = new MaskBrush()
  brush.subscribe(() => brush.snapshot())
  brush.startStroke(0.1, { x: 0, y: 0 })
  for (let at = 1; at < points; at++) brush.extendStroke({ x: at / 3000, y: 0.5 })
  brush.finishStroke()
}
compareSpeed(
  'a stroke of 2,000 points, against 100 strokes of 20',
  () => {
    for (let stroke = 0; stroke < 100; stroke++) paintStroke(20)
  },
  () => paintStroke(2000),
  { maxRatio: 1.2 },
)

/** Most of the images were edited once or twice, but one has dozens of further versions. */
const jobs = Array.from({ length: 500 }, (_, at) => ({
  jobId: `tarn_${at}`,
  parentJobId: at > 0 && at % 3 > 0 ? `tarn_${at < 450 ? at - 1 : 449}` : null,
  createdAt: new Date(1_790_000_000_000 + at * 60_000).toISOString(),
  status: 'completed',
  prompt: '',
  modelId: '',
  imageUrls: ['i'],
}))
/** The baseline: one pass that groups the jobs by id and by parent. */
function indexJobs(): void {
  const byId = new Map(jobs.map(job => [job.jobId, job]))
  const byParent = new Map<string, string[]>()
  for (const { jobId, parentJobId } of byId.values()) {
    if (!parentJobId) continue
    const siblings = byParent.get(parentJobId)
    if (siblings) siblings.push(jobId)
    else byParent.set(parentJobId, [jobId])
  }
}
compareSpeed(
  'the numbers of versions of 500 pictures, against one pass that indexes them',
  indexJobs,
  () => {
    const count = createVersionCountLookup(jobs)
    for (const { jobId } of jobs) count(jobId)
  },
  { maxRatio: 3 },
)
