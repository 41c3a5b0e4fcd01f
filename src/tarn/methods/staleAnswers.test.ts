// An answer to an agent that no longer waits for it: the user hears what really became of the question.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { QuestionCancelledError } from '../adapter/answerQuestion'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { pairedAdapter } from '../testing/pairedAdapter'

const conversationId = 'thread-nights'
const reply = { kind: 'answered', answers: { decision: ['accept'] } }

let desktop: DemoDesktop
let phone: TarnAdapter

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  phone = await pairedAdapter(desktop)
}, 60_000)

afterAll(async () => {
  phone.dispose()
  await desktop.close()
})

/** The id of a new approval that waits. */
async function createApproval(): Promise<string> {
  await phone.request('conversation.send', { conversationId, text: 'Please deploy' })
  return vi.waitFor(async () => {
    const thread = await desktop.thread(conversationId)
    const waiting = thread?.pendingInteractions.find(({ status }) => status === 'pending')
    return waiting?.requestId ?? expect.fail('Nothing is asked')
  }, 8000)
}

const answerApproval = (id: string) =>
  phone.request('session.answerQuestion', { conversationId, requestId: `approval:${id}`, reply })

test('of work that was stopped nobody is said to have answered', async () => {
  const id = await createApproval()
  await desktop.restart()
  await expect(answerApproval(id)).rejects.toThrow(QuestionCancelledError)
})

test('somebody else was quicker', async () => {
  const id = await createApproval()
  await answerApproval(id)
  await expect(answerApproval(id)).rejects.not.toThrow(QuestionCancelledError)
})
