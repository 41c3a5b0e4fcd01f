// Just before an action is sent, checks that its target is still as the user saw it (`seen`). If it has changed, the
// user sees the new state and has to decide again.
import { t } from '@/i18n'
import { type Clock, delay, withTimeout } from '../clock'
import { lastUserMessageAt } from '../conversation/threadBusyState'
import { deliveryStatus, slowConnectionError, TarnRpcError, unreachableError } from '../link/requestErrors'
import { MAX_SEND_DELAY_MS } from '../link/requestTagKinds'
import type { SendTimeLimit } from '../link/validatedRequests'
import type { Thread } from '../live/projectAndThreadRecords'
import { PROJECTS_AND_THREADS_TOPIC } from '../live/syncStatusTracker'
import { reattachUnparsedData } from '../shapes/shapes'
import { structuralEqual, withoutNulls } from '../structuralEqual'
import { parseIsoTime } from '../tools/payloadValues'
import type { ComputerClient } from './computerClient'
import { SETTLE_MS } from './findEarlierAttempt'
import type { WithLastMessageTime } from './workspaceCatalog'

/** Time limit for the check before an action. Both are sent within a few seconds or not at all. */
export const SEND_PROMPTLY: SendTimeLimit = { sendWithinMs: MAX_SEND_DELAY_MS }

/** Long enough for an open link to send a request that is ready. */
const MIN_SEND_DELAY_MS = 100

/**
 * For a change that may have to wait for earlier ones. Returns a function that returns the time left to send the change.
 * If earlier changes took longer than that, the change is still sent over an open link, but no longer waits for one.
 */
export function trackTimeToSend(clock: Clock): () => SendTimeLimit {
  const deadline = clock.now() + MAX_SEND_DELAY_MS
  return () => ({ sendWithinMs: Math.max(MIN_SEND_DELAY_MS, deadline - clock.now()) })
}

export class ChangedOnComputerError extends TarnRpcError {
  override name = 'ChangedSince'

  constructor() {
    super(t('This has changed on your computer in the meantime. Check the latest version, then try again.'))
  }
}

/**
 * Throws if something has changed since the user saw it. `seenValue` is undefined if the user saw nothing that could
 * change. A missing field equals null, because computers may send null in one place and leave the field out in another.
 */
export function expectUnchanged<Seen>(seenValue: Seen | undefined, currentValue: Seen | undefined): void {
  if (seenValue === undefined) return
  const [seenData, currentData] = [seenValue, currentValue].map(value =>
    withoutNulls([reattachUnparsedData(value)]),
  )
  if (!structuralEqual(seenData, currentData)) throw new ChangedOnComputerError()
}

/** For deletions. If the target no longer exists (`currentValue` is undefined), this doesn't throw. */
export function expectUnchangedOrDeleted<Seen>(
  seenValue: Seen | undefined,
  currentValue: Seen | undefined,
): void {
  if (currentValue !== undefined) expectUnchanged(seenValue, currentValue)
}

/**
 * For deleting a chat. Throws if a person has written in it since the user saw it. New work of an agent doesn't matter.
 */
export function expectNoNewMessages(
  { saidAt }: WithLastMessageTime,
  now: WithLastMessageTime | undefined,
): void {
  if (saidAt !== undefined && (now?.saidAt ?? 0) > saidAt) throw new ChangedOnComputerError()
}

/**
 * Waits for everything that the computer has sent until now, even over a link that was silent. After a reconnect, the
 * lists may not contain the latest messages yet, and a long thread may arrive later than the response to a small
 * request. So this also waits until the thread has arrived or the lists have caught up.
 */
export async function receivePendingMessages(
  computer: ComputerClient,
  threadId: string,
  timeoutMs: number,
): Promise<void> {
  const { clock } = computer.phone
  const { sync } = computer.live
  await computer.receivePendingEvents(timeoutMs)
  const unsettledMs = sync.activeSince + SETTLE_MS - clock.now()
  if (unsettledMs <= 0 || sync.isSynced(threadId)) return
  await Promise.race([sync.whenSynced(threadId), delay(clock, unsettledMs)])
  await computer.receivePendingEvents(timeoutMs)
}

/**
 * When a person last wrote in the chat. The user saw the time from the lists, which may leave out messages of tasks and
 * agents, and may have only whole seconds. So for a full thread, this ignores such messages and returns a second less.
 */
function lastPersonMessageAt(chat: Thread): number {
  if (!chat.messages) return lastUserMessageAt(chat)
  const message = chat.messages.findLast(({ role, dispatchOrigin }) => role === 'user' && !dispatchOrigin)
  return parseIsoTime(message?.createdAt) - 1000
}

export async function expectNoNewMessagesIn(
  computer: ComputerClient,
  threadId: string,
  seen: WithLastMessageTime,
  { sendWithinMs }: SendTimeLimit,
): Promise<void> {
  const { live, phone } = computer
  await receivePendingMessages(computer, threadId, sendWithinMs)
  // Synced lists contain every chat. If the lists aren't synced, wait for the chat itself.
  const chat = live.hasSyncedLists
    ? live.threads.get(threadId)
    : await live.getSyncedThread(threadId, sendWithinMs)
  if (!chat) return
  try {
    // Use the later time, because the full thread may be updated before the lists.
    const saidAt = Math.max(lastPersonMessageAt(chat), lastPersonMessageAt(live.cached(threadId) ?? chat))
    expectNoNewMessages(seen, { saidAt })
  } catch (failure) {
    // Wait until the lists show the change, so that the user sees it together with the error. Don't wait longer than
    // `sendWithinMs`.
    await withTimeout(
      phone.clock,
      sendWithinMs,
      live.sync.whenSynced(PROJECTS_AND_THREADS_TOPIC),
      unreachableError,
    ).catch(() => {})
    throw failure
  }
}

export type ConditionalSendOptions = SendTimeLimit & { isWanted: () => boolean }

/**
 * Calls `check`, then `send` with its result. Repeats both if the connection is lost or `isStillValid` returns false
 * before the request is sent. So `check` should wait until `isStillValid` can return true.
 */
export async function checkThenSend<CheckedValue, ResponseData>(
  { live, phone, link }: ComputerClient,
  limitMs: number,
  check: (options: SendTimeLimit) => Promise<CheckedValue>,
  send: (checkedValue: CheckedValue, options: ConditionalSendOptions) => Promise<ResponseData>,
  isStillValid = () => true,
): Promise<ResponseData> {
  const deadline = phone.clock.now() + limitMs
  const remainingTime = () => ({ sendWithinMs: Math.max(0, deadline - phone.clock.now()) })
  for (;;) {
    let isUnchanged = () => true
    try {
      const checkedValue = await check(remainingTime())
      const isUninterrupted = live.sync.createConnectionContinuityCheck()
      isUnchanged = () => isUninterrupted() && isStillValid()
      return await send(checkedValue, { ...remainingTime(), isWanted: isUnchanged })
    } catch (failure) {
      if (deliveryStatus(failure) !== 'not sent') throw failure
      // If the link is open, the computer responds, but too slowly.
      if (phone.clock.now() >= deadline) throw link.currentState === 'open' ? slowConnectionError() : failure
      if (isUnchanged()) throw failure
    }
  }
}
