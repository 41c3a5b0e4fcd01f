// A change whose answer was lost has not failed. The phone looks how things stand. What makes something is asked for again
// where it isn't there; for everything else the user is asked.
import { type Clock, pause } from '../clock'
import type { AskOptions, Look } from '../link/ask'
import { deliveryAfter, isLate, NotDone, Unconfirmed } from '../link/failures'
import { AT_ONCE_MS } from '../link/requestKinds'

/** While the link lives, the computer is at it. What takes this long is told to be unconfirmed, never to have failed. */
export const ANSWER_MS = 300_000
const SOON: AskOptions = { leavesWithinMs: AT_ONCE_MS }
/** For what may be sent again, and what is half done: it waits for the link. */
export const WAITING = { leavesWithinMs: 30_000 } as const
const MOST_TRIES = 3
/** What was on its way when the link broke may still be read there, and told later. */
const LOOK_AGAIN_MS = 2000

type Ask<Answer> = (options: AskOptions) => Promise<Answer>

/** Sent again until the answer is known. Without a `look`, what it makes has an id of its own, and can't be there twice. */
export async function untilMade<Answer>(
  ask: Ask<Answer>,
  look: Look<Answer> = async () => null,
): Promise<Answer> {
  for (let tries = 1; tries <= MOST_TRIES; tries++) {
    try {
      const limits = { timeoutMs: ANSWER_MS, ...(tries === 1 ? WAITING : SOON) }
      return (tries > 1 && (await look(limits))) || (await ask(limits))
    } catch (failure) {
      const delivery = deliveryAfter(failure)
      if (delivery === 'refused' || (delivery === 'not sent' && tries === 1)) throw failure
      if (delivery === 'not sent' || isLate(failure)) break
    }
  }
  throw new Unconfirmed()
}

/** Sent at once or not at all, and only once. */
export async function untilSet<Answer>(clock: Clock, ask: Ask<Answer>, look: Look<Answer>): Promise<Answer> {
  let mayBeUnderWay: boolean
  try {
    return await ask({ timeoutMs: ANSWER_MS, ...SOON })
  } catch (failure) {
    if (deliveryAfter(failure) !== 'unsure') throw failure
    mayBeUnderWay = isLate(failure)
  }
  const found = await lookTwice(clock, look)
  if (found !== null) return found
  throw mayBeUnderWay ? new Unconfirmed() : new NotDone()
}

/**
 * The next step of a change that is half done. It waits for the link, and is taken again as long as the computer never
 * heard of it and it `isWanted`.
 */
export async function nextStep(
  take: (options: { leavesWithinMs: number }) => Promise<unknown>,
  isWanted = () => true,
): Promise<void> {
  for (let tries = 1; isWanted(); tries++) {
    try {
      await take(WAITING)
      return
    } catch (failure) {
      if (deliveryAfter(failure) !== 'not sent' || tries === MOST_TRIES) throw failure
    }
  }
}

/** For what can't be seen anywhere afterwards. */
export const leavesNoTrace: Look<never> = () => Promise.reject(new Unconfirmed())

/** What was just done may not be told yet. */
export const lookTwice = async <Answer>(clock: Clock, look: Look<Answer>): Promise<Answer | null> =>
  (await seen(look)) ?? (await pause(clock, LOOK_AGAIN_MS).then(() => seen(look)))

async function seen<Answer>(look: Look<Answer>): Promise<Answer | null> {
  try {
    return await look({ timeoutMs: ANSWER_MS, ...SOON })
  } catch {
    throw new Unconfirmed()
  }
}
