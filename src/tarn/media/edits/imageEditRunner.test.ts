/*
 * Drives an `ImageEditRunner` through edits of the single picture 'harbour', with a fake service
 * in place of the network and a manually advanced clock. The tests change the service's
 * connection, account or outcome between steps, then compare the runner's state with the jobs that
 * the service holds. Job ids echo the idempotency keys, so `service.jobs` shows whether a repeated
 * edit created a second job. A restart of the app is played by replacing `edits` while `stored` is
 * kept.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { delay } from '../../clock'
import { ComputerStores } from '../../perComputerStorage'
import { ManualClock } from '../../testing/manualClock'
import { createMapStore } from '../../testing/outgoingPhone'
import type { MediaClient } from '../mediaClient'
import { createImageEditTask } from './createImageEditTask'
import { IdempotencyKeyStore } from './idempotencyKeyStore'
import { ImageEditRunner } from './imageEditRunner'

/** A media service that runs one job per idempotency key. Its connection can be interrupted. */
class FakeMediaService {
  readonly jobs = new Map<string, Record<string, unknown>>()
  connection: 'open' | 'cut' | 'answers get lost' = 'open'
  /** The ids of an account's jobs begin with its name. Null while the computer is signed out. */
  account: string | null = ''
  outcome: Record<string, unknown> | null = null

  /**
   * An arrow function in a field, because `startEdit` hands over `service.fetch` without its
   * object and `this` must still be the service.
   */
  readonly fetch = async (url: string, { method, body }: RequestInit) => {
    if (this.connection === 'cut') throw new TypeError('Network request failed')
    if (this.account === null) return new Response('{}', { status: 401 })
    const [, id] = /jobs\/(.+)$/.exec(url) ?? []
    if (id && !id.startsWith(this.account)) return new Response('{}', { status: 403 })
    // A POST is keyed by account and idempotency key, so repeating a key finds the same job:
    // 'work_' and 'tarn_1' give 'work_tarn_1'.
    const key = method === 'POST' ? this.account + JSON.parse(String(body)).idempotencyKey : (id ?? '')
    // Later spreads win: a stored job overrides 'running', and `outcome` overrides both, but only
    // if the URL names a job. The POST for a new key therefore answers 'running', and the job ends
    // when it is next polled.
    const job = { jobId: key, status: 'running', ...this.jobs.get(key), ...(id && this.outcome) }
    this.jobs.set(key, job)
    // Thrown after the job is stored: the service has the job, although the phone sees the same
    // error as with a cut connection.
    if (this.connection === 'answers get lost') throw new TypeError('Network request failed')
    return new Response(JSON.stringify(job))
  }
}

const COMPLETED = { status: 'completed', imageUrls: ['http://computer/api/tarn/media/assets/a/0'] }

let clock: ManualClock
let service: FakeMediaService
let edits: ImageEditRunner
let ids: number
let stored: Map<string, string>

beforeEach(() => {
  ids = 0
  stored = new Map()
  clock = new ManualClock()
  service = new FakeMediaService()
  edits = new ImageEditRunner()
})

function startEdit(onStarted = () => {}, serializedEdit = 'red', preparationMs = 0): void {
  const phone = { clock, newId: () => `tarn_${++ids}`, fetch: service.fetch as never }
  const client: MediaClient = { origin: 'http://computer', bearer: 'key', phone }
  const prepare = async () => {
    if (preparationMs > 0) await delay(clock, preparationMs)
    return { prompt: 'A red lighthouse', modelId: 'brush' }
  }
  // Built anew for each call, so a key can be found again only through `stored`, as after a
  // restart.
  const keys = new IdempotencyKeyStore(new ComputerStores(createMapStore(stored)).of('home'), phone)
  edits.startEdit(
    'harbour',
    createImageEditTask({ versionId: 'at dusk', serializedEdit, client, keys, prepare, onStarted }),
  )
}

test('finishes an edit while no screen shows the picture, and adds the result once', async () => {
  const onStarted = vi.fn()
  startEdit(onStarted)
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({ isRunning: true, results: [] })
  service.outcome = COMPLETED
  await clock.advance(2000)
  expect(edits.editStateOf('harbour')).toMatchObject({
    isRunning: false,
    problem: null,
    results: [{ jobId: 'tarn_1' }],
    unseenResultId: 'tarn_1',
  })
  expect(onStarted).toHaveBeenCalledOnce()
  edits.markEditResultSeen('harbour')
  // The runner forgets an edit that succeeded, so neither call finds anything to run. A wrong
  // start would show at once, because `isRunning` is set before the first await.
  edits.retryEdit('harbour')
  edits.resumeEditWithUnknownOutcome('harbour')
  expect(edits.editStateOf('harbour')).toMatchObject({ isRunning: false, unseenResultId: null })
})

