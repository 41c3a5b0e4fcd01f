// The computer's summaries of its Tarnbots and hubs, and the list rows that the phone builds from them.

import { userRequestOf } from '../adapter/activityStatus'
import { hasFinished } from '../adapter/listedProjectsAndChats'
import type { Tarnbot } from '../adapter/workspaceCatalog'
import { harnessOf } from '../agentProviders'
import { lastUserMessageAt } from '../conversation/threadBusyState'
import { personText } from '../conversation/userMessageDisplay'
import type { Thread, ThreadMessage } from '../live/projectAndThreadRecords'
import { flag, id, list, nullable, or, record, type ShapeValue, text } from '../shapes/shapes'
import { parseIsoTime } from '../tools/payloadValues'
import { faceOf, tarnbotInk } from './tarnbotAvatarsAndColors'

const agentSummaryShape = record({
  /** "tarnbot" or "hub". */
  agentKind: or(text, ''),
  projectId: id,
  configured: or(flag, false),
  coordinatorName: nullable(text),
  /** The agent's own chat. */
  coordinatorThreadId: nullable(text),
  /** Key of the agent's avatar. */
  coordinatorIcon: nullable(text),
  /** For Tarnbots a key of `TARNBOT_TONES`, for hubs a hex color such as #2c64f0. */
  coordinatorColor: nullable(text),
  /** "running", "paused", "stopped", "idle" … */
  coordinatorStatus: or(text, ''),
  pausedAt: nullable(text),
  archivedAt: nullable(text),
  /** IDs of the workers' chats. */
  memberThreadIds: or(list(text), []),
  needsYouThreadIds: or(list(text), []),
  linkedProjectIds: or(list(text), []),
})
export type ProjectAgentSummary = ShapeValue<typeof agentSummaryShape>

export const agentSummariesShape = record({ summaries: list(agentSummaryShape) })

export function listedTarnbots(agentSummaries: readonly ProjectAgentSummary[]): ProjectAgentSummary[] {
  return listedAllTarnbots(agentSummaries).filter(({ archivedAt }) => !archivedAt)
}

/** Includes archived Tarnbots. */
export function listedAllTarnbots(agentSummaries: readonly ProjectAgentSummary[]): ProjectAgentSummary[] {
  return agentSummaries.filter(
    ({ agentKind, configured, coordinatorThreadId }) =>
      agentKind === 'tarnbot' && configured && !!coordinatorThreadId,
  )
}

export function listedHubs(
  summaries: readonly ProjectAgentSummary[],
  withArchived = false,
): ProjectAgentSummary[] {
  return summaries.filter(
    ({ agentKind, configured, coordinatorThreadId, archivedAt }) =>
      agentKind !== 'tarnbot' && configured && !!coordinatorThreadId && (withArchived || !archivedAt),
  )
}

export const isAgentPaused = ({ pausedAt, coordinatorStatus }: ProjectAgentSummary) =>
  !!pausedAt || coordinatorStatus === 'paused'

export function tarnbotStatus(
  summary: ProjectAgentSummary,
  thread: Thread | undefined,
  busy: boolean,
): Tarnbot['status'] {
  if (summary.needsYouThreadIds.length > 0 || (thread && userRequestOf(thread))) return 'needs-you'
  if (isAgentPaused(summary)) return 'idle'
  return busy || summary.coordinatorStatus === 'running' ? 'working' : 'idle'
}

/** The last message of a chat, shortened. */
export interface LastMessage {
  /** Empty if there are no messages yet. */
  text: string
  /** True if the user wrote last, even if that message has no text. */
  isOwn: boolean
}

const NO_MESSAGE: LastMessage = { text: '', isOwn: false }

interface ChatDetails {
  /** True while the chat is working. */
  busy?: boolean
  lastMessage?: LastMessage
  /** Display name of the model. */
  modelName?: string
}

export function tarnbotFromSummary(
  summary: ProjectAgentSummary,
  thread: Thread | undefined,
  { busy = false, lastMessage = NO_MESSAGE, modelName }: ChatDetails = {},
): Tarnbot {
  const { projectId, coordinatorThreadId, coordinatorName, coordinatorIcon, coordinatorColor } = summary
  return {
    id: projectId,
    ...(coordinatorThreadId && { chatId: coordinatorThreadId }),
    name: coordinatorName || 'Tarn',
    mascot: faceOf(coordinatorIcon).key,
    color: tarnbotInk(coordinatorIcon, coordinatorColor),
    projectIds: [...summary.linkedProjectIds],
    unread: 0,
    status: tarnbotStatus(summary, thread, busy),
    ...(isAgentPaused(summary) && { paused: true }),
    lastMessage: lastMessage.text,
    ...(lastMessage.isOwn && { isLastMessageOwn: true }),
    ...(thread && hasFinished(thread) && { finished: true }),
    lastActiveAt: thread ? lastActivityAt(thread) : 0,
    ...(thread && {
      saidAt: lastUserMessageAt(thread),
      harness: harnessOf(thread.modelSelection.provider),
      model: modelName ?? thread.modelSelection.model,
    }),
  }
}

function lastActivityAt({ latestTurn, latestUserMessageAt, createdAt }: Thread): number {
  return parseIsoTime(latestTurn?.completedAt ?? latestUserMessageAt ?? createdAt)
}

const MAX_LINE_CHARS = 400

export function findLastMessage(
  chatMessages: readonly Pick<ThreadMessage, 'role' | 'text'>[] = [],
): LastMessage {
  const hasText = ({ role, text }: { role: string; text: string }) =>
    (role === 'assistant' || role === 'user') && text.trim() !== ''
  const last = chatMessages.findLast(hasText)
  const text = last?.role === 'user' ? personText(last.text) : (last?.text ?? '')
  // The user's last message may consist of files only.
  const isOwn = chatMessages.findLast(message => message.role === 'user' || hasText(message))?.role === 'user'
  return { text: text.trim().slice(0, MAX_LINE_CHARS), isOwn }
}
