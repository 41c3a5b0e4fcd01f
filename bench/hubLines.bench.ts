// Which workers a message caused is worked out anew whenever something in the hub changed, from all that ever happened
// in its chat. The time that takes may grow with the chat, and no faster.
import { hubWorkLines } from '@/tarn/hubs/workLines'
import type { Thread } from '@/tarn/live/records'
import { compare } from './measure'

const STEPS_IN_TURN = 40
const START = Date.UTC(2026, 0, 1)
const at = (minutes: number) => new Date(START + minutes * 60_000).toISOString()

/** In every turn the coordinator works for a while, starts two workers and hears from one of them. */
function hubChat(turnCount: number, stepsInTurn: number) {
  const turns = Array.from({ length: turnCount }, (_, turn) => turn)
  const workers = turns.flatMap(turn =>
    ['tests', 'notes'].map(job => ({
      threadId: `${job}-${turn}`,
      title: `${job} of night ${turn}`,
      needsYou: false,
      settledAt: at(turn + 1),
      settleOutcome: 'completed',
      stuckKind: null,
      resultSummary: null,
      createdAt: at(turn),
    })),
  )
  const activities = turns.flatMap(turn => {
    const turnId = `turn-${turn}`
    const activity = (id: string, kind: string, payload: unknown) => ({
      id: `${turnId}-${id}`,
      kind,
      tone: 'info',
      summary: 'Something happened',
      payload,
      turnId,
      createdAt: at(turn),
    })
    const [tests, notes] = workers.slice(turn * 2, turn * 2 + 2)
    return [
      ...Array.from({ length: stepsInTurn - 2 }, (_, step) =>
        activity(`${step}`, 'tool.completed', { itemType: 'command_execution', detail: 'npm test' }),
      ),
      activity('started', 'tarn.threads.created', { threads: [tests, notes] }),
      activity('settled', 'tarn.worker.settled', { thread: { ...tests, outcome: 'completed' } }),
    ]
  })
  const messages = turns.map(turn => ({
    id: `message-${turn}`,
    role: 'user' as const,
    text: 'Get the rest ready.',
    turnId: `turn-${turn}`,
    createdAt: at(turn),
    updatedAt: at(turn),
    streaming: false,
  }))
  return {
    chatId: 'chat',
    messages,
    activities,
    workers,
    needsYouThreadIds: [],
    legacyItems: [],
    threads: new Map<string, Thread>(),
    isBusy: () => false,
  }
}

const chat = hubChat(20, STEPS_IN_TURN)
const busier = hubChat(20, STEPS_IN_TURN * 10)
const longer = hubChat(200, STEPS_IN_TURN)

compare(
  'work lines of a chat with ten times the activities in each turn, against the usual ones',
  () => hubWorkLines(chat),
  () => hubWorkLines(busier),
  { atMost: 12 },
)
compare(
  'work lines of a chat that is ten times as long, against one of 20 turns',
  () => hubWorkLines(chat),
  () => hubWorkLines(longer),
  { atMost: 12 },
)
