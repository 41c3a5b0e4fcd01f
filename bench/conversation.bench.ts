// A word that an agent writes must cost the same in a long chat as in a short one, and next to nothing beside
// reading the chat for the first time.
import { ConversationBuilder } from '@/tarn/conversation/buildConversation'
import type { Turn } from '@/tarn/conversation/types'
import type { Thread, ThreadActivity, ThreadMessage } from '@/tarn/live/records'
import { AGENT_REPORTS } from '@/tarn/testing/agentReports'
import { sampleActivity, sampleMessage, sampleThread } from '@/tarn/testing/sampleThreads'
import { compare } from './measure'

const START = Date.UTC(2026, 0, 5, 9)
const CALLS: readonly (readonly object[])[] = Object.values(AGENT_REPORTS)
const REPLY = `I changed the greeting in \`src/greet.ts\` and ran the tests.\n\n- It now says hello\n- See /Users/me/shop/notes/plan.md\n\n`

/** The last turn is still being answered. */
function chatOf(turns: number): Thread {
  const messages: ThreadMessage[] = []
  const activities: ThreadActivity[] = []
  let now = START
  for (let turn = 0; turn < turns; turn++) {
    const turnId = `turn-${turn}`
    const next = () => {
      now += 2000
      return new Date(now).toISOString()
    }
    const say = (fields: Partial<ThreadMessage>) => {
      const createdAt = next()
      messages.push(
        sampleMessage({
          id: `${turnId}-${messages.length}`,
          turnId,
          createdAt,
          updatedAt: createdAt,
          ...fields,
        }),
      )
    }
    const report = (kind: string, payload: object) =>
      activities.push(
        sampleActivity({ id: `${turnId}-${activities.length}`, kind, payload, turnId, createdAt: next() }),
      )
    say({ role: 'user', text: 'Please say hello in the shop' })
    report('turn.started', { provider: 'codex' })
    say({ text: 'Let me look at the greeting first.' })
    for (let call = 0; call < 8; call++)
      for (const payload of CALLS[(turn + call) % CALLS.length] ?? []) {
        const data = 'data' in payload ? payload.data : {}
        report('tool.updated', { ...payload, data: { ...(data as object), toolCallId: `${turnId}-${call}` } })
      }
    const isLast = turn === turns - 1
    say({ text: REPLY.repeat(isLast ? 10 : 4), streaming: isLast })
    if (!isLast) report('turn.completed', { usage: { inputTokens: 900, outputTokens: 80 } })
  }
  const latestTurn = {
    turnId: `turn-${turns - 1}`,
    state: 'running',
    requestedAt: new Date(now).toISOString(),
  }
  const session = { status: 'running', activeTurnId: latestTurn.turnId }
  return sampleThread({ messages, activities, latestTurn, session })
}

/** As if it had just come over the link: nothing in it was ever seen. */
function unseen(thread: Thread): Thread {
  const messages = thread.messages?.map(message => ({ ...message }))
  const activities = thread.activities?.map(activity => ({ ...activity }))
  return { ...thread, messages, activities }
}

function look(turns: readonly Turn[]): void {
  for (const turn of turns) if (!turn.items) throw new Error('A turn is empty.')
}

function readWhole(thread: Thread): () => void {
  return () => look(new ConversationBuilder().build(unseen(thread), START).turns)
}

function readEnd(thread: Thread): () => void {
  return () => look(new ConversationBuilder().build(unseen(thread), START).turns.slice(-3))
}

function hearWord(thread: Thread): () => void {
  const builder = new ConversationBuilder()
  builder.build(thread, START)
  let words = 0
  return () => {
    const messages = thread.messages?.slice() ?? []
    const reply = messages.pop()
    if (reply) messages.push({ ...reply, text: `${reply.text}${'word '.repeat(++words % 40)}` })
    builder.build({ ...thread, messages }, START)
  }
}

const long = chatOf(200)
compare('opening a chat of 200 turns at its end, against reading it whole', readWhole(long), readEnd(long), {
  atMost: 0.1,
})
compare('a word in a chat of 200 turns, against reading the chat', readWhole(long), hearWord(long), {
  atMost: 0.05,
})
compare('a word in a chat of 200 turns, against one in 20', hearWord(chatOf(20)), hearWord(long), {
  atMost: 1.33,
})
