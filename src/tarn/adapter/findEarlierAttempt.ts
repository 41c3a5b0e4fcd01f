// Finds out whether a message has already reached the computer. The phone checks this before it sends a message again,
// so that the message doesn't appear twice.
import { delay, withTimeout } from '../clock'
import { lastUserMessageAt } from '../conversation/threadBusyState'
import { deliveryStatus, RequestOutcomeUnknownError, unreachableError } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import { PROJECTS_AND_THREADS_TOPIC } from '../live/syncStatusTracker'
import {
  id,
  ifAbsent,
  list,
  nullable,
  oneOf,
  optional,
  or,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { parseIsoTime } from '../tools/payloadValues'
import type { ComputerClient } from './computerClient'
import { RESPONSE_TIMEOUT_MS, WAIT_FOR_CONNECTION_OPTIONS } from './lostResponses'
import { CLOCK_TOLERANCE_MS } from './pendingStops'

/** After a reconnect, the computer may still report an older state for this long. */
export const SETTLE_MS = 1300

/**
 * Only the fields that are needed to recognize an earlier attempt. An invalid message makes the query fail, because a
 * wrong guess would lose or duplicate a message.
 */
const threadShape = record({
  title: or(text, ''),
  archivedAt: nullable(text),
  runtimeMode: optional(text),
  interactionMode: optional(oneOf('default', 'plan')),
  messages: ifAbsent(list(record({ id, text: or(text, '') })), []),
  latestTurn: nullable(record({ turnId: optional(text) })),
})
const snapshotShape = ifAbsent(record({ thread: ifAbsent(threadShape) }), {})

/**
 * Looks for a chat, and for a message in it that was sent at `sentAt` (by the computer's clock). The result contains
 * the chat's fields, and `hasMessage`. Null if the computer doesn't have the chat. Without a `messageId`, only looks
 * for the chat.
 */
export async function findEarlierAttempt(
  computer: ComputerClient,
  threadId: string,
  messageId?: string,
  sentAt = 0,
) {
  const attempt = await findAttemptInThread(computer, threadId, messageId, sentAt)
  if (!attempt || attempt.hasMessage || !messageId || !sentAt) return attempt
  const hasMessage = await hasArrivedInEarlierThread(computer, threadId, messageId, sentAt)
  return { ...attempt, hasMessage }
}

/**
 * A Tarnbot that was restarted may continue in a new thread. A message that was sent before is then in one of the
 * Tarnbot's other threads. Returns false at once if the thread is older than the message, because reading all threads
 * of a project with many workers would delay the message.
 */
async function hasArrivedInEarlierThread(
  computer: ComputerClient,
  threadId: string,
  messageId: string,
  sentAt: number,
): Promise<boolean> {
  const { projects, threads } = computer.live
  const { projectId = '', createdAt } = threads.get(threadId) ?? {}
  if (projects.get(projectId)?.kind !== 'group') return false
  if (parseIsoTime(createdAt) < sentAt - CLOCK_TOLERANCE_MS) return false
  for (const thread of threads.values()) {
    if (thread.projectId !== projectId || thread.id === threadId) continue
    if (lastUserMessageAt(thread) < sentAt - CLOCK_TOLERANCE_MS) continue
    const chat = await fetchChatThread(computer, thread.id)
    if (chat?.messages.some(({ id }) => id === messageId)) return true
  }
  return false
}

async function findAttemptInThread(
  computer: ComputerClient,
  threadId: string,
  messageId: string | undefined,
  sentAt: number,
) {
  const { live, phone } = computer
  const { sync } = live
  // Check this before waiting. An event could reveal the computer's time in the meantime, but `sentAt` stays as it is.
  const isSentAtReliable = phone.isComputerTimeKnown?.() !== false
  const containsMessage = (chat: { messages?: readonly { id: string }[] }) =>
    chat.messages?.some(({ id }) => id === messageId) ?? false
  const isMessageCached = () => containsMessage(live.cached(threadId) ?? {})
  if (!isMessageCached()) {
    const messageSynced = sync
      .whenSynced(threadId)
      .then(() => isMessageCached() || new Promise<never>(() => {}))
    // Another window may have sent the message just now, so wait until the phone's copy is up to date.
    await Promise.race([messageSynced, waitUntilSettled(computer, threadId, phone.clock.now())])
  }
  const [cachedThread, threadSummary] = [live.cached(threadId), live.threadSummaryIfSynced(threadId)]
  // Don't read the full thread if the phone's copy is current, which is usually the case. On a slow network, a long
  // chat would delay the message.
  const isCacheCurrent = threadSummary
    ? cachedThread && lastUserMessageAt(cachedThread) === lastUserMessageAt(threadSummary)
    : !live.hasSyncedLists && sync.isSynced(threadId)
  if (cachedThread && (isCacheCurrent || isMessageCached()))
    return toAttempt(live.newestThreadVersion(threadId) ?? cachedThread, isMessageCached())
  // If the phone's clock may be ahead, `sentAt` can be later than the message's time on the computer.
  const isUnchangedSince =
    threadSummary && isSentAtReliable && lastUserMessageAt(threadSummary) < sentAt - CLOCK_TOLERANCE_MS
  if (threadSummary && (!messageId || isUnchangedSince)) return toAttempt(threadSummary, false)
  // A thread that is cached and listed is already being synced, so wait for that. A thread that isn't listed may have
  // been deleted, and would never be synced.
  const chat = await (cachedThread && threadSummary
    ? live.getSyncedFullThread(threadId, RESPONSE_TIMEOUT_MS).catch(nullIfGone(computer, threadId))
    : fetchChatThread(computer, threadId))
  return chat && toAttempt(chat, containsMessage(chat))
}

/** Reads the chat as the computer has it now. Null if the computer doesn't have it. */
export async function fetchChatThread(computer: ComputerClient, threadId: string) {
  await waitUntilSettled(computer, threadId)
  const payload = { threadId }
  return computer
    .query('orchestration.getThreadDetailSnapshot', payload, snapshotShape, {
      timeoutMs: RESPONSE_TIMEOUT_MS,
    })
    .then(({ thread }) => thread ?? null)
    .catch(nullIfGone(computer, threadId))
}

/**
 * If the computer refuses to read a chat because the chat is gone, returns null. After any other refusal, it is still
 * unknown whether the message has arrived.
 */
const nullIfGone = (computer: ComputerClient, threadId: string) => (failure: unknown) => {
  if (computer.live.isRefusedBecauseGone(threadId, failure)) return null
  throw deliveryStatus(failure) === 'refused' ? new RequestOutcomeUnknownError() : failure
}

/**
 * Waits until the lists or the full thread are up to date, and until `SETTLE_MS` after the last reconnect and after
 * `since`. A new request wouldn't be faster, because its response would arrive after the lists and the thread.
 */
function waitUntilSettled(computer: ComputerClient, threadId: string, since = 0): Promise<void> {
  const { live, phone, link } = computer
  const { sync } = live
  const settle = async () => {
    const synced = Promise.race([sync.whenSynced(PROJECTS_AND_THREADS_TOPIC), sync.whenSynced(threadId)])
    await withTimeout(phone.clock, WAIT_FOR_CONNECTION_OPTIONS.sendWithinMs, synced, unreachableError)
    const unsettledMs = Math.max(sync.activeSince, since) + SETTLE_MS - phone.clock.now()
    if (unsettledMs > 0) await delay(phone.clock, unsettledMs)
    // More events may still be on their way.
    await computer.receivePendingEvents(WAIT_FOR_CONNECTION_OPTIONS.sendWithinMs)
  }
  const settled = settle()
  link.deferLargeStreams(settled)
  return settled
}

const toAttempt = (chat: ShapeValue<typeof threadShape> | Thread, hasMessage: boolean) => ({
  ...chat,
  hasMessage,
})
