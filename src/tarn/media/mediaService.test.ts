/*
 * Checks the media service functions from the request that they send to the error or result that
 * the app shows, without a network or real time. Before each test, a new client gets a manual
 * clock, countable ids and a fetch that records requests and takes its answers from a queue. A
 * test fills the queue, starts a call, advances the clock if the call has to wait, and then
 * compares the result with the recorded requests. The picture tests at the end bring their own
 * fetch.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock, settle } from '../testing/manualClock'
import { fetchImageAsDataUrl } from './fetchImageAsDataUrl'
import { type MediaClient, mediaClientFromPairing, mediaJobPreviewUrl } from './mediaClient'
import { generateOrEditMedia, getMediaJob, waitForMediaJob } from './mediaEdits'
import {
  describeMediaError,
  isMediaRequestOutcomeUnknown,
  isMediaSignInNeeded,
  type TarnMediaError,
} from './mediaErrors'
import { listMediaHistory } from './mediaHistory'

const ORIGIN = 'http://computer:4870'
/**
 * The order matters: the first model is no image model and the second isn't available, so picking
 * simply the first entry or the first image model would not give "brush".
 */
const MODELS = [
  { id: 'film', label: 'Film', kind: 'video', available: true },
  { id: 'old', label: 'Old', kind: 'image', available: false },
  { id: 'brush', label: 'Brush', kind: 'image', available: true },
]

type Responder = (url: string, init: RequestInit) => unknown
const loseConnection: Responder = () => Promise.reject(new TypeError('Network request failed'))
/**
 * A string is sent as it is, which allows broken JSON and HTML. The Response is created per call
 * because its body can be read only once.
 */
const respondWith = (status: number, body: unknown) => () =>
  new Response(typeof body === 'string' ? body : JSON.stringify(body), { status })

let clock: ManualClock
let requests: { url: string; body: Record<string, unknown> | null }[]
let responders: Responder[]
let client: MediaClient

beforeEach(() => {
  clock = new ManualClock()
  requests = []
  responders = []
  // The origin ends with two slashes, but the tests expect paths that follow the plain origin
  // directly, so the client has to remove them.
  const pairing = { identity: { origin: `${ORIGIN}//`, bearer: 'key' } } as never
  let ids = 0
  const fetch = async (url: string, init: RequestInit) => {
    requests.push({ url: url.replace(ORIGIN, ''), body: init.body ? JSON.parse(String(init.body)) : null })
    expect(new Headers(init.headers).get('authorization')).toBe('Bearer key')
    // With an empty queue, the request stays open until it is aborted, like a connection that died
    // silently.
    const answer = responders.shift() ?? (() => new Promise(() => {}))
    return new Promise<unknown>((resolve, reject) => {
      init.signal?.addEventListener('abort', () => reject(init.signal?.reason))
      Promise.resolve(answer(url, init)).then(resolve, reject)
    })
  }
  // The ids count up from id-1, so a test can tell a reused key from a new one.
  client = mediaClientFromPairing(pairing, { clock, newId: () => `id-${++ids}`, fetch: fetch as never })!
})

// The limit is rounded and kept between 1 and 99: 0 becomes 1, 150 becomes 99, and 2.5 becomes 3.
// An empty cursor is left out.
test.each([
  [{}, '?limit=24'],
  [{ limit: 0, kind: 'image', cursor: '' } as const, '?limit=1&kind=image'],
  [{ limit: 150, cursor: 'a b' }, '?limit=99&cursor=a+b'],
  [{ limit: 2.5 }, '?limit=3'],
])('requests a page of the history with the options %j', async (options, query) => {
  // Bad values don't cost the whole page. The entries without a jobId are dropped, the account 7
  // and the empty cursor become null, and the job without a status counts as queued.
  responders = [
    respondWith(200, { jobs: [{ jobId: 'a' }, { prompt: 'no id' }, null], nextCursor: '', account: 7 }),
  ]
  const page = await listMediaHistory(client, options)
  expect(requests[0]?.url).toBe(`/api/tarn/media/history${query}`)
  expect(page).toMatchObject({ account: null, nextCursor: null, jobs: [{ jobId: 'a', status: 'queued' }] })
  expect(page.jobs).toHaveLength(1)
})

