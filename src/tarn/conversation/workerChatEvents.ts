// Extracts what a coordinating agent did with other chats: the chats that it created, and what its monitor reported
// about them.
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { asText, isRecord, listOrEmpty, recordOrEmpty } from '../tools/payloadValues'

export interface CoordinatorExtras {
  threadCreations: ThreadCreation[]
  workerNotices: WorkerNotice[]
}

/** The threads that were created in one operation. */
export interface ThreadCreation {
  /**
   * Identifies the operation across activities: a later activity with the same id replaces the
   * earlier record.
   */
  operationId: string
  requestedCount: number
  createdCount: number
  threads: CreatedThread[]
}

export interface CreatedThread {
  threadId: string
  title: string
  provider: string
  model: string
  environment: 'local' | 'worktree'
  /**
   * Falls back to "created" when the payload holds no status text.
   */
  status: string
}

export interface WorkerNotice {
  id: string
  /** "rollup" is about several finished workers, "single" about one worker. */
  kind: 'rollup' | 'single'
  eventType: string | null
  /** The computer's own text. Shown if this version of the app doesn't know the `eventType`. */
  phrase: string | null
  threads: WorkerThread[]
  /**
   * Left out, rather than empty, when the payload names no known action.
   */
  actions?: WorkerAction[]
}

/** What the user can do with the worker. */
type WorkerAction = 'retry' | 'stop' | 'open'

export interface WorkerThread {
  threadId: string
  title: string
  outcome: string | null
  result: string | null
  pr: string | null
  projectId: string | null
}

export const extractCoordinatorExtras = memoizePerObject(
  (activities: readonly ThreadActivity[]): CoordinatorExtras => {
    const creations = new Map<string, ThreadCreation>()
    const workerNotices: WorkerNotice[] = []
    for (const activity of activities) {
      if (activity.kind === 'tarn.thread.created' || activity.kind === 'tarn.threads.created') {
        const creation = extractTarnThreadCreation(activity.payload)
        // A repeated operation overwrites its record but keeps its first place in the map. For
        // operations A, B, A the result is A, B, with A as last reported.
        if (creation) creations.set(creation.operationId, creation)
      } else if (activity.kind.startsWith('tarn.worker')) {
        // The prefix covers both "tarn.workers.settled" and the "tarn.worker." kinds. The
        // extractor checks the exact kind and returns null for the rest.
        const notice = extractTarnWorkerNotice(activity)
        if (notice) workerNotices.push(notice)
      }
    }
    return { threadCreations: [...creations.values()], workerNotices }
  },
)

/**
 * Returns null without an operation id or when no listed thread is valid, so a creation holds at
 * least one thread.
 */
export function extractTarnThreadCreation(activityPayload: unknown): ThreadCreation | null {
  const payload = recordOrEmpty(activityPayload)
  const operationId = asText(payload.operationId)
  const threads = listOrEmpty(payload.threads).flatMap(thread => parseCreatedThread(thread) ?? [])
  if (!operationId || threads.length === 0) return null
  // Anything but an integer, even the text "3", falls back to the number of valid threads. With
  // two valid threads, a requested count of 3 and no created count, the result is 3 and 2.
  const count = (rawCount: unknown) => (Number.isInteger(rawCount) ? Number(rawCount) : threads.length)
  return {
    operationId,
    requestedCount: count(payload.requestedCount),
    createdCount: count(payload.createdCount),
    threads,
  }
}

function parseCreatedThread(value: unknown): CreatedThread | null {
  const thread = recordOrEmpty(value)
  const threadId = asText(thread.threadId)
  const title = asText(thread.title)
  const provider = asText(thread.provider)
  const model = asText(thread.model)
  const environment = asText(thread.environment)
  // One missing field drops this thread alone; the caller keeps its siblings.
  if (!threadId || !title || !provider || !model) return null
  if (environment !== 'local' && environment !== 'worktree') return null
  return { threadId, title, provider, model, environment, status: asText(thread.status) ?? 'created' }
}

export function extractTarnWorkerNotice({ id, kind, payload: value }: ThreadActivity): WorkerNotice | null {
  const payload = recordOrEmpty(value)
  // Other activities may share the kind prefix, so the payload must also name the monitor as its
  // source.
  if (payload.source !== 'worker_monitor') return null
  if (kind === 'tarn.workers.settled') {
    const threads = listOrEmpty(payload.threads).flatMap(thread => parseWorkerThread(thread) ?? [])
    // A rollup carries no event type, phrase or actions, even if the payload has them. Without a
    // valid thread there is no notice.
    return threads.length > 0 ? { id, kind: 'rollup', eventType: null, phrase: null, threads } : null
  }
  // Anchored at both ends, so a longer kind that merely starts like one of these three gives no
  // notice.
  if (!/^tarn\.worker\.(?:settled|stuck|needs-you)$/.test(kind)) return null
  const thread = parseWorkerThread(payload.thread)
  if (!thread) return null
  // Unknown actions are dropped one by one, and the notice itself stays.
  const actions = listOrEmpty(payload.actions).filter(isWorkerAction)
  return {
    id,
    kind: 'single',
    eventType: asText(payload.eventType) ?? null,
    phrase: asText(payload.phrase) ?? null,
    threads: [thread],
    ...(actions.length > 0 && { actions }),
  }
}

function isWorkerAction(action: unknown): action is WorkerAction {
  return action === 'retry' || action === 'stop' || action === 'open'
}

function parseWorkerThread(value: unknown): WorkerThread | null {
  if (!isRecord(value)) return null
  const threadId = asText(value.threadId)
  const title = asText(value.title)
  // Only the id and the title are required. The other fields become null when absent, so a worker
  // without a result or project is still listed.
  if (!threadId || !title) return null
  return {
    threadId,
    title,
    outcome: asText(value.outcome) ?? null,
    result: asText(value.result) ?? null,
    pr: asText(value.pr) ?? null,
    projectId: asText(value.projectId) ?? null,
  }
}
