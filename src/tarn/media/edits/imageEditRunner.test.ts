import { beforeEach, expect, test, vi } from 'vitest'
import { ComputerStores } from '../../computerStore'
import { ManualClock } from '../../testing/manualClock'
import { createMapStore } from '../../testing/outgoingPhone'
import type { MediaClient } from '../mediaClient'
import { createImageEditTask } from './createImageEditTask'
import { IdempotencyKeys } from './idempotencyKeys'
import { ImageEditRunner } from './imageEditRunner'

/** A media service that does each job once for each key, behind a line that may be cut. */
class FakeMediaService {
  readonly jobs = new Map<string, Record<string, unknown>>()
  connection: 'open' | 'cut' | 'answers get lost' = 'open'
  outcome: Record<string, unknown> | null = null

  readonly fetch = async (url: string, { method, body }: RequestInit) => {
    if (this.connection === 'cut') throw new TypeError('Network request failed')
    const [, id] = /jobs\/(.+)$/.exec(url) ?? []
    const key = method === 'POST' ? String(JSON.parse(String(body)).idempotencyKey) : (id ?? '')
    const job = { jobId: key, status: 'running', ...this.jobs.get(key), ...(id && this.outcome) }
    this.jobs.set(key, job)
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

function startEdit(onStarted = () => {}, wish = 'red'): void {
  const phone = { clock, newId: () => `tarn_${++ids}`, fetch: service.fetch as never }
  const client: MediaClient = { origin: 'http://computer', bearer: 'key', phone }
  const prepare = async () => ({ prompt: 'A red lighthouse', modelId: 'brush' })
  const keys = new IdempotencyKeys(new ComputerStores(createMapStore(stored)).of('home'), phone)
  edits.startEdit('harbour', createImageEditTask({ description: wish, client, keys, prepare, onStarted }))
}

test('a picture is changed while nobody looks, and is there once', async () => {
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
    news: 'tarn_1',
  })
  expect(onStarted).toHaveBeenCalledOnce()
  edits.markEditResultSeen('harbour')
  edits.retryEdit('harbour')
  edits.resumeEditWithUnknownOutcome('harbour')
  expect(edits.editStateOf('harbour')).toMatchObject({ isRunning: false, news: null })
})

test.each([
  ['answers get lost', 'Retry', () => edits.retryEdit('harbour')],
  ['cut', 'Retry', () => edits.retryEdit('harbour')],
  ['answers get lost', 'the same wish', () => startEdit()],
] as const)(
  'after a long loss (%s) nothing begins by itself, and %s pays for no second picture',
  async (line, _how, again) => {
    service.connection = line
    startEdit()
    await clock.advance(120_000)
    expect(edits.editStateOf('harbour')).toMatchObject({
      isRunning: false,
      problem: 'Connect to your computer to edit images.',
    })
    service.connection = 'open'
    service.outcome = COMPLETED
    const known = service.jobs.size
    edits.resumeEditWithUnknownOutcome('harbour')
    await clock.advance(5000)
    expect([edits.editStateOf('harbour').isRunning, service.jobs.size]).toEqual([false, known])
    again()
    await clock.advance(5000)
    expect(edits.editStateOf('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_1' }] })
    expect([...service.jobs.keys()]).toEqual(['tarn_1'])
  },
)

test('the same wish after a new start of the app pays for no second picture, and for one once that is known', async () => {
  service.connection = 'answers get lost'
  startEdit()
  await clock.advance(1000)
  edits = new ImageEditRunner()
  service.connection = 'open'
  startEdit(undefined, 'green')
  await clock.advance(1000)
  expect([...service.jobs.keys()]).toEqual(['tarn_1', 'tarn_2'])
  edits = new ImageEditRunner()
  service.outcome = COMPLETED
  startEdit()
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_1' }] })
  startEdit()
  await clock.advance(5000)
  expect(edits.editStateOf('harbour').results).toMatchObject([{ jobId: 'tarn_1' }, { jobId: 'tarn_3' }])
  expect([...stored.values()].join()).not.toContain('red')
})

test('a phone that slept on the way to the service begins nothing when it wakes', async () => {
  service.connection = 'cut'
  startEdit()
  await clock.advance(1000)
  service.connection = 'open'
  clock.adjust(3_600_000)
  await clock.advance(10_000)
  expect([edits.editStateOf('harbour').isRunning, service.jobs.size]).toEqual([false, 0])
})

test.each([
  [{ status: 'failed_terminal', errorMessage: 'The picture shows a stamp.' }, 'The picture shows a stamp.'],
  [{ status: 'completed', imageUrls: [] }, "Edit couldn't be started. Please try again."],
])('an edit that ends with %o has failed, and Retry asks for a new one', async (outcome, words) => {
  service.outcome = outcome
  startEdit()
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({ isRunning: false, problem: words, results: [] })
  edits.resumeEditWithUnknownOutcome('harbour')
  expect(edits.editStateOf('harbour').isRunning).toBe(false)
  service.outcome = COMPLETED
  edits.retryEdit('harbour')
  await clock.advance(5000)
  expect(edits.editStateOf('harbour')).toMatchObject({ problem: null, results: [{ jobId: 'tarn_2' }] })
})
