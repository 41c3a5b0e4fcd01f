// Short ways to write down what happened in a chat. Times are seconds after its start; turn "T" is the usual one.
import type { Thread, ThreadActivity, ThreadMessage } from '../live/records'
import { sampleActivity, sampleMessage, sampleThread } from './sampleThreads'

export const START = new Date(2026, 0, 5, 9).getTime()

export const time = (seconds: number) => new Date(START + seconds * 1000).toISOString()

export function user(seconds: number, text: string, fields: Partial<ThreadMessage> = {}): ThreadMessage {
  return said(seconds, text, { id: `user-${seconds}`, role: 'user', turnId: null, ...fields })
}

export function said(seconds: number, text: string, fields: Partial<ThreadMessage> = {}): ThreadMessage {
  const createdAt = time(seconds)
  return sampleMessage({
    id: `reply-${seconds}`,
    text,
    turnId: 'T',
    createdAt,
    updatedAt: createdAt,
    ...fields,
  })
}

export function did(
  seconds: number,
  kind: string,
  payload?: object,
  fields: Partial<ThreadActivity> = {},
): ThreadActivity {
  const createdAt = time(seconds)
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

/** A finished call of a tool. */
export function ran(
  seconds: number,
  toolName: string,
  input: object = {},
  payload: object = {},
): ThreadActivity {
  return did(seconds, 'tool.completed', {
    status: 'completed',
    ...payload,
    data: { toolName, toolCallId: `${toolName}-${seconds}`, input },
  })
}

export function chat(
  happened: readonly (ThreadMessage | ThreadActivity)[],
  fields: Partial<Thread> = {},
): Thread {
  const messages: ThreadMessage[] = []
  const activities: ThreadActivity[] = []
  for (const one of happened)
    if ('role' in one) messages.push(one)
    else activities.push(one)
  return sampleThread({ messages, activities, ...fields })
}

export const working: Partial<Thread> = {
  session: { status: 'running', activeTurnId: 'T' },
  latestTurn: { turnId: 'T', state: 'running', requestedAt: time(0), startedAt: time(0) },
}

export const ended = (state: string, seconds: number, turnId = 'T'): Partial<Thread> => ({
  session: { status: 'ready', activeTurnId: null },
  latestTurn: { turnId, state, requestedAt: time(0), startedAt: time(0), completedAt: time(seconds) },
})
