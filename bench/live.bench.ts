// A word that streams into a long chat must cost the phone's live record no more than one in a short chat.
import { OpenThread } from '../src/tarn/live/openThread'
import type { Thread, ThreadEvent } from '../src/tarn/live/records'
import { Told } from '../src/tarn/live/told'
import { compare } from './measure'

const TIME = '2026-01-02T03:04:05.000Z'
const STEPS_A_TURN = 20

function chatOf(turns: number): Thread {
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
      Array.from({ length: STEPS_A_TURN }, (_, step) => ({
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

/** Gives how to hand the chat a batch of its stream. */
function openChat(turns: number): (...items: unknown[]) => void {
  let receive = (_items: readonly unknown[]) => {}
  const link = {
    isSilent: false,
    request: () => new Promise<unknown>(() => {}),
    stream(_tag: string, _payload: unknown, onValues: (items: readonly unknown[]) => void) {
      receive = onValues
      return () => {}
    },
  }
  const clock = { now: () => 0, after: () => () => {}, every: () => () => {} }
  new OpenThread('chat', link, clock, new Told(), () => {}).watch(() => {})
  const push = (...items: unknown[]) => receive(items)
  push({ kind: 'snapshot', snapshot: { thread: chatOf(turns) } })
  return push
}

const word: ThreadEvent = {
  type: 'thread.message-sent',
  payload: { messageId: 'streamed', role: 'assistant', text: ' word', streaming: true },
}
const step = (id: string): ThreadEvent => ({
  type: 'thread.activity-appended',
  payload: { activity: { id, kind: 'tool.started', summary: 'Reads a file', createdAt: TIME } },
})
const item = (event: ThreadEvent) => ({ kind: 'event', event })

const short = openChat(20)
const long = openChat(200)
compare(
  'a streamed word, 200 turns to 20',
  () => short(item(word)),
  () => long(item(word)),
  { atMost: 1.33 },
)
compare(
  'a step of the agent, 200 turns to 20',
  () => short(item(step('again'))),
  () => long(item(step('again'))),
  { atMost: 3 },
)

// After a lost link the desktop may send again all that happened meanwhile.
let replays = 0
const replay = Array.from({ length: 1000 }, (_, place) => step(`replayed-${place}`))
const text = JSON.stringify(replay)
compare(
  'a thousand missed steps, to parsing their JSON',
  () => JSON.parse(text),
  () => {
    const push = replays++ % 2 ? short : long
    push({ kind: 'replay', events: replay })
  },
  { atMost: 1 },
)
