// The workers that a hub's coordinator started, each under the message of the user that caused it.

import { wishOf } from '../adapter/standing'
import type { Thread, ThreadActivity, ThreadMessage } from '../live/records'
import { id, optional, or, record, type Shaped, text } from '../shapes/shapes'
import { recordOf, textOf, timeOf } from '../tools/payload'
import type { HubWorker, KnownThreads } from './hubs'

export type WorkState =
  'queued' | 'starting' | 'working' | 'waiting' | 'idle' | 'completed' | 'failed' | 'cancelled'

export interface HubWorkLine {
  id: string
  title: string
  /** Items of older computers keep their own word. */
  state: WorkState | (string & {})
  /** Without it there is no chat to open. */
  workerThreadId?: string
}

/** How older computers tell of work. */
export const legacyWorkItem = record({
  id,
  title: or(text, ''),
  state: or(text, ''),
  workerThreadId: optional(text),
  sourceThreadId: optional(text),
  sourceMessageId: optional(text),
})
export type LegacyHubWorkItem = Shaped<typeof legacyWorkItem>

const STATES: ReadonlyMap<string, WorkState> = new Map<string, WorkState>([
  ['queued', 'queued'],
  ['starting', 'starting'],
  ...['working', 'running', 'active', 'in_progress'].map(word => [word, 'working'] as const),
  ...['waiting', 'needs-you', 'needs_you', 'stuck', 'approval', 'input'].map(
    word => [word, 'waiting'] as const,
  ),
  ['idle', 'idle'],
  ...['completed', 'settled', 'succeeded', 'done'].map(word => [word, 'completed'] as const),
  ...['failed', 'error', 'errored'].map(word => [word, 'failed'] as const),
  ...['cancelled', 'canceled', 'aborted', 'stopped'].map(word => [word, 'cancelled'] as const),
])

/** Null for a word that says nothing. */
export function mapRawWorkState(word: string | null | undefined): WorkState | null {
  return STATES.get(word?.trim().toLowerCase() ?? '') ?? null
}

// ---- Which message an event belongs to

interface Turn {
  userMessageId: string
  turnId: string | null
  startedAt: number
}

/** An event may be noted a little before the message that caused it. */
const EARLIER_MS = 2000

class MessageFinder {
  private readonly turns: readonly Turn[]
  private readonly byTurn = new Map<string, string>()

  constructor(messages: readonly ThreadMessage[]) {
    this.turns = messages
      .filter(({ role, startsNewTurn }) => role === 'user' && startsNewTurn !== false)
      .map(({ id, turnId, createdAt }) => ({
        userMessageId: id,
        turnId: turnId ?? null,
        startedAt: timeOf(createdAt),
      }))
    for (const { turnId, userMessageId } of this.turns) if (turnId) this.byTurn.set(turnId, userMessageId)
  }

  /** Null in a chat in which the user has said nothing. `at` is 0 when the time is not known. */
  find(turnId: string | null | undefined, at: number): string | null {
    const known = turnId && this.byTurn.get(turnId)
    if (known) return known
    const { turns } = this
    if (at === 0) return turns.at(-1)?.userMessageId ?? null
    const turn = turns.findLast(({ startedAt }) => startedAt - EARLIER_MS <= at) ?? turns[0]
    return turn?.userMessageId ?? null
  }
}

// ---- The lines

export interface HubChat extends KnownThreads {
  chatId: string
  messages: readonly ThreadMessage[]
  activities: readonly ThreadActivity[]
  workers: readonly HubWorker[]
  needsYouThreadIds: readonly string[]
  legacyItems: readonly LegacyHubWorkItem[]
}