// The rows are built before `beforeEach` assigns `edits`, so each action is a function that reads
// it when called. `as const` keeps the first column narrow enough for `connection`.
test.each([
  ['answers get lost', 'Retry', () => edits.retryEdit('harbour')],
  ['cut', 'Retry', () => edits.retryEdit('harbour')],
  ['answers get lost', 'the same edit', () => startEdit()],
] as const)(
  'after a long outage (%s), nothing restarts by itself, and %s doesn’t pay for a second picture',
  async (line, _how, again) => {
    service.connection = line
    startEdit()
    await clock.advance(120_000)
    expect(edits.editStateOf('harbour')).toMatchObject({
      isRunning: false,
      problem: { text: 'Connect to your computer to edit images.', versionId: 'at dusk' },
    })
    service.connection = 'open'
    service.outcome = COMPLETED
    // 1 if the answers got lost, because the service stored the job, and 0 if the connection was
    // cut. Resuming must not change either count, as the phone never heard that the edit was
    // accepted.
    const jobCount = service.jobs.size
    edits.resumeEditWithUnknownOutcome('harbour')
    await clock.advance(5000)
    expect([edits.editStateOf('harbour').isRunning, service.jobs.size]).toEqual([false, jobCount])
    again()
    await clock.advance(5000)
    expect(edits.editStateOf('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_1' }] })
    expect([...service.jobs.keys()]).toEqual(['tarn_1'])
  },
)

test.each([
  ['Retry', () => edits.retryEdit('harbour')],
  ['the same edit', () => startEdit()],
])('if the computer was signed out during an edit, %s continues it after sign-in', async (_, again) => {
  startEdit()
  await clock.advance(1000)
  service.account = null
  await clock.advance(5000)
  again()
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({
    isRunning: false,
    problem: { text: 'Please sign in to Tarn on your computer first.' },
  })
  service.account = ''
  service.outcome = COMPLETED
  again()
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_1' }] })
  expect([...service.jobs.keys()]).toEqual(['tarn_1'])
})

test('if the computer has changed to another account during an edit, Retry starts it there', async () => {
  startEdit()
  await clock.advance(1000)
  // 'tarn_1' doesn't begin with 'work_', so polling the old job now gives 403. Retry sends the key
  // 'tarn_1' again, for which this account has no job yet.
  service.account = 'work_'
  service.outcome = COMPLETED
  await clock.advance(5000)
  expect(edits.editStateOf('harbour').problem).not.toBeNull()
  edits.retryEdit('harbour')
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'work_tarn_1' }] })
})

test('after a restart of the app, the same edit resumes its unfinished job, and starts a new one once that job is done', async () => {
  service.connection = 'answers get lost'
  startEdit()
  await clock.advance(1000)
  edits = new ImageEditRunner()
  service.connection = 'open'
  startEdit(undefined, 'green')
  await clock.advance(1000)
  expect([...service.jobs.keys()]).toEqual(['tarn_1', 'tarn_2'])
  // The green edit is still running in the previous runner, which would ignore another edit of the
  // same picture.
  edits = new ImageEditRunner()
  service.outcome = COMPLETED
  startEdit()
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_1' }] })
  startEdit()
  await clock.advance(5000)
  // The finished job's key isn't used again. The next id is 'tarn_3', because 'tarn_2' went to the
  // green edit.
  expect(edits.editStateOf('harbour').results).toMatchObject([{ jobId: 'tarn_1' }, { jobId: 'tarn_3' }])
  expect([...stored.values()].join()).not.toContain('red')
})

test('doesn’t start an edit when the phone wakes up if it fell asleep before the request was sent', async () => {
  service.connection = 'cut'
  startEdit()
  await clock.advance(1000)
  service.connection = 'open'
  // The connection is open again by now, so it isn't the network that keeps the job count at 0.
  clock.adjust(3_600_000)
  await clock.advance(10_000)
  expect([edits.editStateOf('harbour').isRunning, service.jobs.size]).toEqual([false, 0])
})

test.each([
  ['starts an edit even if loading the picture took 100 seconds', 0, 1],
  ["doesn't start an edit if the phone slept while the picture was loading", 3_600_000, 0],
])('%s', async (_, sleepMs, jobCount) => {
  startEdit(undefined, undefined, 100_000)
  await clock.advance(50_000)
  clock.adjust(sleepMs)
  // 50 and 51 seconds make 101, one more than the preparation takes, which leaves a second for the
  // request.
  await clock.advance(51_000)
  expect(service.jobs.size).toBe(jobCount)
})

test.each([
  [{ status: 'failed_terminal', errorMessage: 'The picture shows a stamp.' }, 'The picture shows a stamp.'],
  [{ status: 'completed', imageUrls: [] }, "Edit couldn't be started. Please try again."],
])('an edit that ends with %o fails, and Retry starts a new job', async (outcome, expectedProblem) => {
  service.outcome = outcome
  startEdit()
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({
    isRunning: false,
    problem: { text: expectedProblem },
    results: [],
  })
  edits.resumeEditWithUnknownOutcome('harbour')
  expect(edits.editStateOf('harbour').isRunning).toBe(false)
  service.outcome = COMPLETED
  edits.retryEdit('harbour')
  await clock.advance(5000)
  // 'tarn_2' proves that a new key was sent. A POST with 'tarn_1' would be answered with the
  // stored job that brought no picture.
  expect(edits.editStateOf('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_2' }] })
})
