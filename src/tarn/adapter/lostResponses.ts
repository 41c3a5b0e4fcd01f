// A change whose answer was lost has not failed. The phone looks how things stand. What makes something is asked for again
// where it isn't there; for everything else the user is asked.
import { type Clock, delay } from '../clock'
import type { CheckOutcome, RequestOptionsWithTimeout } from '../link/checkedLink'
import { ActionNotDoneError, deliveryStatus, isTimeoutError, UnconfirmedRequestError } from '../link/failures'
import { MAX_SEND_DELAY_MS } from '../link/requestKinds'

/** While the link lives, the computer is at it. What takes this long is told to be unconfirmed, never to have failed. */
export const RESPONSE_TIMEOUT_MS = 300_000
const SEND_PROMPTLY: RequestOptionsWithTimeout = { sendWithinMs: MAX_SEND_DELAY_MS }
/** For what may be sent again, and what is half done: it waits for the link. */
export const WAIT_FOR_LINK_OPTIONS = { sendWithinMs: 30_000 } as const
const MAX_ATTEMPTS = 3
/** What was on its way when the link broke may still be read there, and told later. */
const RECHECK_DELAY_MS = 2000

type Send<Answer> = (options: RequestOptionsWithTimeout) => Promise<Answer>

/** Sent again until the answer is known. Without a `check`, what it makes has an id of its own, and can't be there twice. */
export async function retryUntilConfirmed<Answer>(
  send: Send<Answer>,
  check: CheckOutcome<Answer> = async () => null,
): Promise<Answer> {
  for (let tries = 1; tries <= MAX_ATTEMPTS; tries++) {
    try {
      const limits = {
        timeoutMs: RESPONSE_TIMEOUT_MS,
        ...(tries === 1 ? WAIT_FOR_LINK_OPTIONS : SEND_PROMPTLY),
      }
      return (tries > 1 && (await check(limits))) || (await send(limits))
    } catch (failure) {
      const delivery = deliveryStatus(failure)
      if (delivery === 'refused' || (delivery === 'not sent' && tries === 1)) throw failure
      if (delivery === 'not sent' || isTimeoutError(failure)) break
    }
  }
  throw new UnconfirmedRequestError()
}

/** Sent at once or not at all, and only once. */
export async function sendOnceAndCheck<Answer>(
  clock: Clock,
  send: Send<Answer>,
  check: CheckOutcome<Answer>,
): Promise<Answer> {
  let mayStillRun: boolean
  try {
    return await send({ timeoutMs: RESPONSE_TIMEOUT_MS, ...SEND_PROMPTLY })
  } catch (failure) {
    if (deliveryStatus(failure) !== 'unsure') throw failure
    mayStillRun = isTimeoutError(failure)
  }
  const found = await checkOutcomeTwice(clock, check)
  if (found !== null) return found
  throw mayStillRun ? new UnconfirmedRequestError() : new ActionNotDoneError()
}

/**
 * The next step of a change that is half done. It waits for the link, and is taken again as long as the computer never
 * heard of it and it `isWanted`.
 */
export async function sendNextStep(
  send: (options: { sendWithinMs: number }) => Promise<unknown>,
  isWanted = () => true,
): Promise<void> {
  for (let tries = 1; isWanted(); tries++) {
    try {
      await send(WAIT_FOR_LINK_OPTIONS)
      return
    } catch (failure) {
      if (deliveryStatus(failure) !== 'not sent' || tries === MAX_ATTEMPTS) throw failure
    }
  }
}

/** For what can't be seen anywhere afterwards. */
export const cannotCheckOutcome: CheckOutcome<never> = () => Promise.reject(new UnconfirmedRequestError())

/** What was just done may not be told yet. */
export const checkOutcomeTwice = async <Answer>(
  clock: Clock,
  check: CheckOutcome<Answer>,
): Promise<Answer | null> =>
  (await runCheck(check)) ?? (await delay(clock, RECHECK_DELAY_MS).then(() => runCheck(check)))

async function runCheck<Answer>(check: CheckOutcome<Answer>): Promise<Answer | null> {
  try {
    return await check({ timeoutMs: RESPONSE_TIMEOUT_MS, ...SEND_PROMPTLY })
  } catch {
    throw new UnconfirmedRequestError()
  }
}
