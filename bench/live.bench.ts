// Adding a streamed word to the phone's copy of a chat must not take longer in a long chat than in a short one.

import { OpenThread } from '../src/tarn/live/openThread'
import type { Thread, ThreadEvent } from '../src/tarn/live/projectAndThreadRecords'
import { SyncStatusTracker } from '../src/tarn/live/syncStatusTracker'
import { compareSpeed } from './compareSpeed'

const TIME = '2026-01-02T03:04:05.000Z'
const STEPS_PER_TURN = 20

/**
 * Each turn has two messages and 20 steps, so 20 turns make 40 messages and 400 steps, and 200
 * turns make 400 and 4000.
 */
function createChat(turns: number): Thread {
  const numbers = Array.from({ length: turns }, (_, turn) => turn)
  const message = (id: string, role: string) => ({
    id,
    role,
    text: `What ${id} says, in some twenty words, so that it is worth comparing with what it said before.`,
    attachments: [],
    turnId: null,
    streaming: false,
    createdAt: TIME,
    updatedAt: TIME,
  })
  return {
    id: 'chat',
    projectId: 'project',
    title: 'A chat',
    modelSelection: { provider: 'codex', model: 'default' },
    runtimeMode: 'auto',
    createdAt: TIME,
    updatedAt: TIME,
    session: { status: 'running', activeTurnId: 'turn' },
    messages: numbers.flatMap(turn => [
      message(`question-${turn}`, 'user'),
      message(`answer-${turn}`, 'assistant'),
    ]),
    activities: numbers.flatMap(turn =>
      Array.from({ length: STEPS_PER_TURN }, (_, step) => ({
        id: `step-${turn}-${step}`,
        kind: 'tool.completed',
        summary: 'Read a file',
        payload: { itemType: 'command_execution', data: { command: `cat src/file-${step}.ts`, exitCode: 0 } },
        turnId: `turn-${turn}`,
        createdAt: TIME,
      })),
    ),
  }
}

/** Returns a function that passes items of the chat's stream to its copy on the phone. */
function openChat(turns: number): (...items: unknown[]) => void {
  // Replaced as soon as the chat opens its stream. Values pushed before that would be dropped.
  let receive = (_items: readonly unknown[]) => {}
  const link = {
    isComputerUnresponsive: false,
    retryPausedStreams() {},
    // Never settles, so the chat's content comes from the pushed items alone.
    request: () => new Promise<unknown>(() => {}),
    stream(_tag: string, _payload: unknown, onValues: (items: readonly unknown[]) => void) {
      receive = onValues
      return () => {}
    },
  }
  // Time stands still and no timer ever fires, so no delayed work can run during a measurement.
  const clock = { now: () => 0, after: () => () => {}, every: () => () => {} }
  // Must come before the first push, because watching is what makes the chat subscribe and sets
  // `receive`.
  new OpenThread('chat', link, clock, new SyncStatusTracker(), new Set(), () => {}).watch(() => {})
  const push = (...items: unknown[]) => receive(items)
  // The snapshot goes first, since the events that follow are changes to the chat it contains.
  push({ kind: 'snapshot', snapshot: { thread: createChat(turns) } })
  return push
}

/**
 * Every run sends the same message id, which isn't among those of `createChat`. The words
 * therefore all belong to one streamed message.
 */
const word: ThreadEvent = {
  type: 'thread.message-sent',
  payload: { messageId: 'streamed', role: 'assistant', text: ' word', streaming: true },
}
const step = (id: string): ThreadEvent => ({
  type: 'thread.activity-appended',
  payload: { activity: { id, kind: 'tool.started', summary: 'Reads a file', createdAt: TIME } },
})
const toStreamItem = (event: ThreadEvent) => ({ kind: 'event', event })

const shortChat = openChat(20)
const longChat = openChat(200)
// The long chat has ten times the content. If a word cost time in proportion to that, the ratio
// would be near 10, far above 1.33.
compareSpeed(
  'a streamed word, 200 turns to 20',
  () => shortChat(toStreamItem(word)),
  () => longChat(toStreamItem(word)),
  { maxRatio: 1.33 },
)
// The id is the same in every run, so after the first run this measures a step whose id was
// already sent.
compareSpeed(
  'a step of the agent, 200 turns to 20',
  () => shortChat(toStreamItem(step('again'))),
  () => longChat(toStreamItem(step('again'))),
  { maxRatio: 3 },
)

// After a reconnect, the desktop may send all missed events again.
let replays = 0
/**
 * Created once, with a different id for each step. The baseline parses the JSON of these same
 * events, so both sides handle equal amounts.
 */
const missedEvents = Array.from({ length: 1000 }, (_, index) => step(`replayed-${index}`))
const text = JSON.stringify(missedEvents)
compareSpeed(
  'a thousand missed steps, to parsing their JSON',
  () => JSON.parse(text),
  () => {
    // The chats take turns, starting with the long one. From the third run on, each receives
    // events that it was already sent, as after a reconnect.
    const push = replays++ % 2 ? shortChat : longChat
    push({ kind: 'replay', events: missedEvents })
  },
  { maxRatio: 1 },
)
