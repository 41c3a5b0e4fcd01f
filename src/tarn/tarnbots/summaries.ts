// What the computer tells of its project agents in short, and the rows that the phone makes of it. Hubs are told in
// the same list.
import type { Tarnbot } from '../adapter/records'
import { wishOf } from '../adapter/standing'
import { harnessOf } from '../agentProviders'
import { lastSaidAt } from '../conversation/busy'
import { personText } from '../conversation/userText'
import type { Thread, ThreadMessage } from '../live/records'
import { flag, id, list, nullable, or, record, type Shaped, text } from '../shapes/shapes'
import { timeOf } from '../tools/payload'
import { faceOf, tarnbotInk } from './faces'

/**
 * Reads the computer's list of project agents into checked records, splits them into Tarnbots and
 * hubs, and builds the phone's row from a single summary. The summary gives a row its name, face,
 * colour and part of its status; the coordinator's thread adds times, harness and model, and the
 * caller passes in whether the chat is busy and what its preview says. A row can also be built
 * without a thread, and then counts as last active at 0.
 */
const agentSummary = record({
  /** "tarnbot" or "hub". */
  agentKind: or(text, ''),
  projectId: id,
  configured: or(flag, false),
  coordinatorName: nullable(text),
  /** Its chat. */
  coordinatorThreadId: nullable(text),
  /** The key of its face. */
  coordinatorIcon: nullable(text),
  /** A key of `TARNBOT_TONES`. */
  coordinatorColor: nullable(text),
  /** "running", "paused", "stopped", "idle" … */
  coordinatorStatus: or(text, ''),
  pausedAt: nullable(text),
  archivedAt: nullable(text),
  /** Its workers. */
  memberThreadIds: or(list(text), []),
  needsYouThreadIds: or(list(text), []),
  linkedProjectIds: or(list(text), []),
})
export type ProjectAgentSummary = Shaped<typeof agentSummary>

export const agentSummaries = record({ summaries: list(agentSummary) })

export function listedTarnbots(summaries: readonly ProjectAgentSummary[]): ProjectAgentSummary[] {
  return listedAllTarnbots(summaries).filter(({ archivedAt }) => !archivedAt)
}

/** With the archived ones. */
export function listedAllTarnbots(summaries: readonly ProjectAgentSummary[]): ProjectAgentSummary[] {
  // `configured` falls back to false and the chat ID may be null, so a summary that lacks either
  // is left out.
  return summaries.filter(
    ({ agentKind, configured, coordinatorThreadId }) =>
      agentKind === 'tarnbot' && configured && !!coordinatorThreadId,
  )
}

export function listedHubs(
  summaries: readonly ProjectAgentSummary[],
  withArchived = false,
): ProjectAgentSummary[] {
  // Whatever isn't exactly "tarnbot" counts as a hub, including the empty kind that stands in for
  // an unreadable one.
  return summaries.filter(
    ({ agentKind, configured, coordinatorThreadId, archivedAt }) =>
      agentKind !== 'tarnbot' && configured && !!coordinatorThreadId && (withArchived || !archivedAt),
  )
}

export const isPaused = ({ pausedAt, coordinatorStatus }: ProjectAgentSummary) =>
  !!pausedAt || coordinatorStatus === 'paused'

export function tarnbotStatus(
  summary: ProjectAgentSummary,
  thread: Thread | undefined,
  busy: boolean,
): Tarnbot['status'] {
  // Comes before the pause check, so a paused agent with one entry in `needsYouThreadIds` still
  // gives "needs-you".
  if (summary.needsYouThreadIds.length > 0 || (thread && wishOf(thread))) return 'needs-you'
  // A pause outranks work: with `pausedAt` set and `busy` true, the result is "idle".
  if (isPaused(summary)) return 'idle'
  return busy || summary.coordinatorStatus === 'running' ? 'working' : 'idle'
}

interface Said {
  /** The chat is at work. */
  busy?: boolean
  /** The last line. */
  preview?: string
  /** As people know the model. */
  modelName?: string
}

export function tarnbotFromSummary(
  summary: ProjectAgentSummary,
  thread: Thread | undefined,
  { busy = false, preview = '', modelName }: Said = {},
): Tarnbot {
  const { projectId, coordinatorThreadId, coordinatorName, coordinatorIcon, coordinatorColor } = summary
  // The conditional spreads leave a key out entirely instead of setting it to undefined or null.
  // The name uses `||`, so an empty one also becomes "Tarn".
  return {
    id: projectId,
    ...(coordinatorThreadId && { chatId: coordinatorThreadId }),
    name: coordinatorName || 'Tarn',
    mascot: faceOf(coordinatorIcon).key,
    color: tarnbotInk(coordinatorIcon, coordinatorColor),
    projectIds: [...summary.linkedProjectIds],
    unread: 0,
    status: tarnbotStatus(summary, thread, busy),
    ...(isPaused(summary) && { paused: true }),
    lastMessage: preview,
    lastActiveAt: thread ? lastActivity(thread) : 0,
    ...(thread && {
      saidAt: lastSaidAt(thread),
      harness: harnessOf(thread.modelSelection.provider),
      model: modelName ?? thread.modelSelection.model,
    }),
  }
}

function lastActivity({ latestTurn, latestUserMessageAt, createdAt }: Thread): number {
  // A latest turn without a completion time falls through to the user's last message, and a thread
  // with neither counts from its creation.
  return timeOf(latestTurn?.completedAt ?? latestUserMessageAt ?? createdAt)
}

const LONGEST_LINE = 400

/** Empty when nothing was said yet. */
export function lastSpokenLine(messages: readonly Pick<ThreadMessage, 'role' | 'text'>[] = []): string {
  // Searches from the end and skips blank texts and other roles: after "Done" and then "  " from
  // the assistant, "Done" is found.
  const last = messages.findLast(
    ({ role, text }) => (role === 'assistant' || role === 'user') && text.trim() !== '',
  )
  if (!last) return ''
  // Trimming comes before the cut, so outer blanks don't use up the 400. If `personText` leaves
  // nothing, the result is empty and no earlier message is tried.
  return (last.role === 'user' ? personText(last.text) : last.text).trim().slice(0, LONGEST_LINE)
}
