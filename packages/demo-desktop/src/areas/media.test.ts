/*
 * Sends a paired phone's HTTP requests to a demo desktop and checks the jobs, pictures and errors
 * that come back. One desktop and one phone serve the whole run, so jobs of earlier tests stay in
 * the list and count towards the daily credit. The tests move the clock themselves, which lets
 * them look at a job while it is queued, running and completed. Order matters: the test that uses
 * up the credit comes after those that need new jobs, and the tests below it just read.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoDesktop } from '../demoDesktop.ts'
import { paintPicture } from '../pictures/paint.ts'
import { decodePng, encodePng, type RgbaPicture } from '../pictures/png.ts'
import { startDemoDesktop } from '../startDemoDesktop.ts'
import { TestPhone } from '../testing/testPhone.ts'

let desktop: DemoDesktop
let phone: TestPhone
beforeAll(async () => {
  desktop = await startDemoDesktop({ time: 'by hand' })
  phone = await TestPhone.pair(desktop)
})
afterAll(async () => {
  phone.close()
  await desktop.close()
})

/**
 * A body turns the request into a POST. JSON answers come back parsed and everything else as a
 * Buffer, so pictures and videos can be compared byte by byte.
 */
async function requestMedia(path: string, body?: object | string) {
  const reply = await fetch(`${desktop.origin}/api/tarn/media/${path}`, {
    headers: { authorization: `Bearer ${phone.bearer}` },
    ...(body && { method: 'POST', body: typeof body === 'string' ? body : JSON.stringify(body) }),
  })
  const type = reply.headers.get('content-type')
  const answer = type?.startsWith('application/json')
    ? await reply.json()
    : Buffer.from(await reply.arrayBuffer())
  return { status: reply.status, type, answer }
}

const dataUrl = (picture: RgbaPicture) => `data:image/png;base64,${encodePng(picture).toString('base64')}`
/**
 * The red tower fills columns 31 to 49 from row 11 down. Around it, green rises from 140 in the
 * top row to 199 in the bottom one.
 */
const harbour = paintPicture(80, 60, (x, y) =>
  x > 30 && x < 50 && y > 10 ? [200, 60, 50] : [90, 140 + y, 200],
)
/**
 * Four bytes make a pixel, so `at >> 2` is the pixel and `% 80` its column. Byte 159 is the alpha
 * of column 39 and becomes 0; byte 163 belongs to column 40 and keeps its value. The left half is
 * therefore the editable one.
 */
const mask: RgbaPicture = {
  ...harbour,
  pixels: harbour.pixels.map((part, at) => (at % 4 < 3 ? 255 : (at >> 2) % 80 < 40 ? 0 : part)),
}
/**
 * Gives every request built below its own key. With a shared key, a second request would get the
 * first one's job or a conflict.
 */
let keys = 0
const editRequest = (more: object) => ({
  prompt: 'Make it green',
  modelId: 'gpt-image-2-official',
  idempotencyKey: `key-${++keys}`,
  referenceImages: [dataUrl(harbour)],
  ...more,
})

/**
 * Follows one job through its states: queued at once, running after 3 seconds, completed after 6.
 * The result must not be available before the end, although it is already stored.
 */
async function finishedPicture(request: object): Promise<RgbaPicture> {
  const { answer: job } = await requestMedia('jobs', request)
  expect(job.status).toBe('queued')
  expect((await requestMedia(`assets/${job.jobId}/0`)).status).toBe(404)
  await desktop.advance(3000)
  expect((await requestMedia(`jobs/${job.jobId}`)).answer.status).toBe('running')
  await desktop.advance(3000)
  const { answer: done } = await requestMedia(`jobs/${job.jobId}`)
  expect(done.status).toBe('completed')
  // The download path is absolute, so the prefix that requestMedia adds itself is cut off first.
  return decodePng((await requestMedia(done.assets[0].downloadPath.slice('/api/tarn/media/'.length))).answer)
}