/** By the id of the user's message. */
export function hubWorkLines(chat: HubChat): Map<string, HubWorkLine[]> {
  const lines = new Map<string, HubWorkLine[]>()
  const seen = new Set<string>()
  const listOf = (messageId: string) => {
    const list = lines.get(messageId) ?? []
    lines.set(messageId, list)
    return list
  }
  for (const { id, title, state, workerThreadId, sourceThreadId, sourceMessageId } of chat.legacyItems) {
    if (sourceThreadId !== chat.chatId || !sourceMessageId) continue
    listOf(sourceMessageId).push({ id, title, state, ...(workerThreadId && { workerThreadId }) })
    if (workerThreadId) seen.add(workerThreadId)
  }

  const messages = new MessageFinder(chat.messages)
  const describe = describer(chat)
  const place = (messageId: string, { threadId, title, state }: ToldWorker) => {
    const list = listOf(messageId)
    const at = list.findIndex(({ id, workerThreadId }) => workerThreadId === threadId || id === threadId)
    const line = {
      id: list[at]?.id ?? threadId,
      ...describe(threadId, title, state),
      workerThreadId: threadId,
    }
    // It stays where it is as its worker goes on.
    if (at < 0) list.push(line)
    else list[at] = line
    seen.add(threadId)
  }
  for (const activity of chat.activities) {
    const told = workersToldOf(activity)
    if (told.length === 0) continue
    const messageId = messages.find(activity.turnId, timeOf(activity.createdAt))
    if (messageId) for (const worker of told) place(messageId, worker)
  }
  for (const { threadId, title, createdAt, updatedAt } of chat.workers) {
    if (seen.has(threadId)) continue
    const messageId = messages.find(null, timeOf(createdAt ?? updatedAt))
    if (messageId) place(messageId, { threadId, title })
  }
  return lines
}

interface ToldWorker {
  threadId: string
  title?: string
  state?: string
}

/** Most activities of a chat are none of these: the kind is looked at first. */
function workersToldOf({ kind, payload }: ThreadActivity): ToldWorker[] {
  if (!kind.startsWith('tarn.')) return []
  const { thread, threads } = recordOf(payload)
  const several = Array.isArray(threads) ? threads : []
  switch (kind) {
    case 'tarn.threads.created':
      return several.flatMap(each => toldWorker(each, textOf(recordOf(each).status)))
    case 'tarn.workers.settled':
      return several.flatMap(each => toldWorker(each, textOf(recordOf(each).outcome) ?? 'completed'))
    case 'tarn.worker.settled':
      return toldWorker(thread, textOf(recordOf(thread).outcome) ?? 'completed')
    case 'tarn.worker.stuck':
    case 'tarn.worker.needs-you':
      return toldWorker(thread, 'waiting')
    default:
      return []
  }
}

function toldWorker(value: unknown, state: string | undefined): ToldWorker[] {
  const told = recordOf(value)
  const threadId = textOf(told.threadId)
  return threadId ? [{ threadId, title: textOf(told.title), state }] : []
}

/** What a worker is called and how it stands: what is known now counts more than what was told once. */
function describer({ workers, needsYouThreadIds, threads, isBusy }: HubChat) {
  const byThread = new Map(workers.map(worker => [worker.threadId, worker]))
  const waiting = new Set(needsYouThreadIds)
  const stateOf = (threadId: string, thread: Thread | undefined, told?: string): WorkState => {
    const worker = byThread.get(threadId)
    if (waiting.has(threadId) || worker?.needsYou || (thread && wishOf(thread))) return 'waiting'
    if (thread && isBusy(thread)) return 'working'
    if (worker?.settledAt) {
      const outcome = mapRawWorkState(worker.settleOutcome)
      return outcome === 'failed' || outcome === 'cancelled' ? outcome : 'completed'
    }
    if (worker?.stuckKind) return 'waiting'
    return mapRawWorkState(told) ?? (thread ? (thread.archivedAt ? 'completed' : 'idle') : 'starting')
  }
  return (threadId: string, title?: string, told?: string) => {
    const thread = threads.get(threadId)
    const names = [title, byThread.get(threadId)?.title, thread?.title].map(name => name?.trim())
    return { title: names.find(Boolean) ?? threadId, state: stateOf(threadId, thread, told) }
  }
}
