// The user answers an agent that no longer waits for the answer. The error must say what really happened to the
// question.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { QuestionCancelledError } from '../adapter/answerQuestion'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { pairedAdapter } from '../testing/pairedAdapter'

const conversationId = 'thread-nights'
const reply = { kind: 'answered', answers: { decision: ['accept'] } }

/**
 * Shared by both tests, so the second one runs on the desktop that the first has restarted.
 */
let desktop: DemoDesktop
let phone: TarnAdapter

// The desktop has to run before the phone can be paired with it.
beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  phone = await pairedAdapter(desktop)
}, 60_000)

afterAll(async () => {
  phone.dispose()
  await desktop.close()
})

/** Returns the id of a new pending approval. */
async function createApproval(): Promise<string> {
  await phone.request('conversation.send', { conversationId, text: 'Please deploy' })
  // `expect.fail` throws, which makes `waitFor` try again until an approval is pending or 8
  // seconds have passed.
  return vi.waitFor(async () => {
    const thread = await desktop.thread(conversationId)
    const waiting = thread?.pendingInteractions.find(({ status }) => status === 'pending')
    return waiting?.requestId ?? expect.fail('Nothing is asked')
  }, 8000)
}

/**
 * The phone's id for the question is the desktop's with a prefix: 'x' becomes 'approval:x'.
 */
const answerApproval = (id: string) =>
  phone.request('session.answerQuestion', { conversationId, requestId: `approval:${id}`, reply })

test("reports a cancelled question if the agent's work was stopped", async () => {
  const id = await createApproval()
  // The restart must come while the approval is pending and before the answer is sent.
  await desktop.restart()
  await expect(answerApproval(id)).rejects.toThrow(QuestionCancelledError)
})

test("doesn't report a cancelled question if it has already been answered", async () => {
  const id = await createApproval()
  await answerApproval(id)
  // The second answer must still be rejected, only with another error; if it succeeded, the test
  // would fail.
  await expect(answerApproval(id)).rejects.not.toThrow(QuestionCancelledError)
})
