// Hubs, projects whose coordinator has others work in several repositories: the rows that the phone makes of them and
// of their workers' chats.

import { userRequestOf } from '../adapter/activityStatus'
import { lastUserMessageAt } from '../conversation/busy'
import type { PullRequest, Thread } from '../live/records'
import {
  flag,
  id,
  list,
  nullable,
  number,
  optional,
  or,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { listedHubs, type ProjectAgentSummary } from '../tarnbots/agentSummaries'
import { parseIsoTime } from '../tools/payloadValues'

const textOrNull = or<string | null>(text, null)

/** As the phone keeps it. */
export const hubShape = record({
  /** Its project's. */
  id,
  name: or(text, ''),
  /** Its own chat. */
  coordinatorThreadId: or(text, ''),
  /** How many of its chats wait for the user. */
  needsYouCount: or(number, 0),
  working: or(flag, false),
  /** Of whatever happened in it last; 0 when that is not known. */
  updatedAt: or(number, 0),
  /** As in `WithLastMessageTime`, of its own chat. */
  saidAt: optional(number),
  coordinatorIcon: textOrNull,
  coordinatorColor: textOrNull,
  /** The computer's word: "running", "paused" … */
  coordinatorStatus: or(text, ''),
  pausedAt: textOrNull,
  archivedAt: textOrNull,
  linkedProjectIds: or(list(text), []),
})
export type Hub = ShapeValue<typeof hubShape>

/** A chat that the coordinator started, as the computer follows it. */
export const hubWorkerShape = record({
  threadId: id,
  title: or(text, ''),
  needsYou: or(flag, false),
  /** Set once it is done, however it ended. */
  settledAt: nullable(text),
  /** "completed", "failed", "landing" … */
  settleOutcome: nullable(text),
  stuckKind: nullable(text),
  resultSummary: nullable(text),
  createdAt: optional(text),
  updatedAt: optional(text),
})
export type HubWorker = ShapeValue<typeof hubWorkerShape>

/** What is known of the computer's chats. */
export interface ThreadsWithBusyCheck {
  threads: ReadonlyMap<string, Thread>
  isBusy: (thread: Thread) => boolean
}

/** Newest first. `titleOf` knows the projects' own names. */
export function hubRows(
  summaries: readonly ProjectAgentSummary[],
  { threads, isBusy }: ThreadsWithBusyCheck,
  titleOf: (projectId: string) => string | undefined,
  withArchived = false,
): Hub[] {
  const collator = new Intl.Collator()
  return listedHubs(summaries, withArchived)
    .map((summary): Hub => {
      const { projectId, coordinatorThreadId, archivedAt, memberThreadIds } = summary
      const ownThreadId = coordinatorThreadId ?? ''
      const chat = threads.get(ownThreadId)
      const times = [ownThreadId, ...memberThreadIds].map(id => parseIsoTime(threads.get(id)?.updatedAt))
      return {
        id: projectId,
        name: titleOf(projectId) || summary.coordinatorName || '',
        coordinatorThreadId: ownThreadId,
        needsYouCount: summary.needsYouThreadIds.length,
        working: summary.coordinatorStatus === 'running' || (chat !== undefined && isBusy(chat)),
        updatedAt: Math.max(0, parseIsoTime(archivedAt), ...times),
        ...(chat && { saidAt: lastUserMessageAt(chat) }),
        coordinatorIcon: summary.coordinatorIcon ?? null,
        coordinatorColor: summary.coordinatorColor ?? null,
        coordinatorStatus: summary.coordinatorStatus,
        pausedAt: summary.pausedAt ?? null,
        archivedAt: archivedAt ?? null,
        linkedProjectIds: summary.linkedProjectIds,
      }
    })
    .sort((a, b) => b.updatedAt - a.updatedAt || collator.compare(a.name, b.name))
}

// ---- The chats of one hub

/** Also the order of their groups. */
export const HUB_THREAD_STATES = ['waiting', 'working', 'review', 'landing', 'idle', 'resolved'] as const
export type HubThreadState = (typeof HUB_THREAD_STATES)[number]

export interface HubThread {
  id: string
  title: string
  projectId: string
  state: HubThreadState
  updatedAt: number
  /** What was said last in it, else what came out of it. */
  preview: string
  pr: PullRequest | null
}

interface HubThreadsInput extends ThreadsWithBusyCheck {
  summary: Pick<ProjectAgentSummary, 'coordinatorThreadId' | 'memberThreadIds' | 'needsYouThreadIds'>
  workers: readonly HubWorker[]
  /** By thread id. */
  previews: ReadonlyMap<string, string>
}

/** Newest first, without the hub's own chat. */
export function hubThreads({ summary, workers, previews, threads, isBusy }: HubThreadsInput): HubThread[] {
  const workersByThread = new Map(workers.map(worker => [worker.threadId, worker]))
  const needsYouIds = new Set(summary.needsYouThreadIds)
  const ids = new Set([...summary.memberThreadIds, ...workersByThread.keys()])
  ids.delete(summary.coordinatorThreadId ?? '')
  return [...ids]
    .flatMap(id => threads.get(id) ?? [])
    .map((thread): HubThread => {
      const { id, title, projectId, updatedAt, lastKnownPr } = thread
      const worker = workersByThread.get(id)
      return {
        id,
        title,
        projectId,
        state: stateOfThread(thread, worker, needsYouIds.has(id), isBusy(thread)),
        updatedAt: parseIsoTime(updatedAt),
        preview: previews.get(id) ?? worker?.resultSummary ?? '',
        pr: lastKnownPr ?? null,
      }
    })
    .sort((a, b) => b.updatedAt - a.updatedAt)
}

/** What needs somebody comes before what goes on by itself, and that before how it ended. */
function stateOfThread(
  thread: Thread,
  worker: HubWorker | undefined,
  isWaiting: boolean,
  busy: boolean,
): HubThreadState {
  if (isWaiting || worker?.needsYou || userRequestOf(thread)) return 'waiting'
  if (busy) return 'working'
  const { archivedAt, lastKnownPr: pr } = thread
  if (archivedAt || pr?.state === 'merged') return 'resolved'
  if (pr?.state === 'open')
    return pr.mergeQueued || worker?.settleOutcome === 'landing' ? 'landing' : 'review'
  return worker?.settledAt ? 'resolved' : 'idle'
}

/** "owner/repository" of a pull request's address. */
export function pullRepo(pullRequestUrl: string): string | null {
  return /^https:\/\/github\.com\/([^/]+\/[^/]+)\/pull\//i.exec(pullRequestUrl)?.[1] ?? null
}
