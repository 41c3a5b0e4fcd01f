/*
 * Checks how jobs of the media service become versions of a picture, file names, download
 * addresses and a choice of edit model. The `job` and `from` helpers pass plain fields through
 * `mediaJobShape`, so the tests work on jobs as the shape reads them. The cases are mostly rows of
 * tables that pair an input with its expected result. The version table checks two functions at
 * once, because the chain and the count are computed in different ways and have to agree.
 */
import { expect, test } from 'vitest'
import { readValue } from '../shapes/shapes'
import { pickEditModelId } from './imageEditModel'
import { jobToMediaFile, resolveMediaDownloadSource } from './jobFiles'
import type { MediaClient } from './mediaClient'
import { isVideoJob, type MediaModel, mediaJobShape } from './mediaGenerationShapes'
import { buildVersionChain, createVersionCountLookup } from './versionChain'

/**
 * Has one picture unless `more` overrides `imageUrls`, so a plain job counts as a version.
 */
const job = (jobId: string, more: object = {}) =>
  readValue(mediaJobShape, { jobId, imageUrls: ['i'], ...more }, 'test')!
/**
 * The parent comes first: `from('a', 'b')` is b, made from a. `minute` sets the creation time, by
 * which later versions are sorted.
 */
const from = (parentJobId: string, jobId: string, minute = 0, more: object = {}) =>
  job(jobId, { parentJobId, createdAt: `2026-03-01T10:${String(minute).padStart(2, '0')}:00Z`, ...more })
/**
 * Without a picture, a job is left out of the chain, but its `parentJobId` still links its
 * children to earlier versions.
 */
const failed = { imageUrls: [], status: 'failed_terminal' }

// Each row has the jobs, the job to start from, and the expected IDs. In the sorted row, c and d
// share minute 5, so their IDs decide, and b at minute 9 comes last. In the cycle row, the walk up
// from a finds b and stops, because b's parent a is already visited. That leaves c as the only
// descendant: "b a c". With a failed parent, c is attached to a, the nearest ancestor that has a
// picture.
test.each([
  ['a chain of edits', [from('b', 'c'), from('a', 'b'), job('a')], 'b', 'a b c'],
  [
    'a picture with several edits, sorted by time and then by ID',
    [job('a'), from('a', 'd', 5), from('a', 'c', 5), from('a', 'b', 9)],
    'a',
    'a c d b',
  ],
  ['one of two edits, without the other one', [job('a'), from('a', 'b'), from('a', 'c')], 'c', 'a c'],
  ['an edit with an unlisted parent', [from('gone', 'b')], 'b', 'b'],
  ['a job that is its own parent', [from('a', 'a')], 'a', 'a'],
  ['jobs that form a cycle', [from('b', 'a'), from('a', 'b'), from('a', 'c')], 'a', 'b a c'],
  ['an unknown job', [job('a')], 'x', ''],
  [
    'a picture with a failed edit, a running edit and a video',
    [
      job('a'),
      from('a', 'b', 1, failed),
      from('a', 'c', 2, { imageUrls: [], status: 'running' }),
      from('a', 'd', 3, { operation: 'video' }),
      from('a', 'e', 4, { imageUrls: [], assets: [{ downloadPath: '/e', index: 0 }] }),
    ],
    'a',
    'a e',
  ],
  ['a failed edit', [job('a'), from('a', 'b', 1, failed)], 'b', ''],
  [
    'a picture whose parent has failed',
    [job('a'), from('a', 'b', 1, failed), from('b', 'c', 2), from('c', 'd', 3)],
    'c',
    'a c d',
  ],
  [
    'a picture made from failed jobs that form a cycle',
    [from('b', 'a', 1, failed), from('a', 'b', 2, failed), from('a', 'c')],
    'c',
    'c',
  ],
])('lists the versions of %s', (_, jobs, jobId, chain) => {
  // An empty chain becomes an empty string, which is what the rows for an unknown job and a failed
  // edit expect.
  expect(
    buildVersionChain(jobs, jobId)
      .map(each => each.jobId)
      .join(' '),
  ).toBe(chain)
  // The lookup adds up ancestors and subtree sizes instead of walking a chain for each job, except
  // in cycles. Comparing it with the chain of each listed job also covers failed jobs, for which
  // both give 0.
  const count = createVersionCountLookup(jobs)
  for (const each of jobs) expect(count(each.jobId)).toBe(buildVersionChain(jobs, each.jobId).length)
})

