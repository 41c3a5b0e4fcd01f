/*
 * Checks `ImageEdits` against a fake service whose line can fail before or after a job is
 * recorded. `change` asks for an edit of the picture 'harbour', time passes only through `clock`,
 * and the tests read both the picture's state and the jobs that the service has recorded. Since a
 * job's id is its idempotency key, an unexpected second key means a second picture to pay for.
 * What `stored` holds outlives a new `ImageEdits`, as it would a new start of the app.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ComputerMemory } from '../../computerMemory'
import { ManualClock } from '../../testing/manualClock'
import { storeIn } from '../../testing/outgoingPhone'
import type { MediaClient } from '../mediaClient'
import { EditKeys } from './editKeys'
import { ImageEdits } from './imageEdits'
import { serviceEdit } from './serviceEdit'

/** A media service that does each job once for each key, behind a line that may be cut. */
class Service {
  readonly jobs = new Map<string, Record<string, unknown>>()
  line: 'open' | 'cut' | 'answers get lost' = 'open'
  outcome: Record<string, unknown> | null = null

  readonly fetch = async (url: string, { method, body }: RequestInit) => {
    if (this.line === 'cut') throw new TypeError('Network request failed')
    const [, id] = /jobs\/(.+)$/.exec(url) ?? []
    const key = method === 'POST' ? String(JSON.parse(String(body)).idempotencyKey) : (id ?? '')
    // A request that names a job in its URL takes on `outcome`, and the result is stored. A POST
    // ignores `outcome` but returns what is already stored for its key, so a finished job stays
    // finished.
    const job = { jobId: key, status: 'running', ...this.jobs.get(key), ...(id && this.outcome) }
    this.jobs.set(key, job)
    // The job is already recorded here, unlike with a cut line, which fails before `jobs` is
    // touched.
    if (this.line === 'answers get lost') throw new TypeError('Network request failed')
    return new Response(JSON.stringify(job))
  }
}

const MADE = { status: 'completed', imageUrls: ['http://computer/api/tarn/media/assets/a/0'] }

let clock: ManualClock
let service: Service
let edits: ImageEdits
let ids: number
let stored: Map<string, string>

beforeEach(() => {
  ids = 0
  stored = new Map()
  clock = new ManualClock()
  service = new Service()
  edits = new ImageEdits()
})

function change(onStarted = () => {}, wish = 'red'): void {
  const phone = { clock, newId: () => `tarn_${++ids}`, fetch: service.fetch as never }
  const client: MediaClient = { origin: 'http://computer', bearer: 'key', phone }
  // The prompt doesn't depend on `wish`, so 'red' and 'green' differ for the keys by the wish
  // alone.
  const prepare = async () => ({ prompt: 'A red lighthouse', modelId: 'brush' })
  const keys = new EditKeys(new ComputerMemory(storeIn(stored)).of('home'), phone)
  edits.start('harbour', serviceEdit({ wish, client, keys, prepare, onStarted }))
}

test('a picture is changed while nobody looks, and is there once', async () => {
  const onStarted = vi.fn()
  change(onStarted)
  await clock.advance(5000)
  expect(edits.of('harbour')).toMatchObject({ isRunning: true, results: [] })
  service.outcome = MADE
  await clock.advance(2000)
  expect(edits.of('harbour')).toMatchObject({
    isRunning: false,
    problem: null,
    results: [{ jobId: 'tarn_1' }],
    news: 'tarn_1',
  })
  expect(onStarted).toHaveBeenCalledOnce()
  edits.noteSeen('harbour')
  // Success removed the edit from `last`, so there is nothing to repeat, and the picture isn't
  // among the unsure ones that `lookAgain` considers.
  edits.retry('harbour')
  edits.lookAgain('harbour')
  expect(edits.of('harbour')).toMatchObject({ isRunning: false, news: null })
})

test.each([
  ['answers get lost', 'Retry', () => edits.retry('harbour')],
  ['cut', 'Retry', () => edits.retry('harbour')],
  ['answers get lost', 'the same wish', () => change()],
] as const)(
  'after a long loss (%s) nothing begins by itself, and %s pays for no second picture',
  async (line, _how, again) => {
    service.line = line
    change()
    await clock.advance(120_000)
    expect(edits.of('harbour')).toMatchObject({
      isRunning: false,
      problem: 'Connect to your computer to edit images.',
    })
    service.line = 'open'
    service.outcome = MADE
    // 0 after a cut line and 1 after lost answers. In neither case did the phone learn that the
    // job had begun, so `lookAgain` must leave it to the user.
    const known = service.jobs.size
    edits.lookAgain('harbour')
    await clock.advance(5000)
    expect([edits.of('harbour').isRunning, service.jobs.size]).toEqual([false, known])
    again()
    await clock.advance(5000)
    expect(edits.of('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_1' }] })
    expect([...service.jobs.keys()]).toEqual(['tarn_1'])
  },
)

test('the same wish after a new start of the app pays for no second picture, and for one once that is known', async () => {
  service.line = 'answers get lost'
  change()
  await clock.advance(1000)
  edits = new ImageEdits()
  service.line = 'open'
  change(undefined, 'green')
  await clock.advance(1000)
  expect([...service.jobs.keys()]).toEqual(['tarn_1', 'tarn_2'])
  // Needed because the green edit still runs in the old object, where `start` returns early for a
  // picture that is being changed. The red edit's key has to come from `stored`.
  edits = new ImageEdits()
  service.outcome = MADE
  change()
  await clock.advance(5000)
  expect(edits.of('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_1' }] })
  change()
  await clock.advance(5000)
  expect(edits.of('harbour').results).toMatchObject([{ jobId: 'tarn_1' }, { jobId: 'tarn_3' }])
  // The wish itself must not be readable in what the phone keeps.
  expect([...stored.values()].join()).not.toContain('red')
})

test('a phone that slept on the way to the service begins nothing when it wakes', async () => {
  service.line = 'cut'
  change()
  await clock.advance(1000)
  service.line = 'open'
  // The clock jumps an hour ahead while the request is still unsent. The ten seconds after it give
  // a late attempt time to show up in `jobs`.
  clock.correct(3_600_000)
  await clock.advance(10_000)
  expect([edits.of('harbour').isRunning, service.jobs.size]).toEqual([false, 0])
})

test.each([
  [{ status: 'failed_terminal', errorMessage: 'The picture shows a stamp.' }, 'The picture shows a stamp.'],
  [{ status: 'completed', imageUrls: [] }, "Edit couldn't be started. Please try again."],
])('an edit that ends with %o has failed, and Retry asks for a new one', async (outcome, words) => {
  service.outcome = outcome
  change()
  await clock.advance(5000)
  expect(edits.of('harbour')).toMatchObject({ isRunning: false, problem: words, results: [] })
  // The service has given its answer, so there is no open question to look into. `isRunning` can
  // be checked without advancing the clock, because `start` sets it synchronously.
  edits.lookAgain('harbour')
  expect(edits.of('harbour').isRunning).toBe(false)
  service.outcome = MADE
  edits.retry('harbour')
  await clock.advance(5000)
  // The failed attempt used 'tarn_1', so 'tarn_2' shows that Retry asked under a new key. The
  // failed attempt also left no entry in `results`.
  expect(edits.of('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_2' }] })
})
