import { expect, test } from 'vitest'
import { ManualClock, settle } from '@/tarn/testing/manualClock'
import { QrCodeSignIn } from './qrSignIn'

const CODE = 'data:image/png;base64,AAAA'

function createSignIn() {
  const clock = new ManualClock()
  const asked: string[] = []
  let connected = 0
  /** The next answers, in order; a text is a failure. */
  const answers: (object | string)[] = []
  const command = async (name: string, params: { force?: boolean }) => {
    asked.push(params.force ? `${name} anew` : name)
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
  const polls = () => asked.filter(name => name === 'apps.serviceQrPoll').length
  return { clock, asked, answers, signIn, polls, connected: () => connected }
}

test('the computer is asked until the code was scanned, as often as it wants', async () => {
  const { clock, answers, signIn, polls, connected } = createSignIn()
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
  await clock.advance(60_000)
  expect(polls()).toBe(2)
})

test('three failures in a row end it; an answer in between forgives them', async () => {
  const { clock, answers, signIn } = createSignIn()
  const no = { status: 'failed' }
  answers.push({ status: 'pending' }, no, 'lost', { status: 'pending' }, no, no, 'The link is gone.')
  await signIn.begin(false)
  await clock.advance(2000 + 3000 + 3000 + 2000 + 3000)
  expect(signIn.snapshot().phase).toBe('pending')
  await clock.advance(3000)
  expect(signIn.snapshot()).toMatchObject({ phase: 'failed', message: 'The link is gone.' })
})

test('an answer to an earlier code, or after the end, means nothing', async () => {
  const { clock, answers, asked, signIn, connected, polls } = createSignIn()
  answers.push({ status: 'connected' })
  const first = signIn.begin(false)
  await Promise.all([first, signIn.begin(true)])
  expect(connected()).toBe(0)
  expect(asked).toEqual(['apps.serviceQrBegin', 'apps.serviceQrBegin anew'])
  expect(signIn.snapshot().phase).toBe('pending')
  signIn.stop()
  await clock.advance(60_000)
  await settle()
  expect(polls()).toBe(0)
})

test('a code is a picture or nothing, and one that has expired says so', async () => {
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
