// Builds a turn as the transcript shows it, from its messages and activities.

import { AGENT_SIGN_IN_PATTERN } from '@/i18n/failures/knownFailureMessages'
import { attachmentFiles } from '../files/attachments'
import { extractAbsolutePathsFromText, referencedFiles } from '../files/referencedFiles'
import type { Thread, ThreadActivity, ThreadMessage } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { firstNonBlankText, omitUndefined, parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import { copy } from '../words/userFacingCopy'
import { ERROR_ACTIVITY_KINDS, TASK_ACTIVITY_KINDS } from './activityKinds'
import type {
  ConversationNoticeItem,
  FileEntry,
  FileScope,
  MediaEntry,
  ReplyTextItem,
  Turn,
  TurnHeaderItem,
  TurnItem,
  TurnOutcome,
  TurnOutcomeItem,
  UserMessageItem,
  WorkEntry,
} from './conversationTypes'
import { extractTurnMetricsAndContext } from './metrics'
import { isProviderRetryNotice, resolveLatestProviderRetryLabel } from './providerRetry'
import { selectRetainedReplyIds, shownReply } from './replies'
import { generatedMedia, isPendingCard, nonMediaCards } from './turnCards'
import {
  collectTurnKnownAbsolutePaths,
  computeTurnEditedFiles,
  extractTurnOutputVideos,
  isSuffixOfKnownPath,
} from './turnFiles'
import type { TurnGroup } from './turnGrouping'
import { doneHeader, type FinishedTurnSummary, liveHeader } from './turnHeader'
import { PROGRESS_ACTIVITY_KINDS, waitedMs } from './turnTiming'
import { toolCalls } from './turnToolCalls'
import { messageOrigin, personText } from './userMessageDisplay'
import { callsAfterWork, foldEntries, type TurnEnd } from './workLog'

interface TurnStatus {
  live: boolean
  turnEnd: TurnEnd
  /** Only set for the last turn of a thread. */
  outcome: TurnOutcome | null
  /** True if the turn continues in the group of a later message. */
  steeredAway: boolean
  /** Set while the agent waits for an answer from the user. */
  waitingFor?: unknown
}

export function buildTurn(
  thread: Thread,
  group: TurnGroup,
  { live, turnEnd, outcome, steeredAway, waitingFor }: TurnStatus,
): Turn {
  const { id, activities } = group
  const replies = repliesOf(group, outcome)
  const visibleReply = shownReply(replies, live, activities, waitingFor !== undefined)
  const visibleReplyIds = live ? new Set<string>() : retainedReplyIds(replies, activities)
  if (visibleReply) visibleReplyIds.add(visibleReply.id)
  // Index of the first reply that is shown below the work log. It follows the last reply that is folded into the log.
  const firstBelow = 1 + replies.findLastIndex(({ id }) => !visibleReplyIds.has(id))
  const repliesBelow = replies.slice(firstBelow)
  const log = foldEntries(group, new Set(repliesBelow.map(({ id }) => id)), live, turnEnd)
  const startedAt = startTimeOf(group)
  // The end of the desktop's turn belongs to the last group of that turn.
  const endedTurn = thread.latestTurn?.turnId === group.turnId && !steeredAway ? thread.latestTurn : null
  const summary = live ? null : summarizeFinishedTurn(group, startedAt, replies, endedTurn, turnEnd)
  const header = summary
    ? doneHeader(thread, group, startedAt, log, summary)
    : liveHeader(thread, group, startedAt, log)

  const scope = omitUndefined<FileScope>({
    projectId: thread.projectId || undefined,
    worktreePath: thread.worktreePath || undefined,
    threadId: thread.id || undefined,
  })
  const knownAbsolutePaths = collectTurnKnownAbsolutePaths(activities)
  const isCurrent = (card: MediaEntry | TurnItem) => !(turnEnd && isPendingCard(card))
  const generated = generatedMedia(activities, id, scope).filter(isCurrent)
  const namedVideos = extractTurnOutputVideos(activities, live ? [] : replies, generated, id, scope)
  const allMedia = [...generated, ...namedVideos]
  const files =
    visibleReply && !visibleReply.streaming
      ? filesOf(group, replies, { ...scope, touched: knownAbsolutePaths }, allMedia)
      : []
  // Don't show a video twice. A reply may name it by the end of its path, while `files` contains the full path.
  const paths = files.flatMap(({ ref }) => ('path' in ref ? ref.path.replaceAll('\\', '/') : []))
  const media = allMedia.filter(
    entry => entry.status !== 'ready' || !isSuffixOfKnownPath(entry.file.id, paths),
  )

  const repliesAmongWork = replies.slice(0, firstBelow).filter(reply => visibleReplyIds.has(reply.id))
  const items: TurnItem[] = [
    ...userItems(group.user),
    ...(header ? insertReplies(header, repliesAmongWork, scope) : []),
    ...repliesBelow.map(reply => textItem(reply, scope)),
    ...(files.length > 0 ? [{ type: 'files' as const, id: `${visibleReply?.id}:files`, files }] : []),
    ...(media.length > 0 ? [{ type: 'media' as const, id: `${id}:media`, media }] : []),
    ...nonMediaCards(activities).filter(isCurrent),
    ...(outcome
      ? outcomeItems(group, outcome)
      : noticeItems(thread, group, replies, { live, isStopped: endedTurn?.state === 'interrupted' })),
  ]
  return omitUndefined<Turn>({
    id,
    items,
    completedAt: summary?.completedAt,
    footer: summary?.footer,
    durationMs: summary?.durationMs,
    metrics: extractTurnMetricsAndContext(activities).metrics,
    copyText: replies.map(reply => reply.text).join('\n\n'),
    knownAbsolutePaths: knownAbsolutePaths.length > 0 ? knownAbsolutePaths : undefined,
    editedFiles: summary?.editedFiles.length ? summary.editedFiles : undefined,
  })
}

function retainedReplyIds(
  replies: readonly ThreadMessage[],
  activities: readonly ThreadActivity[],
): Set<string> {
  if (replies.length < 2) return new Set()
  return selectRetainedReplyIds(replies, toolCalls(activities).values(), activities)
}

/**
 * Splits the work log at the replies that stay visible, so that each of them keeps its position and has its own menu.
 */
function insertReplies(
  work: TurnHeaderItem,
  replies: readonly ThreadMessage[],
  scope: FileScope,
): TurnItem[] {
  if (replies.length === 0) return [work]
  const items: TurnItem[] = []
  let entries: WorkEntry[] = []
  for (const entry of work.entries) {
    const reply = replies.find(({ id }) => id === entry.id)
    if (reply) {
      if (entries.length > 0) items.push({ ...work, id: `${work.id}:${entry.id}`, entries })
      items.push(textItem(reply, scope))
      entries = []
    } else entries.push(entry)
  }
  // Give the last part the id of the live header. If the user has opened it to read the steps, it then stays open.
  return [...items, { ...work, entries }]
}

function summarizeFinishedTurn(
  group: TurnGroup,
  startedAt: number,
  replies: readonly ThreadMessage[],
  endedTurn: Thread['latestTurn'],
  turnEnd: TurnEnd,
): FinishedTurnSummary {
  const completedAt = parseIsoTime(endedTurn?.completedAt) || lastReportAt(group, startedAt)
  return {
    completedAt,
    durationMs: Math.max(0, completedAt - startedAt - waitedMs(group.activities, startedAt, completedAt)),
    footer: replies.length > 0,
    editedFiles: computeTurnEditedFiles(callsAfterWork(group.activities, turnEnd)),
  }
}

function userItems(message: ThreadMessage | null): TurnItem[] {
  if (!message) return []
  const { id, text, attachments = [], createdAt } = message
  const files = attachmentFiles(attachments)
  const otherCount = attachments.length - files.length
  const items: TurnItem[] = files.length > 0 ? [{ type: 'files', id: `${id}:files`, files, own: true }] : []
  if (text || otherCount > 0 || files.length === 0)
    items.push(
      omitUndefined<UserMessageItem>({
        type: 'user',
        id,
        text: personText(text),
        at: parseIsoTime(createdAt),
        attachments: otherCount || undefined,
        origin: messageOrigin(message),
      }),
    )
  return items
}

/** May be followed by a complete error page. */
const REQUEST_ERROR = /^(?:api error:\s*\d|error:\s*provider adapter request failed\b)/i

/** A longer reply that contains a sign-in error is the agent's own answer, for example about a failed login. */
const MAX_SIGN_IN_ERROR_CHARS = 400

const isProviderError = (text: string) =>
  REQUEST_ERROR.test(text) ||
  (text.length <= MAX_SIGN_IN_ERROR_CHARS && !/\n\s*\n/.test(text) && AGENT_SIGN_IN_PATTERN.test(text))

const findLastError = memoizePerObject((activities: readonly ThreadActivity[]) =>
  activities.findLast(({ kind }) => ERROR_ACTIVITY_KINDS.has(kind)),
)

function errorTextOf(error: ThreadActivity | undefined): string | undefined {
  const { message, detail } = recordOrEmpty(error?.payload)
  return firstNonBlankText(message, detail)
}

/** The agent's replies, except those that only repeat the error with which the turn failed. */
function repliesOf({ assistant, activities }: TurnGroup, outcome: TurnOutcome | null): ThreadMessage[] {
  const error = findLastError(activities)
  const isFailing = (outcome && outcome.state !== 'stopped') || error
  const detail = outcome && 'detail' in outcome ? outcome.detail : undefined
  const errorText = (detail ?? errorTextOf(error))?.trim()
  return assistant.filter(({ text: rawText }) => {
    const text = rawText.trim()
    return text && !(isFailing && (text === errorText || isProviderError(text)))
  })
}

function startTimeOf({ activities, user, startedAt }: TurnGroup): number {
  const started = activities.find(({ kind }) => kind === 'turn.started')
  return parseIsoTime((started ?? user)?.createdAt) || startedAt
}

function lastReportAt({ assistant, activities }: TurnGroup, startedAt: number): number {
  const times = [
    ...assistant.map(({ updatedAt }) => updatedAt),
    // Ignore background tasks, because they may end hours after the turn.
    ...activities.map(({ kind, createdAt }) => (TASK_ACTIVITY_KINDS.has(kind) ? null : createdAt)),
  ]
  return times.reduce<number>((latest, time) => Math.max(latest, parseIsoTime(time)), startedAt)
}

function textItem({ id, text, streaming }: ThreadMessage, fileScope: FileScope): ReplyTextItem {
  return { type: 'text', id, text, fileScope, ...(streaming && { streaming }) }
}

/**
 * Maximum number of files shown for a turn. The computer is asked about each file, and a reply that names more is just
 * a listing.
 */
const MAX_FILES = 100

/** The files shown under the answer: those that the agent attached, and those that any reply names. */
function filesOf(
  { user, assistant }: TurnGroup,
  replies: readonly ThreadMessage[],
  scope: FileScope & { touched: readonly string[] },
  media: readonly MediaEntry[],
): FileEntry[] {
  const mediaPaths = new Set(media.map(entry => (entry.status === 'ready' ? entry.file.id : undefined)))
  const files = new Map<string, FileEntry>()
  const messages = user ? [user, ...assistant] : assistant
  const mentionedPaths = messages.flatMap(({ text }) => extractAbsolutePathsFromText(text))
  const knownAbsolutePaths = [...scope.touched, ...mentionedPaths]
  for (const file of [
    ...assistant.flatMap(({ attachments }) => attachmentFiles(attachments)),
    ...replies.flatMap(reply => referencedFiles(reply.text, { ...scope, knownAbsolutePaths })),
  ]) {
    const isInMedia = 'path' in file.ref && mediaPaths.has(file.ref.path)
    if (!isInMedia && !files.has(file.id)) files.set(file.id, file)
    if (files.size === MAX_FILES) break
  }
  return [...files.values()]
}

function outcomeItems({ id, turnId }: TurnGroup, outcome: TurnOutcome): TurnOutcomeItem[] {
  if (outcome.state === 'limit') return []
  return [{ type: 'outcome', id: `${id}:outcome`, turnId, ...outcome }]
}

function noticeItems(
  thread: Thread,
  group: TurnGroup,
  replies: readonly ThreadMessage[],
  { live, isStopped }: { live: boolean; isStopped: boolean },
): ConversationNoticeItem[] {
  const { id, activities } = group
  const notices: ConversationNoticeItem[] = []
  const error = findLastError(activities)
  const text = errorTextOf(error) ?? error?.summary
  const isRetry = text !== undefined && isProviderRetryNotice(text)
  const isOver = isRetry
    ? isRetryOver(group, live)
    : !live && error && hasRecovered(thread, group, error, replies)
  if (error && text !== undefined && !isOver)
    notices.push({ type: 'notice', id: error.id, text, error: true })
  if (!live && isStopped) notices.push({ type: 'notice', id: `${id}:stopped`, text: copy.stopped })
  return notices
}

/** Whether the agent still replied after the error, and then finished normally. */
function hasRecovered(
  { latestTurn, activities = [] }: Thread,
  { turnId }: TurnGroup,
  error: ThreadActivity,
  replies: readonly ThreadMessage[],
): boolean {
  // The other kinds of errors end the turn.
  if (error.kind !== 'runtime.error' || turnId === null) return false
  // Search the complete thread. If the user sent another message during the turn, the turn ended in a later group.
  const completion = activities.findLast(
    activity => activity.kind === 'turn.completed' && activity.turnId === turnId,
  )
  const { errorMessage, errorInfo } = recordOrEmpty(completion?.payload)
  if (firstNonBlankText(errorMessage, errorInfo)) return false
  // The activity may arrive after the state of the turn.
  const isCompleted = latestTurn?.turnId === turnId ? latestTurn.state === 'completed' : completion
  return (
    !!isCompleted && replies.some(({ updatedAt }) => parseIsoTime(updatedAt) > parseIsoTime(error.createdAt))
  )
}

/** True if the provider has stopped retrying, because the turn has continued or ended. */
function isRetryOver({ activities, turnId }: TurnGroup, live: boolean): boolean {
  const last = activities.at(-1)
  return (
    !live ||
    (last !== undefined && PROGRESS_ACTIVITY_KINDS.has(last.kind)) ||
    resolveLatestProviderRetryLabel(activities, turnId) === undefined
  )
}