test('an edit changes only the transparent area of the mask', async () => {
  const { pixels } = await finishedPicture(editRequest({ maskImage: dataUrl(mask) }))
  // Counts the pixels in columns `from` up to but not including `to` whose red, green or blue
  // differs from the original. Alpha is ignored.
  const changed = (from: number, to: number) => {
    let count = 0
    for (let pixel = 0; pixel < 80 * 60; pixel++) {
      const isWithin = pixel % 80 >= from && pixel % 80 < to
      if (isWithin && [0, 1, 2].some(part => pixels[pixel * 4 + part] !== harbour.pixels[pixel * 4 + part]))
        count++
    }
    return count
  }
  expect([changed(0, 40), changed(40, 80)]).toEqual([40 * 60, 0])
})

test.each([
  ['Make the red tower blue', 2],
  ['Remove the tower', null],
])('without a mask, "%s" repaints the picture, which stays recognizable', async (prompt, channel) => {
  const { pixels } = await finishedPicture(editRequest({ prompt }))
  // Samples row 50 at column 5, which is sky, and at column 40, which is in the tower. The latter
  // is pixel 4040, so its colour starts at byte 16160.
  const [sky, tower] = [5, 40].map(x => [...pixels.slice((50 * 80 + x) * 4, (50 * 80 + x) * 4 + 3)])
  expect(tower).not.toEqual(sky)
  if (channel !== null) expect(tower!.indexOf(Math.max(...tower!))).toBe(channel)
})

test('an edit can remove the background or change the aspect ratio', async () => {
  const { pixels } = await finishedPicture(editRequest({ background: 'transparent', outputFormat: 'png' }))
  // Byte 3 is the alpha of the top left corner, which is background; pixel 3240 lies in the tower
  // and must stay opaque.
  expect([pixels[3], pixels[(40 * 80 + 40) * 4 + 3]]).toEqual([0, 255])
  const { width, height } = await finishedPicture(editRequest({ aspectRatio: '16:9' }))
  // Sides are whole pixels, so the ratio may miss 16:9 slightly; one digit of precision allows
  // less than 0.05.
  expect(width / height).toBeCloseTo(16 / 9, 1)
})

test('accepts a photo of several megabytes', async () => {
  const large = paintPicture(1400, 1000, (x, y) => [x & 255, (x * y) & 255, y & 255])
  const { status } = await requestMedia('jobs', editRequest({ referenceImages: [dataUrl(large)] }))
  expect(status).toBe(200)
})

test('an edited sample is linked to its original and belongs to the same conversation', async () => {
  const [{ jobId: parentJobId, conversationId }] = (await requestMedia('history?kind=image')).answer.jobs
  const { answer } = await requestMedia('jobs', editRequest({ parentJobId, conversationId }))
  expect([answer.parentJobId, answer.conversationId]).toEqual([parentJobId, conversationId])
})

test('repeating a request with the same key returns the same job, but a different request with this key is rejected', async () => {
  const request = editRequest({})
  // Both requests are under way together, so this also covers a repeat that arrives before the
  // first answer.
  const jobs = await Promise.all([requestMedia('jobs', request), requestMedia('jobs', request)])
  expect(jobs[1]?.answer.jobId).toBe(jobs[0]?.answer.jobId)
  const other = await requestMedia('jobs', { ...request, prompt: 'Make it red' })
  expect([other.status, other.answer.error.code]).toEqual([409, 'idempotency_conflict'])
})

