// Over a slow network, while a long chat comes, nothing else does.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { systemClock } from '../clock'
import { buildConversation } from '../conversation/buildConversation'
import { nodeNetwork } from '../testing/nodeNetwork'
import { pairedAdapter } from '../testing/pairedAdapter'
import { slowed } from '../testing/slowNetwork'
import type { TarnAdapter } from './tarnAdapter'

const MEGABIT = 1_000_000
const TURNS = 900
/**
 * Covers both the answer to the phone and the arrival of the new turn at the desktop.
 */
const SOON_MS = 3000

let desktop: DemoDesktop
let phone: TarnAdapter

beforeEach(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  phone = await pairedAdapter(desktop, { network: slowed(nodeNetwork(systemClock), MEGABIT) })
})

afterEach(async () => {
  phone.dispose()
  await desktop.close()
})

test('in a long chat whose work has failed, “Retry” is taken up at the first tap, each time', async () => {
  const id = await desktop.addHistory(TURNS)
  // Guards the premise of the test: with a small chat, the slow network would hardly delay
  // anything and the test would prove nothing.
  expect(JSON.stringify(await desktop.thread(id)).length).toBeGreaterThan(2_000_000)
  await phone.openWatch(id)
  /** As the chat stands on screen. */
  const shown = () => {
    const thread = phone.live.cached(id)
    return thread && buildConversation(thread, Date.now())
  }
  // Looks only when the watch reports something, not at once. It has no time limit of its own, so
  // a state that never comes ends in the timeout of the test.
  const untilShown = async (isSo: (chat: NonNullable<ReturnType<typeof shown>>) => boolean) => {
    const look = () => {
      const chat = shown()
      return chat !== null && isSo(chat)
    }
    await new Promise<void>(resolve => {
      // The callback uses `stop`, so `watch` must have returned before a report that fulfils the
      // condition comes in.
      const stop = phone.live.watch(id, () => {
        if (!look()) return
        stop()
        resolve()
      })
    })
  }
  await untilShown(() => true)
  await phone.request('conversation.send', { conversationId: id, text: 'fail' })
  // The second round retries the failure that the first retry has led to.
  for (const tap of [1, 2]) {
    await untilShown(
      ({ busy, turns }) => !busy && turns.at(-1)?.items.some(({ type }) => type === 'outcome') === true,
    )
    const last = shown()?.turns.at(-1)
    const turnId = last?.items.find(item => item.type === 'outcome')?.turnId
    const tappedAt = Date.now()
    // Not awaited yet, so that the wait for the answer and the wait for the desktop run side by
    // side.
    const answered = phone.request('session.retry', {
      conversationId: id,
      turnId,
      lastShown: last?.id,
      how: 'resend',
    })
    // The message sent above accounts for the first `thread.turn.start`, so tap 1 waits for the
    // second and tap 2 for the third.
    await Promise.all([answered, desktop.untilReceived('thread.turn.start', tap + 1)])
    expect(Date.now() - tappedAt).toBeLessThan(SOON_MS)
  }
}, 120_000)