// The code may come from the status, from errorCode or from a nested error object. The service's
// own message, as in the 404 row, must not reach the user.
test.each<[number, unknown, string, string]>([
  [401, {}, 'http_401', 'Please sign in to Tarn on your computer first.'],
  [400, { errorCode: 'signed_out' }, 'signed_out', 'Please sign in to Tarn on your computer first.'],
  [409, { error: { code: 'account_changed' } }, 'media_account_changed', "Couldn't load media history."],
  [404, { message: 'Nothing here' }, 'http_404', "Your computer's Tarn can't edit images right now."],
  [500, '<html>', 'invalid_response', "Couldn't load media history."],
  [200, [], 'invalid_history_response', "Couldn't load media history."],
])('the status %i with %j leads to one of the app’s own texts', async (status, body, code, expectedText) => {
  responders = [respondWith(status, body)]
  // If the call succeeded, the page would land here, and the check of its code would fail.
  const failure: TarnMediaError = await listMediaHistory(client).catch(error => error)
  expect(failure.code).toBe(code)
  expect(describeMediaError(failure, 'load')).toBe(expectedText)
  expect(isMediaSignInNeeded(failure)).toBe(expectedText.includes('sign in'))
})

test('an edit uses the first available image model, and sends only options that are set', async () => {
  responders = [respondWith(200, { models: MODELS }), respondWith(200, { jobId: 'tarn_1' })]
  const request = { prompt: ' A red roof ', modelId: 'auto', aspectRatio: 'auto', parentJobId: 'tarn_0' }
  // "auto" as the model leads to a catalog request first, so the edit is request 1. Empty lists,
  // empty strings and the "auto" ratio are left out of its body, and the prompt is trimmed.
  await generateOrEditMedia(client, { ...request, referenceImages: [], maskImage: '' })
  expect(requests[1]?.body).toEqual({ prompt: 'A red roof', modelId: 'brush', idempotencyKey: 'id-1' })
  // Both prompts are refused before anything is sent. That is why the outcome is known and the
  // number of requests stays at 2.
  for (const prompt of [' ', 'a'.repeat(8001)]) {
    const failure = await generateOrEditMedia(client, { prompt }).catch(error => error)
    expect([failure.code, isMediaRequestOutcomeUnknown(failure)]).toEqual(['invalid_request', false])
  }
  expect(requests).toHaveLength(2)
})

test('after a lost response, an edit is requested again with the same key for about a minute', async () => {
  // A body that breaks off counts as a lost response despite its status 200, because the edit may
  // have been started. The same key in all three requests marks them as one edit.
  responders = [loseConnection, respondWith(200, '{"jobId": "tar'), respondWith(200, { jobId: 'tarn_1' })]
  const started = generateOrEditMedia(client, { prompt: 'A red roof', modelId: 'brush' })
  await clock.advance(6000)
  expect((await started).jobId).toBe('tarn_1')
  expect(requests.map(({ body }) => body?.idempotencyKey)).toEqual(['id-1', 'id-1', 'id-1'])

  responders = Array(30).fill(loseConnection)
  // The catch is attached before the clock moves, so the rejection is handled when it happens
  // during the advance.
  const failed = generateOrEditMedia(client, { prompt: 'A red roof', modelId: 'brush' }).catch(error => error)
  await clock.advance(70_000)
  expect(isMediaRequestOutcomeUnknown(await failed)).toBe(true)

  // A clear refusal is final. The clock isn't advanced here, so a repeated attempt after a delay
  // would leave the test waiting.
  responders = [respondWith(402, { error: { code: 'insufficient_credits' } })]
  const refused = generateOrEditMedia(client, { prompt: 'A red roof', modelId: 'brush' })
  expect(isMediaRequestOutcomeUnknown(await refused.catch(error => error))).toBe(false)
  expect(clock.pendingTimers).toBe(0)
})

test('waits for a job despite lost responses, and checks it for another minute after the phone has slept', async () => {
  const started = { ...(await fetchJob({ jobId: 'tarn_1' })) }
  const statuses: string[] = []
  responders = [
    loseConnection,
    respondWith(502, 'Bad gateway'),
    respondWith(200, { jobId: 'tarn_1', status: 'running' }),
  ]
  const settled = waitForMediaJob(client, started, { onUpdate: ({ status }) => statuses.push(status) })
  // Three answers are used up in these nine seconds. The lost one and the 502 neither end the wait
  // nor reach onUpdate, so "running" is the first status reported.
  await clock.advance(9000)
  clock.adjust(3_600_000)
  responders = [respondWith(200, { jobId: 'tarn_1', status: 'failed_terminal' })]
  await clock.advance(3000)
  // A job that failed still resolves the wait, since any status other than "queued" or "running"
  // means that it has ended.
  expect((await settled).status).toBe('failed_terminal')
  expect(statuses).toEqual(['running', 'failed_terminal'])

  // The phone wakes up before its network.
  responders = [loseConnection, loseConnection, respondWith(200, { jobId: 'tarn_1', status: 'completed' })]
  const finished = waitForMediaJob(client, started)
  clock.adjust(900_000)
  await clock.advance(9000)
  expect((await finished).status).toBe('completed')

  responders = Array(300).fill(loseConnection)
  const failedAfterSleep = waitForMediaJob(client, started).catch(error => error)
  clock.adjust(900_000)
  // One minute after waking up, plus three seconds for a last check, is enough for the wait to
  // give up.
  await clock.advance(63_000)
  expect((await failedAfterSleep).code).toBe('observation_timeout')

  responders = Array(300).fill(loseConnection)
  const timeoutFailure = waitForMediaJob(client, started).catch(error => error)
  await clock.advance(600_000)
  expect((await timeoutFailure).code).toBe('observation_timeout')
  // Unlike a 502, a 404 ends the wait with the first answer.
  responders = [respondWith(404, {})]
  const notFoundFailure = waitForMediaJob(client, started).catch(error => error)
  await clock.advance(3000)
  expect((await notFoundFailure).code).toBe('http_404')
})

