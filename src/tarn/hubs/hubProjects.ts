// A hub is a project whose coordinator directs other agents in several repositories. This file builds the list rows for
// hubs and for their workers' chats.

import { userRequestOf } from '../adapter/activityStatus'
import { lastUserMessageAt } from '../conversation/threadBusyState'
import type { PullRequest, Thread } from '../live/projectAndThreadRecords'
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

/** A hub as lists show it and as the phone stores it. */
export const hubShape = record({
  /** The id of the hub's project. */
  id,
  name: or(text, ''),
  /** The chat with the coordinator; empty if unknown. */
  coordinatorThreadId: or(text, ''),
  /** Number of the hub's chats that wait for the user. */
  needsYouCount: or(number, 0),
  working: or(flag, false),
  /** Time of the latest activity in the hub, in milliseconds; 0 if unknown. */
  updatedAt: or(number, 0),
  /** When a person last wrote in the coordinator's chat. See `WithLastMessageTime`. */
  saidAt: optional(number),
  coordinatorIcon: textOrNull,
  coordinatorColor: textOrNull,
  /** The status as the computer sends it, for example "running" or "paused". */
  coordinatorStatus: or(text, ''),
  pausedAt: textOrNull,
  archivedAt: textOrNull,
  linkedProjectIds: or(list(text), []),
})
export type Hub = ShapeValue<typeof hubShape>

/** A chat that the coordinator started, as reported by the computer. */
export const hubWorkerShape = record({
  threadId: id,
  title: or(text, ''),
  needsYou: or(flag, false),
  /** Set once the worker has finished, with or without success. */
  settledAt: nullable(text),
  /** For example "completed", "failed" or "landing". */
  settleOutcome: nullable(text),
  stuckKind: nullable(text),
  resultSummary: nullable(text),
  createdAt: optional(text),
  updatedAt: optional(text),
})
export type HubWorker = ShapeValue<typeof hubWorkerShape>

/** The chats that the phone knows about. */
export interface LoadedThreads {
  threads: ReadonlyMap<string, Thread>
  isBusy: (thread: Thread) => boolean
}

/** Counts the chats of a hub that wait for the user, including the coordinator's. */
export function countWaitingChats(
  {
    coordinatorThreadId,
    needsYouThreadIds,
  }: Pick<ProjectAgentSummary, 'coordinatorThreadId' | 'needsYouThreadIds'>,
  threads: LoadedThreads['threads'],
): number {
  const waitingIds = new Set(needsYouThreadIds)
  const coordinatorChat = threads.get(coordinatorThreadId ?? '')
  // The computer may list only the workers that wait.
  if (coordinatorChat && userRequestOf(coordinatorChat)) waitingIds.add(coordinatorChat.id)
  return waitingIds.size
}

/**
 * Builds the rows for the list of hubs, newest first. A hub has the title of its project (`titleOf`), or else the
 * coordinator's name.
 */
export function hubRows(
  summaries: readonly ProjectAgentSummary[],
  { threads, isBusy }: LoadedThreads,
  titleOf: (projectId: string) => string | undefined,
  withArchived = false,
): Hub[] {
  const collator = new Intl.Collator()
  return listedHubs(summaries, withArchived)
    .map((summary): Hub => {
      const { projectId, coordinatorThreadId, archivedAt, memberThreadIds } = summary
      const coordinatorChatId = coordinatorThreadId ?? ''
      const coordinatorChat = threads.get(coordinatorChatId)
      const times = [coordinatorChatId, ...memberThreadIds].map(id =>
        parseIsoTime(threads.get(id)?.updatedAt),
      )
      return {
        id: projectId,
        name: titleOf(projectId) || summary.coordinatorName || '',
        coordinatorThreadId: coordinatorChatId,
        needsYouCount: countWaitingChats(summary, threads),
        working:
          summary.coordinatorStatus === 'running' ||
          (coordinatorChat !== undefined && isBusy(coordinatorChat)),
        updatedAt: Math.max(0, parseIsoTime(archivedAt), ...times),
        ...(coordinatorChat && { saidAt: lastUserMessageAt(coordinatorChat) }),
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

/** Screens show the groups of chats in this order. */
export const HUB_THREAD_STATES = ['waiting', 'working', 'review', 'landing', 'idle', 'resolved'] as const
export type HubThreadState = (typeof HUB_THREAD_STATES)[number]

export interface HubThread {
  id: string
  title: string
  projectId: string
  state: HubThreadState
  updatedAt: number
  /** The last message in the chat, or else the worker's result. */
  preview: string
  pr: PullRequest | null
}

interface HubThreadsInput extends LoadedThreads {
  summary: Pick<ProjectAgentSummary, 'coordinatorThreadId' | 'memberThreadIds' | 'needsYouThreadIds'>
  workers: readonly HubWorker[]
  /** The last message of each chat, by thread id. */
  previews: ReadonlyMap<string, string>
}

/** Returns the chats of a hub, newest first, without the coordinator's chat. */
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

/**
 * Returns the state that lists show for a chat. Waiting for the user takes precedence over running work, which takes
 * precedence over the outcome of finished work.
 */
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

/** Returns "owner/repository" for the URL of a GitHub pull request. */
export function pullRepo(pullRequestUrl: string): string | null {
  return /^https:\/\/github\.com\/([^/]+\/[^/]+)\/pull\//i.exec(pullRequestUrl)?.[1] ?? null
}
