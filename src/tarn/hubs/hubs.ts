// Hubs, projects whose coordinator has others work in several repositories: the rows that the phone makes of them and
// of their workers' chats.

import { wishOf } from '../adapter/standing'
import { lastSaidAt } from '../conversation/busy'
import type { PullRequest, Thread } from '../live/records'
import { flag, id, list, nullable, number, optional, or, record, type Shaped, text } from '../shapes/shapes'
import { listedHubs, type ProjectAgentSummary } from '../tarnbots/summaries'
import { timeOf } from '../tools/payload'

const textOrNull = or<string | null>(text, null)

/** As the phone keeps it. */
export const hub = record({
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
  /** As in `SeenChat`, of its own chat. */
  saidAt: optional(number),
  coordinatorIcon: textOrNull,
  coordinatorColor: textOrNull,
  /** The computer's word: "running", "paused" … */
  coordinatorStatus: or(text, ''),
  pausedAt: textOrNull,
  archivedAt: textOrNull,
  linkedProjectIds: or(list(text), []),
})
export type Hub = Shaped<typeof hub>

/** A chat that the coordinator started, as the computer follows it. */
export const hubWorker = record({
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
export type HubWorker = Shaped<typeof hubWorker>

/** What is known of the computer's chats. */
export interface KnownThreads {
  threads: ReadonlyMap<string, Thread>
  isBusy: (thread: Thread) => boolean
}

/** Newest first. `titleOf` knows the projects' own names. */
export function hubRows(
  summaries: readonly ProjectAgentSummary[],
  { threads, isBusy }: KnownThreads,
  titleOf: (projectId: string) => string | undefined,
  withArchived = false,
): Hub[] {
  const names = new Intl.Collator()
  return listedHubs(summaries, withArchived)
    .map((summary): Hub => {
      const { projectId, coordinatorThreadId, archivedAt, memberThreadIds } = summary
      const ownThreadId = coordinatorThreadId ?? ''
      const chat = threads.get(ownThreadId)
      const times = [ownThreadId, ...memberThreadIds].map(id => timeOf(threads.get(id)?.updatedAt))
      return {
        id: projectId,
        name: titleOf(projectId) || summary.coordinatorName || '',
        coordinatorThreadId: ownThreadId,
        needsYouCount: summary.needsYouThreadIds.length,
        working: summary.coordinatorStatus === 'running' || (chat !== undefined && isBusy(chat)),
        updatedAt: Math.max(0, timeOf(archivedAt), ...times),
        ...(chat && { saidAt: lastSaidAt(chat) }),
        coordinatorIcon: summary.coordinatorIcon ?? null,
        coordinatorColor: summary.coordinatorColor ?? null,
        coordinatorStatus: summary.coordinatorStatus,
        pausedAt: summary.pausedAt ?? null,
        archivedAt: archivedAt ?? null,
        linkedProjectIds: summary.linkedProjectIds,
      }
    })
    .sort((a, b) => b.updatedAt - a.updatedAt || names.compare(a.name, b.name))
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

interface HubChats extends KnownThreads {
  summary: Pick<ProjectAgentSummary, 'coordinatorThreadId' | 'memberThreadIds' | 'needsYouThreadIds'>
  workers: readonly HubWorker[]
  /** By thread id. */
  previews: ReadonlyMap<string, string>
}

/** Newest first, without the hub's own chat. */
export function hubThreads({ summary, workers, previews, threads, isBusy }: HubChats): HubThread[] {
  const byThread = new Map(workers.map(worker => [worker.threadId, worker]))
  const waiting = new Set(summary.needsYouThreadIds)
  const ids = new Set([...summary.memberThreadIds, ...byThread.keys()])
  ids.delete(summary.coordinatorThreadId ?? '')
  return [...ids]
    .flatMap(id => threads.get(id) ?? [])
    .map((thread): HubThread => {
      const { id, title, projectId, updatedAt, lastKnownPr } = thread
      const worker = byThread.get(id)
      return {
        id,
        title,
        projectId,
        state: stateOfThread(thread, worker, waiting.has(id), isBusy(thread)),
        updatedAt: timeOf(updatedAt),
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
  if (isWaiting || worker?.needsYou || wishOf(thread)) return 'waiting'
  if (busy) return 'working'
  const { archivedAt, lastKnownPr: pr } = thread
  if (archivedAt || pr?.state === 'merged') return 'resolved'
  if (pr?.state === 'open')
    return pr.mergeQueued || worker?.settleOutcome === 'landing' ? 'landing' : 'review'
  return worker?.settledAt ? 'resolved' : 'idle'
}

/** "owner/repository" of a pull request's address. */
export function pullRepo(address: string): string | null {
  return /^https:\/\/github\.com\/([^/]+\/[^/]+)\/pull\//i.exec(address)?.[1] ?? null
}
