// What acts on the computer carries what it was shown for, as `seen`. Few requests can tell the computer, so the phone
// looks just before: what is another one by then is shown first, and asked for again.
import { t } from '@/i18n'
import { withTimeout } from '../clock'
import { lastUserMessageAt } from '../conversation/busy'
import type { SendTimeLimit } from '../link/checkedLink'
import { deliveryStatus, slowConnectionError, TarnRpcError, unreachableError } from '../link/failures'
import { MAX_SEND_DELAY_MS } from '../link/requestKinds'
import { PROJECTS_AND_THREADS_TOPIC } from '../live/syncTracker'
import { structuralEqual } from '../structuralEqual'
import type { Computer } from './computer'
import type { WithLastMessageTime } from './records'

/** For the look before it: as the act itself, it leaves at once or not at all. */
export const SEND_PROMPTLY: SendTimeLimit = { sendWithinMs: MAX_SEND_DELAY_MS }

export class ChangedSinceSeenError extends TarnRpcError {
  override name = 'ChangedSince'

  constructor() {
    super(t('This has changed on your computer in the meantime. You’re now seeing the latest version.'))
  }
}

/** Without `seen`, nothing was shown that could have changed. */
export function expectUnchanged<Seen>(seenValue: Seen | undefined, currentValue: Seen | undefined): void {
  if (seenValue === undefined || structuralEqual(seenValue, currentValue)) return
  throw new ChangedSinceSeenError()
}

/** For what is to be deleted: what is gone already is as wished. */
export function expectUnchangedOrDeleted<Seen>(
  seenValue: Seen | undefined,
  currentValue: Seen | undefined,
): void {
  if (currentValue !== undefined) expectUnchanged(seenValue, currentValue)
}

/**
 * For a chat that is to be deleted: people have written nothing in it since. An agent that goes on working there is what
 * the user saw.
 */
export function expectNoNewMessages(
  { saidAt }: WithLastMessageTime,
  now: WithLastMessageTime | undefined,
): void {
  if (saidAt !== undefined && (now?.saidAt ?? 0) > saidAt) throw new ChangedSinceSeenError()
}

export async function expectNoNewMessagesIn(
  computer: Computer,
  threadId: string,
  seen: WithLastMessageTime,
  { sendWithinMs }: SendTimeLimit,
): Promise<void> {
  const { live, phone } = computer
  // All that was said until now comes before this answer, also over a link that had fallen silent.
  await computer.receivePendingEvents(sendWithinMs)
  // Lists that are told name every chat.
  const chat = live.hasSyncedLists
    ? live.threads.get(threadId)
    : await live.getSyncedThread(threadId, sendWithinMs)
  if (!chat) return
  try {
    // The chat itself may be told before the lists.
    const saidAt = Math.max(lastUserMessageAt(chat), lastUserMessageAt(live.cached(threadId) ?? chat))
    expectNoNewMessages(seen, { saidAt })
  } catch (failure) {
    // The lists that are still coming show it, and on a slow network they take longer than anybody waits.
    await withTimeout(
      phone.clock,
      sendWithinMs,
      live.sync.whenSynced(PROJECTS_AND_THREADS_TOPIC),
      unreachableError,
    ).catch(() => {})
    throw failure
  }
}

export type CheckedSendOptions = SendTimeLimit & { isWanted: () => boolean }

/**
 * `send` sends, with the options that it is given, what rests on the answer of `check`. What hasn't left when the link is
 * lost, or when `isStillValid` says no, is looked at anew: the next look waits until it may say yes.
 */
export async function checkThenSend<Seen, Answer>(
  { live, phone, link }: Computer,
  limitMs: number,
  check: (options: SendTimeLimit) => Promise<Seen>,
  send: (seen: Seen, options: CheckedSendOptions) => Promise<Answer>,
  isStillValid = () => true,
): Promise<Answer> {
  const deadline = phone.clock.now() + limitMs
  const remainingTime = () => ({ sendWithinMs: Math.max(0, deadline - phone.clock.now()) })
  for (;;) {
    let isUnchanged = () => true
    try {
      const seen = await check(remainingTime())
      const isUninterrupted = live.sync.createUninterruptedCheck()
      isUnchanged = () => isUninterrupted() && isStillValid()
      return await send(seen, { ...remainingTime(), isWanted: isUnchanged })
    } catch (failure) {
      if (deliveryStatus(failure) !== 'not sent') throw failure
      // Over a link that lives, the answers were slow.
      if (phone.clock.now() >= deadline) throw link.currentState === 'open' ? slowConnectionError() : failure
      if (isUnchanged()) throw failure
    }
  }
}
