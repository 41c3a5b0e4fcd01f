/*
 * Checks the polling of `QrCodeSignIn` without real time or a real computer. Each test queues the
 * computer's answers, calls `begin`, then advances a manual clock and looks at the state or the
 * recorded requests. Answers are used up in the order of the requests, so the first one always
 * belongs to `begin` and the later ones to polls or further calls of `begin`.
 */
import { expect, test } from 'vitest'
import { ManualClock, settle } from '@/tarn/testing/manualClock'
import { QrCodeSignIn } from './qrSignIn'

const CODE = 'data:image/png;base64,AAAA'

function createSignIn() {
  const clock = new ManualClock()
  const requests: string[] = []
  let connected = 0
  /** The next responses, in order. A string is thrown as an error. */
  const answers: (object | string)[] = []
  // Once the queue is empty, each request is answered with `pending`, so polling would go on
  // forever unless something stops it.
  const command = async (name: string, params: { force?: boolean }) => {
    requests.push(params.force ? `${name} anew` : name)
    const answer = answers.shift() ?? { status: 'pending' }
    if (typeof answer === 'string') throw new Error(answer)
    return answer
  }
  const signIn = new QrCodeSignIn({
    command: command as never,
    clock,
    service: { pluginId: 'douyin', name: 'Douyin' },
    onConnected: () => connected++,
  })
  const polls = () => requests.filter(name => name === 'apps.serviceQrPoll').length
  // `connected` is returned as a function, because destructuring a number would freeze it at 0.
  return { clock, requests, answers, signIn, polls, connected: () => connected }
}

test('polls until the code has been scanned, at the interval that the computer requests', async () => {
  const { clock, answers, signIn, polls, connected } = createSignIn()
  // The requested 1 second is raised to the minimum of 2, so the first poll comes at 2000 ms. The
  // 5 seconds are kept, which puts the second poll at 7000 ms.
  answers.push(
    { status: 'pending', qrImageDataUrl: CODE, retryAfterSeconds: 1 },
    { status: 'pending', retryAfterSeconds: 5 },
    { status: 'connected' },
  )
  await signIn.begin(false)
  expect(signIn.snapshot()).toMatchObject({ phase: 'pending', image: CODE })
  await clock.advance(1999)
  expect(polls()).toBe(0)
  await clock.advance(1)
  expect(polls()).toBe(1)
  await clock.advance(4999)
  expect(polls()).toBe(1)
  await clock.advance(1)
  expect(connected()).toBe(1)
  // After `connected` no timer may be left, so a further minute adds no poll.
  await clock.advance(60_000)
  expect(polls()).toBe(2)
})

test('fails after three failed polls in a row, and a successful poll resets the count', async () => {
  const { clock, answers, signIn } = createSignIn()
  const no = { status: 'failed' }
  // Polls run at 2, 5, 8, 10, 13 and 16 seconds. The first two fail, the third succeeds and resets
  // the count, and the last three fail. A thrown error counts like a `failed` status.
  answers.push({ status: 'pending' }, no, 'lost', { status: 'pending' }, no, no, 'The link is gone.')
  await signIn.begin(false)
  await clock.advance(2000 + 3000 + 3000 + 2000 + 3000)
  expect(signIn.snapshot().phase).toBe('pending')
  await clock.advance(3000)
  expect(signIn.snapshot()).toMatchObject({ phase: 'failed', message: 'The link is gone.' })
})

test('ignores responses to an earlier code, and responses after the end', async () => {
  const { clock, answers, requests, signIn, connected, polls } = createSignIn()
  answers.push({ status: 'connected' })
  const first = signIn.begin(false)
  // The second `begin` starts before the first has its answer, so the queued `connected` belongs
  // to an outdated request and must be dropped.
  await Promise.all([first, signIn.begin(true)])
  expect(connected()).toBe(0)
  expect(requests).toEqual(['apps.serviceQrBegin', 'apps.serviceQrBegin anew'])
  expect(signIn.snapshot().phase).toBe('pending')
  signIn.stop()
  await clock.advance(60_000)
  await settle()
  expect(polls()).toBe(0)
})

test('accepts only an inline image as the code, and reports that a code has expired', async () => {
  const { clock, answers, signIn } = createSignIn()
  answers.push(
    { status: 'pending', qrImageDataUrl: 'https://tracker.example/code.png' },
    { status: 'expired', message: 'Too late.' },
  )
  await signIn.begin(false)
  expect(signIn.snapshot().image).toBeNull()
  await clock.advance(2000)
  expect(signIn.snapshot()).toMatchObject({ phase: 'expired', message: 'Too late.' })
})
