// Whenever something in a hub changes, the app determines again which workers each message has started, from all
// activities of the chat. The time for this must not grow faster than the chat.
import { groupWorkersByMessageId } from '@/tarn/hubs/hubWorkerRows'
import type { Thread } from '@/tarn/live/projectAndThreadRecords'
import { compareSpeed } from './compareSpeed'

const STEPS_IN_TURN = 40
const START = Date.UTC(2026, 0, 1)
const timeAt = (minutes: number) => new Date(START + minutes * 60_000).toISOString()

/** In every turn, the coordinator makes some tool calls, starts two workers, and receives the result of one of them. */
function createHubChat(turnCount: number, stepsInTurn: number) {
  const turns = Array.from({ length: turnCount }, (_, turn) => turn)
  const workers = turns.flatMap(turn =>
    ['tests', 'notes'].map(job => ({
      threadId: `${job}-${turn}`,
      title: `${job} of night ${turn}`,
      needsYou: false,
      settledAt: timeAt(turn + 1),
      settleOutcome: 'completed',
      stuckKind: null,
      resultSummary: null,
      createdAt: timeAt(turn),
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
      createdAt: timeAt(turn),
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
    createdAt: timeAt(turn),
    updatedAt: timeAt(turn),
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

const chat = createHubChat(20, STEPS_IN_TURN)
const busierChat = createHubChat(20, STEPS_IN_TURN * 10)
const longerChat = createHubChat(200, STEPS_IN_TURN)

compareSpeed(
  'work lines of a chat with ten times the activities in each turn, against the usual ones',
  () => groupWorkersByMessageId(chat),
  () => groupWorkersByMessageId(busierChat),
  { maxRatio: 12 },
)
compareSpeed(
  'work lines of a chat that is ten times as long, against one of 20 turns',
  () => groupWorkersByMessageId(chat),
  () => groupWorkersByMessageId(longerChat),
  { maxRatio: 12 },
)
