// Processing a streamed word must not take longer in a long chat than in a short one. It may only take a small part of
// the time for processing the complete chat.
import { ConversationBuilder } from '@/tarn/conversation/buildConversation'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import type { Thread, ThreadActivity, ThreadMessage } from '@/tarn/live/projectAndThreadRecords'
import { AGENT_REPORTS } from '@/tarn/testing/agentReports'
import { sampleActivity, sampleMessage, sampleThread } from '@/tarn/testing/sampleThreads'
import { compareSpeed } from './compareSpeed'

/**
 * Generates chats from sample tool calls and times three things: reading every turn, reading only
 * the last three, and receiving another word of the last reply. Both kinds of reading start with a
 * new builder and copied records on each call, while receiving a word keeps one builder that
 * already knows the chat. The long chat is shared by all comparisons, so no measured function may
 * change it. The fixed start time makes the input independent of the clock.
 */
const START = Date.UTC(2026, 0, 5, 9)
const CALLS: readonly (readonly object[])[] = Object.values(AGENT_REPORTS)
const REPLY = `I changed the greeting in \`src/greet.ts\` and ran the tests.\n\n- It now says hello\n- See /Users/me/shop/notes/plan.md\n\n`

/** The agent is still writing its reply in the last turn. */
function createChat(turns: number): Thread {
  const messages: ThreadMessage[] = []
  const activities: ThreadActivity[] = []
  let now = START
  for (let turn = 0; turn < turns; turn++) {
    const turnId = `turn-${turn}`
    // Messages and activities share this clock, so each record is two seconds later than the one
    // before it, whichever list it goes to.
    const next = () => {
      now += 2000
      return new Date(now).toISOString()
    }
    const addMessage = (fields: Partial<ThreadMessage>) => {
      // Read once, because each call of next moves the clock and updatedAt would otherwise be
      // later than createdAt.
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
    const addActivity = (kind: string, payload: object) =>
      activities.push(
        sampleActivity({ id: `${turnId}-${activities.length}`, kind, payload, turnId, createdAt: next() }),
      )
    addMessage({ role: 'user', text: 'Please say hello in the shop' })
    addActivity('turn.started', { provider: 'codex' })
    addMessage({ text: 'Let me look at the greeting first.' })
    for (let call = 0; call < 8; call++)
      for (const payload of CALLS[(turn + call) % CALLS.length] ?? []) {
        const data = 'data' in payload ? payload.data : {}
        // All reports of one call get the same toolCallId, such as turn-3-5, in place of any id in
        // the sample. The samples are reused in many turns, so their own ids couldn't tell the
        // calls apart.
        addActivity('tool.updated', {
          ...payload,
          data: { ...(data as object), toolCallId: `${turnId}-${call}` },
        })
      }
    const isLast = turn === turns - 1
    // The last reply is still streaming and its turn gets no completion, which must agree with the
    // running state set below.
    addMessage({ text: REPLY.repeat(isLast ? 10 : 4), streaming: isLast })
    if (!isLast) addActivity('turn.completed', { usage: { inputTokens: 900, outputTokens: 80 } })
  }
  const latestTurn = {
    turnId: `turn-${turns - 1}`,
    state: 'running',
    requestedAt: new Date(now).toISOString(),
  }
  const session = { status: 'running', activeTurnId: latestTurn.turnId }
  return sampleThread({ messages, activities, latestTurn, session })
}

/**
 * Copies all messages and activities. They are new objects then, as after loading the chat, so no cached results apply
 * to them.
 */
function copyThread(thread: Thread): Thread {
  const messages = thread.messages?.map(message => ({ ...message }))
  const activities = thread.activities?.map(activity => ({ ...activity }))
  return { ...thread, messages, activities }
}

function readItems(turns: readonly Turn[]): void {
  for (const turn of turns) if (!turn.items) throw new Error('A turn is empty.')
}

function readAllTurns(thread: Thread): () => void {
  return () => readItems(new ConversationBuilder().build(copyThread(thread), START).turns)
}

function readLastTurns(thread: Thread): () => void {
  // Copying and building cover the whole chat here too. Only the reading differs, 3 turns instead
  // of 200, so a limit of 0.1 can be met only if most work waits until items are read.
  return () => readItems(new ConversationBuilder().build(copyThread(thread), START).turns.slice(-3))
}

function receiveWord(thread: Thread): () => void {
  const builder = new ConversationBuilder()
  // The first build happens before the timing, so the calls measure only what a further word
  // costs.
  builder.build(thread, START)
  let wordCount = 0
  return () => {
    const messages = thread.messages?.slice() ?? []
    const reply = messages.pop()
    // Each call starts from the original reply and adds 1 to 39 words, or none on every 40th call,
    // so the text doesn't keep growing during the measurement. Only this message is a new object.
    if (reply) messages.push({ ...reply, text: `${reply.text}${'word '.repeat(++wordCount % 40)}` })
    builder.build({ ...thread, messages }, START)
  }
}

const longChat = createChat(200)
compareSpeed(
  'opening a chat of 200 turns at its end, against reading it whole',
  readAllTurns(longChat),
  readLastTurns(longChat),
  {
    maxRatio: 0.1,
  },
)
compareSpeed(
  'a word in a chat of 200 turns, against reading the chat',
  readAllTurns(longChat),
  receiveWord(longChat),
  {
    maxRatio: 0.05,
  },
)
// The long chat has ten times the turns, but its last reply is equally long. Work in proportion to
// the chat would push the ratio toward 10.
compareSpeed(
  'a word in a chat of 200 turns, against one in 20',
  receiveWord(createChat(20)),
  receiveWord(longChat),
  {
    maxRatio: 1.33,
  },
)
