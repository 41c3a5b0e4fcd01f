// What acts on the computer carries what it was shown for, as `seen`. Few requests can tell the computer, so the phone
// looks just before: what is another one by then is shown first, and asked for again.
import { t } from '@/i18n'
import { inTime } from '../clock'
import { lastSaidAt } from '../conversation/busy'
import type { JustBefore } from '../link/ask'
import { deliveryAfter, TarnRpcError, tooSlow, unreachable } from '../link/failures'
import { AT_ONCE_MS } from '../link/requestKinds'
import { LISTS } from '../live/told'
import { structuralEqual } from '../structuralEqual'
import type { Computer } from './computer'
import type { SeenChat } from './records'

/** For the look before it: as the act itself, it leaves at once or not at all. */
export const JUST_BEFORE: JustBefore = { leavesWithinMs: AT_ONCE_MS }

export class ChangedSince extends TarnRpcError {
  override name = 'ChangedSince'

  constructor() {
    super(t('This has changed on your computer in the meantime. You’re now seeing the latest version.'))
  }
}

/** Without `seen`, nothing was shown that could have changed. */
export function expectAsSeen<Seen>(seen: Seen | undefined, now: Seen | undefined): void {
  if (seen === undefined || structuralEqual(seen, now)) return
  throw new ChangedSince()
}

/** For what is to be deleted: what is gone already is as wished. */
export function expectNothingNew<Seen>(seen: Seen | undefined, now: Seen | undefined): void {
  if (now !== undefined) expectAsSeen(seen, now)
}

/**
 * For a chat that is to be deleted: people have written nothing in it since. An agent that goes on working there is what
 * the user saw.
 */
export function expectNothingSaid({ saidAt }: SeenChat, now: SeenChat | undefined): void {
  if (saidAt !== undefined && (now?.saidAt ?? 0) > saidAt) throw new ChangedSince()
}

export async function expectNothingSaidIn(
  computer: Computer,
  threadId: string,
  seen: SeenChat,
  { leavesWithinMs }: JustBefore,
): Promise<void> {
  const { live, phone } = computer
  // All that was said until now comes before this answer, also over a link that had fallen silent.
  await computer.hearAll(leavesWithinMs)
  // Lists that are told name every chat.
  const chat = live.isTold ? live.threads.get(threadId) : await live.threadNow(threadId, leavesWithinMs)
  if (!chat) return
  try {
    // The chat itself may be told before the lists.
    const saidAt = Math.max(lastSaidAt(chat), lastSaidAt(live.cached(threadId) ?? chat))
    expectNothingSaid(seen, { saidAt })
  } catch (failure) {
    // The lists that are still coming show it, and on a slow network they take longer than anybody waits.
    await inTime(phone.clock, leavesWithinMs, live.told.until(LISTS), unreachable).catch(() => {})
    throw failure
  }
}

export type StillSeen = JustBefore & { isWanted: () => boolean }

/**
 * `act` sends, with the options that it is given, what rests on the answer of `look`. What hasn't left when the link is
 * lost, or when `isStill` says no, is looked at anew: the next look waits until it may say yes.
 */
export async function lookThenAct<Seen, Answer>(
  { live, phone, link }: Computer,
  limitMs: number,
  look: (options: JustBefore) => Promise<Seen>,
  act: (seen: Seen, options: StillSeen) => Promise<Answer>,
  isStill = () => true,
): Promise<Answer> {
  const latest = phone.clock.now() + limitMs
  const left = () => ({ leavesWithinMs: Math.max(0, latest - phone.clock.now()) })
  for (;;) {
    let isAsSeen = () => true
    try {
      const seen = await look(left())
      const isSameLink = live.told.mark()
      isAsSeen = () => isSameLink() && isStill()
      return await act(seen, { ...left(), isWanted: isAsSeen })
    } catch (failure) {
      if (deliveryAfter(failure) !== 'not sent') throw failure
      // Over a link that lives, the answers were slow.
      if (phone.clock.now() >= latest) throw link.currentState === 'open' ? tooSlow() : failure
      if (isAsSeen()) throw failure
    }
  }
}