// Each row spoils an otherwise valid request. The 60 by 80 mask has as many pixels as the 80 by 60
// picture, so a check of the count alone would miss it. The harbour as a mask has no transparent
// pixel.
test.each([
  [{ modelId: 'quick-sketch', maskImage: dataUrl(mask) }, 400, 'mask_edits_not_supported'],
  [{ modelId: 'quick-sketch', background: 'transparent' }, 400, 'transparent_background_not_supported'],
  [{ modelId: 'auto' }, 400, 'unsupported_model'],
  [{ modelId: 'large-format' }, 409, 'model_unavailable'],
  [{ prompt: ' ' }, 400, 'invalid_request'],
  [{ style: 'oil' }, 400, 'invalid_request'],
  [{ aspectRatio: '5:1' }, 400, 'unsupported_aspect_ratio'],
  [{ parentJobId: 'tarn_none' }, 404, 'parent_not_found'],
  [{ conversationId: 'none' }, 404, 'conversation_not_found'],
  [{ maskImage: dataUrl({ ...mask, width: 60, height: 80 }) }, 400, 'mask_size_mismatch'],
  [{ maskImage: dataUrl(harbour) }, 400, 'empty_mask'],
  [{ referenceImages: ['data:image/jpeg;base64,AAAA'] }, 415, 'unsupported_image_format'],
  [{ referenceImages: ['data:image/png;base64,AAAA'] }, 400, 'invalid_request'],
])('rejects %j', async (more, status, code) => {
  const { status: actualStatus, answer } = await requestMedia('jobs', editRequest(more))
  expect([actualStatus, answer.error.code]).toEqual([status, code])
})

test('a job can fail, and requests are rejected once the daily credit is used up', async () => {
  const { answer } = await requestMedia('jobs', editRequest({ prompt: 'This must fail' }))
  await desktop.advance(6000)
  const failed = (await requestMedia(`jobs/${answer.jobId}`)).answer
  expect([failed.status, failed.assets]).toEqual(['failed_terminal', undefined])
  let status = 200
  // At most 60 jobs a day are accepted and earlier tests have used some, so 70 attempts are enough
  // to reach the limit. A prompt with “fail” spares the work of making pictures.
  for (let count = 0; count < 70 && status === 200; count++)
    status = (await requestMedia('jobs', editRequest({ referenceImages: [], prompt: 'fail' }))).status
  expect(status).toBe(402)
})

test('the history is split into pages, starts with the newest job, and is available only to paired phones', async () => {
  const creationTimes: string[] = []
  // The first request has no cursor; the loop ends at the page that names no next one.
  for (let cursor = ''; ; ) {
    const { answer } = await requestMedia(`history?limit=10&kind=image${cursor && `&cursor=${cursor}`}`)
    creationTimes.push(...answer.jobs.map(({ createdAt }: { createdAt: string }) => createdAt))
    if (!answer.nextCursor) break
    cursor = answer.nextCursor
  }
  expect(creationTimes.length).toBeGreaterThan(20)
  // ISO times in one format sort as text in order of time, so the reversed sort is newest first.
  expect(creationTimes).toEqual([...creationTimes].sort().reverse())
  expect(
    (await requestMedia('history?kind=video')).answer.jobs.map(
      ({ operation }: { operation: string }) => operation,
    ),
  ).toEqual(['video', 'video'])
  for (const query of ['limit=0', 'limit=100', 'kind=all', 'cursor=x'])
    expect((await requestMedia(`history?${query}`)).status, query).toBe(400)
  // Plain fetch is used here because requestMedia would send the phone's token.
  expect((await fetch(`${desktop.origin}/api/tarn/media/history`)).status).toBe(401)
  expect((await fetch(`${desktop.origin}/api/tarn/media/assets/tarn_sample-1/0`)).status).toBe(401)
})

test('a video can be loaded completely or in parts', async () => {
  const { jobs } = (await requestMedia('history?kind=video')).answer
  const video = await requestMedia(`assets/${jobs[0].jobId}/0`)
  // An MP4 file opens with a four-byte length followed by the type “ftyp”. The end 8 is exclusive
  // here, while the range header below includes its last byte, 7.
  expect([video.type, video.answer.toString('latin1', 4, 8)]).toEqual(['video/mp4', 'ftyp'])
  const headers = { authorization: `Bearer ${phone.bearer}`, range: 'bytes=4-7' }
  const part = await fetch(`${desktop.origin}/api/tarn/media/assets/${jobs[0].jobId}/0`, { headers })
  expect([part.status, part.headers.get('content-range'), await part.text()]).toEqual([
    206,
    `bytes 4-7/${video.answer.length}`,
    'ftyp',
  ])
})
