// Whether what the user said has arrived. It is asked before anything is said again: no computer has to notice that it
// heard the same before.
import { delay, withTimeout } from '../clock'
import { lastUserMessageAt } from '../conversation/busy'
import { deliveryStatus, UnconfirmedRequestError, unreachableError } from '../link/failures'
import type { Thread } from '../live/records'
import { PROJECTS_AND_THREADS_TOPIC } from '../live/syncTracker'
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
import type { Computer } from './computer'
import { RESPONSE_TIMEOUT_MS, WAIT_FOR_LINK_OPTIONS } from './lostResponses'
import { CLOCK_TOLERANCE_MS } from './pendingStops'

/** So long a computer may still tell how things stood before. */
const SETTLE_MS = 1300

/** Only what tells an attempt. Where that is odd the question fails: guessing would lose or double a message. */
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
 * What the computer has of the chat and of a message in it, which was said at that time of its clock; null when it does not
 * know the chat.
 */
export async function findEarlierAttempt(
  computer: Computer,
  threadId: string,
  messageId: string,
  saidAt = 0,
) {
  const { live, phone } = computer
  const { sync } = live
  const containsMessage = (chat: { messages?: readonly { id: string }[] }) =>
    chat.messages?.some(({ id }) => id === messageId) ?? false
  const isMessageCached = () => containsMessage(live.cached(threadId) ?? {})
  if (!isMessageCached()) {
    const messageSynced = sync
      .whenSynced(threadId)
      .then(() => isMessageCached() || new Promise<never>(() => {}))
    // Another window may have sent it just now.
    await Promise.race([messageSynced, waitUntilSettled(computer, threadId, phone.clock.now())])
  }
  const [cached, listed] = [live.cached(threadId), live.threadSummaryIfSynced(threadId)]
  // A long chat takes a slow network longer than any message should wait, and mostly nobody has spoken there since.
  const isCacheCurrent = listed
    ? cached && lastUserMessageAt(cached) === lastUserMessageAt(listed)
    : !live.hasSyncedLists && sync.isSynced(threadId)
  if (cached && (isCacheCurrent || isMessageCached()))
    return toAttempt(live.newestThreadVersion(threadId) ?? cached, isMessageCached())
  if (listed && lastUserMessageAt(listed) < saidAt - CLOCK_TOLERANCE_MS) return toAttempt(listed, false)
  // One that is held is on its way already. Of one that was just deleted nothing would ever come.
  const chat = await (cached && listed
    ? live.getSyncedFullThread(threadId, RESPONSE_TIMEOUT_MS).catch(nullIfGone(computer, threadId))
    : fetchChatThread(computer, threadId))
  return chat && toAttempt(chat, containsMessage(chat))
}

/** As the computer has it now; null when it has none. */
export async function fetchChatThread(computer: Computer, threadId: string) {
  await waitUntilSettled(computer, threadId)
  const payload = { threadId }
  return computer
    .query('orchestration.getThreadDetailSnapshot', payload, snapshotShape, {
      timeoutMs: RESPONSE_TIMEOUT_MS,
    })
    .then(({ thread }) => thread ?? null)
    .catch(nullIfGone(computer, threadId))
}

/** No to the question how a chat stands is none to what was said in it. */
const nullIfGone = (computer: Computer, threadId: string) => (failure: unknown) => {
  if (deliveryStatus(failure) !== 'refused') throw failure
  // Some computers tell nothing of what they don't have. Others just don't say what they have.
  if (computer.live.hasSyncedLists && !computer.live.threads.has(threadId)) return null
  throw new UnconfirmedRequestError()
}

/** In the lists, or in full. To ask anew would bring the answer behind both. */
function waitUntilSettled(computer: Computer, threadId: string, since = 0): Promise<void> {
  const { live, phone, link } = computer
  const { sync } = live
  const settle = async () => {
    const synced = Promise.race([sync.whenSynced(PROJECTS_AND_THREADS_TOPIC), sync.whenSynced(threadId)])
    await withTimeout(phone.clock, WAIT_FOR_LINK_OPTIONS.sendWithinMs, synced, unreachableError)
    const unsettledMs = Math.max(sync.activeSince, since) + SETTLE_MS - phone.clock.now()
    if (unsettledMs > 0) await delay(phone.clock, unsettledMs)
    // News may come haltingly.
    await computer.receivePendingEvents(WAIT_FOR_LINK_OPTIONS.sendWithinMs)
  }
  const settled = settle()
  link.deferLongStreams(settled)
  return settled
}

const toAttempt = (chat: ShapeValue<typeof threadShape> | Thread, hasMessage: boolean) => ({
  ...chat,
  hasMessage,
})
