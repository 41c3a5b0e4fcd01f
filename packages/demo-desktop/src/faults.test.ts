import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { startDemoDesktop } from './startDemoDesktop.ts'
import { TestPhone } from './testing/phone.ts'

const threadId = 'thread-tests'

test('in its own process it drops, stalls, cuts, repeats and restarts, and still has every message once', async () => {
  const seed = Math.floor(Math.random() * 1e9)
  const desktop = await startDemoDesktop({ ownProcess: true, speed: 1000 })
  try {
    let phone = await TestPhone.pair(desktop)
    const { bearer } = phone
    await desktop.startFaults({ seed, oneIn: 3, upToMs: 5 })

    /** Sends a command under the same id until it is answered, over as many links as that takes. */
    async function insist(command: object): Promise<void> {
      for (;;) {
        try {
          if (!phone.open) phone = await TestPhone.connect(desktop.origin, bearer)
          const exit = await phone.exitOf('orchestration.dispatchCommand', command)
          if (exit._tag === 'Success') return
        } catch {
          await new Promise(resolve => setImmediate(resolve))
        }
      }
    }
    const texts = Array.from({ length: 40 }, (_, index) => `message ${index}`)
    for (const text of texts) {
      const message = { messageId: randomUUID(), role: 'user', text, attachments: [] }
      await insist({ type: 'thread.turn.start', commandId: randomUUID(), threadId, message })
    }

    await desktop.behave()
    const counts = await Promise.all(texts.map(text => desktop.countMessages(text)))
    expect(counts, `seed ${seed}`).toEqual(texts.map(() => 1))
  } finally {
    await desktop.close()
  }
})

test('it refuses what it is told to refuse, and says nothing while it is stalled', async () => {
  const desktop = await startDemoDesktop()
  const phone = await TestPhone.pair(desktop)
  const refusal = { code: 'BUSY', retryable: true, retryAfterMs: 40 }
  await desktop.refuse('git.status', 'Not now.', refusal, 1)
  const status = () => phone.exitOf('git.status', { cwd: '/home/demo/logbook' })
  expect((await status()).cause.error).toEqual({ message: 'Not now.', ...refusal })
  expect((await status())._tag).toBe('Success')

  let answered = 0
  const ask = () => phone.request('server.getConfig').then(() => answered++)
  // As many turns of the event loop as an answer takes several times over.
  const someTurns = async () => {
    for (let turn = 0; turn < 100; turn++) await new Promise(resolve => setImmediate(resolve))
  }
  const first = ask()
  await someTurns()
  expect(answered).toBe(1)
  await desktop.stall()
  const second = ask()
  await someTurns()
  expect(answered).toBe(1)
  await desktop.resume()
  await Promise.all([first, second])
  await desktop.close()
})
