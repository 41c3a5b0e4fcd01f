// Short functions that describe what happened in a chat. Times are in seconds after its start. The default turn has the
// id "T".
import type { Thread, ThreadActivity, ThreadMessage } from '../live/projectAndThreadRecords'
import { sampleActivity, sampleMessage, sampleThread } from './sampleThreads'

/**
 * The parts are read in the local time zone, so a chat starts at nine in the morning wherever the
 * tests run, while the UTC text from `timeAt` differs between zones.
 */
export const CHAT_START = new Date(2026, 0, 5, 9).getTime()

export const timeAt = (seconds: number) => new Date(CHAT_START + seconds * 1000).toISOString()

export function userMessage(
  seconds: number,
  text: string,
  fields: Partial<ThreadMessage> = {},
): ThreadMessage {
  // `agentMessage` spreads these fields over its own defaults, so the null takes the message out
  // of turn "T". The caller's `fields` come last and win even over the role.
  return agentMessage(seconds, text, { id: `user-${seconds}`, role: 'user', turnId: null, ...fields })
}

export function agentMessage(
  seconds: number,
  text: string,
  fields: Partial<ThreadMessage> = {},
): ThreadMessage {
  const createdAt = timeAt(seconds)
  return sampleMessage({
    id: `reply-${seconds}`,
    text,
    turnId: 'T',
    createdAt,
    updatedAt: createdAt,
    ...fields,
  })
}

export function activity(
  seconds: number,
  kind: string,
  payload?: object,
  fields: Partial<ThreadActivity> = {},
): ThreadActivity {
  // The id is made of kind and second, so two activities of one kind at the same second need an
  // explicit `id` to differ.
  const createdAt = timeAt(seconds)
  return sampleActivity({
    id: `${kind}-${seconds}`,
    kind,
    payload,
    turnId: 'T',
    createdAt,
    summary: '',
    ...fields,
  })
}

/** A completed tool call. */
export function toolCall(
  seconds: number,
  toolName: string,
  input: object = {},
  payload: object = {},
): ThreadActivity {
  // `payload` can replace the status but not `data`, which is set after it.
  return activity(seconds, 'tool.completed', {
    status: 'completed',
    ...payload,
    data: { toolName, toolCallId: `${toolName}-${seconds}`, input },
  })
}

export function sampleChat(
  items: readonly (ThreadMessage | ThreadActivity)[],
  fields: Partial<Thread> = {},
): Thread {
  const messages: ThreadMessage[] = []
  const activities: ThreadActivity[] = []
  // Items keep the given order within each list. They are not sorted by time.
  for (const item of items)
    if ('role' in item) messages.push(item)
    else activities.push(item)
  return sampleThread({ messages, activities, ...fields })
}

export const RUNNING_TURN: Partial<Thread> = {
  session: { status: 'running', activeTurnId: 'T' },
  latestTurn: { turnId: 'T', state: 'running', requestedAt: timeAt(0), startedAt: timeAt(0) },
}

/**
 * `endedTurn('completed', 30)` describes a turn that ran from second 0 to second 30 and leaves no
 * turn active.
 */
export const endedTurn = (state: string, seconds: number, turnId = 'T'): Partial<Thread> => ({
  session: { status: 'ready', activeTurnId: null },
  latestTurn: { turnId, state, requestedAt: timeAt(0), startedAt: timeAt(0), completedAt: timeAt(seconds) },
})