test('an aborted request rejects with the caller’s reason and leaves no timer', async () => {
  const started = await fetchJob({ jobId: 'tarn_1' })
  for (const sendRequest of [
    (signal: AbortSignal) => waitForMediaJob(client, started, { signal }),
    (signal: AbortSignal) => listMediaHistory(client, { signal }),
    (signal: AbortSignal) => generateOrEditMedia(client, { prompt: 'x', modelId: 'brush' }, signal),
  ]) {
    const leaving = new AbortController()
    const answer = sendRequest(leaving.signal)
    // The expectation is attached before the abort, and settle lets the call get under way first.
    // The reason must arrive as the same value, not wrapped in another error.
    const rejection = expect(answer).rejects.toBe('left')
    await settle()
    leaving.abort('left')
    await rejection
  }
  // Without a signal from the caller, the request has to end by its own timeout, within 30
  // seconds.
  const late = expect(listMediaHistory(client)).rejects.toMatchObject({ code: 'transport_error' })
  await clock.advance(30_000)
  await late
  expect(clock.pendingTimers).toBe(0)
})

/**
 * Replaces the queue, so call it before setting a test's own answers. The job passes through the
 * real parsing and gets its defaults, such as the status "queued".
 */
async function fetchJob(job: object) {
  responders = [respondWith(200, job)]
  return getMediaJob(client, 'tarn_1')
}

const image = (downloadPath: string, index = 0) => ({ downloadPath, index, kind: 'image' })

// A path with a leading slash is put after the origin. Any other path is replaced by an asset URL
// built from the encoded job id and the index, so tarn/1 becomes tarn%2F1. For a video, videoUrls
// come before assets and imageUrls.
test.each([
  [{ assets: [image('/api/a/0')] }, `${ORIGIN}/api/a/0`],
  [{ assets: [image('a/0')] }, `${ORIGIN}/api/tarn/media/assets/tarn%2F1/0`],
  [{ assets: [image('/b', 1)], imageUrls: ['http://elsewhere/a'] }, 'http://elsewhere/a'],
  [{ operation: 'video', assets: [image('/a')], videoUrls: ['/v'], imageUrls: ['/i'] }, '/v'],
  [{ operation: 'video', imageUrls: ['/i'] }, '/i'],
  [{}, ''],
])('the result of %j is displayed from %s', async (jobFields, url) => {
  expect(mediaJobPreviewUrl(client, await fetchJob({ jobId: 'tarn/1', ...jobFields }))).toBe(url)
})

// A content type that is no image type is replaced by image/png, and an empty body gives null
// instead of an empty picture.
test.each([
  [{ 'content-type': 'text/plain; charset=x' }, 'abc', 'data:image/png;base64,YWJj'],
  [{ 'content-type': 'image/webp' }, 'abc', 'data:image/webp;base64,YWJj'],
  [{}, '', null],
])('loads a picture with the headers %j as a data URL', async (headers, body, url) => {
  const fetch = async () => new Response(body, { headers })
  expect(await fetchImageAsDataUrl({ uri: 'http://a/b', headers: {} }, { clock, fetch })).toBe(url)
})

test('gives up on a picture if its connection died silently', async () => {
  // This promise can end only through the signal, so the function has to abort by its own timer.
  // The rejection must then become null.
  const fetch = (_: unknown, { signal }: RequestInit = {}) =>
    new Promise<Response>((_resolve, reject) => signal?.addEventListener('abort', reject))
  const picture = fetchImageAsDataUrl({ uri: 'http://a/b', headers: {} }, { clock, fetch })
  clock.advance(120_000)
  expect(await picture).toBeNull()
})