// An empty prompt falls back to the job ID. A long prompt loses its last word whole, and an emoji
// at the end isn't split into half a surrogate pair. The ending of `data.csv` doesn't replace the
// picture's own extension, while `fox.jpg` already fits its content type and gets no second one.
test.each([
  [{ prompt: '' }, 'tarn_1.png'],
  [{ prompt: `${'a'.repeat(35)} bcd` }, `${'a'.repeat(35)}.png`],
  [{ prompt: `${'a'.repeat(35)}🦊 b` }, `${'a'.repeat(35)}🦊.png`],
  [{ prompt: 'Mr. Fox reads data.csv' }, 'Mr. Fox reads data.csv.png'],
  [{ prompt: 'fox.jpg', assets: [{ downloadPath: '/a', index: 0, contentType: 'image/jpg' }] }, 'fox.jpg'],
  [{ prompt: 'A fox', operation: 'video' }, 'A fox.mp4'],
])('the result of %j is named %s', (jobFields, name) => {
  expect(jobToMediaFile(job('tarn_1', jobFields)).name).toBe(name)
})

test('a job that created only videos is a video job', () => {
  // `job` adds a picture by default, so the list has to be emptied here.
  expect(isVideoJob(job('a', { videoUrls: ['v'], imageUrls: [] }))).toBe(true)
  expect(isVideoJob(job('a', { videoUrls: ['v'], imageUrls: ['i'] }))).toBe(false)
})

const ORIGIN = 'http://computer:4870'
/**
 * The cast allows a client with just the two fields that these cases need.
 */
const client = { origin: ORIGIN, bearer: 'key' } as MediaClient
/**
 * Contains the job ID and the index 0, so it is also the address expected for job `tarn_1` when no
 * preview address is given.
 */
const asset = '/api/tarn/media/assets/tarn_1/0'

// The last two columns are the expected address and whether the credential is sent. The same
// address on the client's origin gets the credential with a job ID, but not without one. Another
// host doesn't get it even with a job ID. A path that climbs out of the media folder with `..`
// gives no source at all.
test.each([
  [
    'a result of the media service',
    { previewUri: `${ORIGIN}/api/download/1`, jobId: 'tarn_1' },
    'a.png',
    '/api/download/1',
    true,
  ],
  [
    'an address that an agent wrote',
    { previewUri: `${ORIGIN}/api/download/1` },
    'a.png',
    '/api/download/1',
    false,
  ],
  [
    'a result on another host',
    { previewUri: 'HTTPS://elsewhere/1', jobId: 'tarn_1' },
    'a.png',
    'HTTPS://elsewhere/1',
    false,
  ],
  ['the address of a result', {}, asset, asset, true],
  ['a job without an address', { jobId: 'tarn_1' }, 'a.png', asset, true],
  ['a tool call', { jobId: 'call_1' }, 'a.png', null, false],
  ['a path outside the media service', {}, '/api/tarn/media/../auth/session', null, false],
  [
    'a picture in a data URL',
    { previewUri: 'data:image/png;base64,AA' },
    'a.png',
    'data:image/png;base64,AA',
    false,
  ],
])('determines where to download %s', (_, origin, path, uri, withCredential) => {
  const source = resolveMediaDownloadSource({ id: '1', name: 'a.png', ref: { path } }, origin, client)
  // Removing the origin keeps the rows short. Addresses on other hosts stay complete, so a wrong
  // host would show up.
  expect(source?.uri.replace(ORIGIN, '') ?? null).toBe(uri)
  expect(Boolean(source?.headers.Authorization)).toBe(withCredential)
})

/**
 * The order matters: the video model and the unavailable one come first and support masks, so
 * choosing the first model with mask support would fail the tests.
 */
const models: MediaModel[] = [
  { id: 'film', label: '', kind: 'video', available: true, supportsMaskEdits: true },
  { id: 'away', label: '', kind: 'image', available: false, supportsMaskEdits: true },
  { id: 'plain', label: '', kind: 'image', available: true, supportsReferences: false },
  { id: 'brush', label: '', kind: 'image', available: true, supportsMaskEdits: true },
]

// A preferred model gives way if it doesn't suit the mode: `plain` isn't used for a mask. With
// just `film` and `away` on offer, the unavailable picture model is chosen over the video model.
// With no models, the preferred ID is returned as it is, or a fixed default if there is none. `as
// const` keeps the modes as literal types.
test.each([
  ['mask', undefined, models, 'brush'],
  ['mask', 'plain', models, 'brush'],
  ['prompt', 'auto', models, 'brush'],
  ['remove-bg', 'brush', models, 'plain'],
  ['mask', undefined, models.slice(0, 2), 'away'],
  ['mask', 'mine', [], 'mine'],
  ['resize', undefined, [], 'gpt-image-2-official'],
] as const)(
  'for "%s" with %s preferred, chooses the right model from %j',
  (mode, preferred, offered, chosen) => {
    expect(pickEditModelId(offered, mode, preferred)).toBe(chosen)
  },
)
