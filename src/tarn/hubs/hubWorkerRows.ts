// Lists the workers that a hub's coordinator started, each below the user message that caused it.

import { userRequestOf } from '../adapter/activityStatus'
import type { Thread, ThreadActivity, ThreadMessage } from '../live/projectAndThreadRecords'
import { id, optional, or, record, type ShapeValue, text } from '../shapes/shapes'
import { asText, parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import type { HubWorker, LoadedThreads } from './hubProjects'

export type HubWorkState =
  'queued' | 'starting' | 'working' | 'waiting' | 'idle' | 'completed' | 'failed' | 'cancelled'

export interface HubWorkLine {
  id: string
  title: string
  /** Work items from older computers keep their original state text. */
  state: HubWorkState | (string & {})
  /** Undefined if the worker has no chat to open. */
  workerThreadId?: string
}

/** A worker as older computers report it. */
export const legacyHubWorkItemShape = record({
  id,
  title: or(text, ''),
  state: or(text, ''),
  workerThreadId: optional(text),
  sourceThreadId: optional(text),
  sourceMessageId: optional(text),
})
export type LegacyHubWorkItem = ShapeValue<typeof legacyHubWorkItemShape>

const STATE_BY_REPORTED_WORD: ReadonlyMap<string, HubWorkState> = new Map<string, HubWorkState>([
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

/** Returns null for an unknown state. */
export function mapRawWorkState(rawState: string | null | undefined): HubWorkState | null {
  return STATE_BY_REPORTED_WORD.get(rawState?.trim().toLowerCase() ?? '') ?? null
}

// ---- Which message an event belongs to

interface UserTurn {
  userMessageId: string
  turnId: string | null
  startedAt: number
}

/** An event may be recorded up to this long before the message that caused it. */
const MAX_EVENT_LEAD_MS = 2000

class MessageFinder {
  private readonly turns: readonly UserTurn[]
  private readonly messageIdByTurn = new Map<string, string>()

  constructor(messages: readonly ThreadMessage[]) {
    this.turns = messages
      .filter(({ role, startsNewTurn }) => role === 'user' && startsNewTurn !== false)
      .map(({ id, turnId, createdAt }) => ({
        userMessageId: id,
        turnId: turnId ?? null,
        startedAt: parseIsoTime(createdAt),
      }))
    for (const { turnId, userMessageId } of this.turns)
      if (turnId) this.messageIdByTurn.set(turnId, userMessageId)
  }

  /**
   * Returns the id of the message that caused an event, or null if the chat has no user messages. Pass 0 as the time if
   * it is unknown.
   */
  findMessageId(turnId: string | null | undefined, at: number): string | null {
    const messageId = turnId && this.messageIdByTurn.get(turnId)
    if (messageId) return messageId
    const { turns } = this
    if (at === 0) return turns.at(-1)?.userMessageId ?? null
    const turn = turns.findLast(({ startedAt }) => startedAt - MAX_EVENT_LEAD_MS <= at) ?? turns[0]
    return turn?.userMessageId ?? null
  }
}

// ---- Work lines

export interface HubChatWithWorkers extends LoadedThreads {
  chatId: string
  messages: readonly ThreadMessage[]
  activities: readonly ThreadActivity[]
  workers: readonly HubWorker[]
  needsYouThreadIds: readonly string[]
  legacyItems: readonly LegacyHubWorkItem[]
}

/** Maps the id of each user message to the workers that were started because of it. */
export function groupWorkersByMessageId(chat: HubChatWithWorkers): Map<string, HubWorkLine[]> {
  const lines = new Map<string, HubWorkLine[]>()
  const listedThreadIds = new Set<string>()
  const linesOf = (messageId: string) => {
    const list = lines.get(messageId) ?? []
    lines.set(messageId, list)
    return list
  }
  for (const { id, title, state, workerThreadId, sourceThreadId, sourceMessageId } of chat.legacyItems) {
    if (sourceThreadId !== chat.chatId || !sourceMessageId) continue
    linesOf(sourceMessageId).push({ id, title, state, ...(workerThreadId && { workerThreadId }) })
    if (workerThreadId) listedThreadIds.add(workerThreadId)
  }

  const messages = new MessageFinder(chat.messages)
  const describe = createWorkerDescriber(chat)
  const setLine = (messageId: string, { threadId, title, state }: ReportedWorker) => {
    const list = linesOf(messageId)
    const index = list.findIndex(({ id, workerThreadId }) => workerThreadId === threadId || id === threadId)
    const line = {
      id: list[index]?.id ?? threadId,
      ...describe(threadId, title, state),
      workerThreadId: threadId,
    }
    // A worker that is already listed keeps its position when its state changes.
    if (index < 0) list.push(line)
    else list[index] = line
    listedThreadIds.add(threadId)
  }
  for (const activity of chat.activities) {
    const reportedWorkers = workersReportedBy(activity)
    if (reportedWorkers.length === 0) continue
    const messageId = messages.findMessageId(activity.turnId, parseIsoTime(activity.createdAt))
    if (messageId) for (const worker of reportedWorkers) setLine(messageId, worker)
  }
  for (const { threadId, title, createdAt, updatedAt } of chat.workers) {
    if (listedThreadIds.has(threadId)) continue
    const messageId = messages.findMessageId(null, parseIsoTime(createdAt ?? updatedAt))
    if (messageId) setLine(messageId, { threadId, title })
  }
  return lines
}

interface ReportedWorker {
  threadId: string
  title?: string
  state?: string
}

/**
 * Returns the workers that an activity mentions. The kind is checked first, because most activities don't mention
 * workers.
 */
function workersReportedBy({ kind, payload }: ThreadActivity): ReportedWorker[] {
  if (!kind.startsWith('tarn.')) return []
  const { thread, threads } = recordOrEmpty(payload)
  const workerList = Array.isArray(threads) ? threads : []
  switch (kind) {
    case 'tarn.threads.created':
      return workerList.flatMap(each => parseReportedWorker(each, asText(recordOrEmpty(each).status)))
    case 'tarn.workers.settled':
      return workerList.flatMap(each =>
        parseReportedWorker(each, asText(recordOrEmpty(each).outcome) ?? 'completed'),
      )
    case 'tarn.worker.settled':
      return parseReportedWorker(thread, asText(recordOrEmpty(thread).outcome) ?? 'completed')
    case 'tarn.worker.stuck':
    case 'tarn.worker.needs-you':
      return parseReportedWorker(thread, 'waiting')
    default:
      return []
  }
}

function parseReportedWorker(value: unknown, state: string | undefined): ReportedWorker[] {
  const fields = recordOrEmpty(value)
  const threadId = asText(fields.threadId)
  return threadId ? [{ threadId, title: asText(fields.title), state }] : []
}

const FINAL_STATES: ReadonlySet<HubWorkState> = new Set<HubWorkState>(['completed', 'failed', 'cancelled'])

/**
 * Returns a function that describes a worker by its title and state. The current state takes precedence over the one
 * that was reported earlier.
 */
function createWorkerDescriber({ workers, needsYouThreadIds, threads, isBusy }: HubChatWithWorkers) {
  const byThread = new Map(workers.map(worker => [worker.threadId, worker]))
  const waiting = new Set(needsYouThreadIds)
  const stateOf = (threadId: string, thread: Thread | undefined, reportedState?: string): HubWorkState => {
    const worker = byThread.get(threadId)
    if (waiting.has(threadId) || worker?.needsYou || (thread && userRequestOf(thread))) return 'waiting'
    if (thread && isBusy(thread)) return 'working'
    if (worker?.settledAt) {
      const outcome = mapRawWorkState(worker.settleOutcome)
      return outcome === 'failed' || outcome === 'cancelled' ? outcome : 'completed'
    }
    if (worker?.stuckKind) return 'waiting'
    const reported = mapRawWorkState(reportedState)
    if (!thread) return reported ?? 'starting'
    // The thread shows whether it is still working or waiting, but not how its work ended.
    if (reported && FINAL_STATES.has(reported)) return reported
    if (thread.archivedAt) return 'completed'
    // A thread that hasn't had a turn isn't idle, but still has to start.
    return !thread.latestTurn && (reported === 'queued' || reported === 'starting') ? reported : 'idle'
  }
  return (threadId: string, title?: string, reportedState?: string) => {
    const thread = threads.get(threadId)
    const names = [title, byThread.get(threadId)?.title, thread?.title].map(name => name?.trim())
    return { title: names.find(Boolean) ?? threadId, state: stateOf(threadId, thread, reportedState) }
  }
}
