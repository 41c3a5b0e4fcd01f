// Handles changes whose response was lost, by checking whether they were made. If not, a request that creates something
// is sent again. Other requests fail, so that the user can decide.
import { type Clock, delay } from '../clock'
import {
  ActionNotPerformedError,
  deliveryStatus,
  isTimeoutError,
  RequestOutcomeUnknownError,
} from '../link/requestErrors'
import { MAX_SEND_DELAY_MS } from '../link/requestTagKinds'
import type { CheckOutcome, RequestOptionsWithTimeout } from '../link/validatedRequests'

/**
 * The computer may work on a request for a long time. After this time, the request counts as unconfirmed, not as
 * failed.
 */
export const RESPONSE_TIMEOUT_MS = 300_000
const SEND_PROMPTLY: RequestOptionsWithTimeout = { sendWithinMs: MAX_SEND_DELAY_MS }
/** For requests that may be sent again, or that complete a change that has already begun. They wait for the link. */
export const WAIT_FOR_CONNECTION_OPTIONS = { sendWithinMs: 30_000 } as const
const MAX_ATTEMPTS = 3
/**
 * Delay before the outcome is checked again. A request that was on its way when the connection broke may still be
 * executed.
 */
const RECHECK_DELAY_MS = 2000

type Send<ResponseData> = (options: RequestOptionsWithTimeout) => Promise<ResponseData>

/**
 * Sends a request, and repeats it if its response is lost. `check` finds out whether an earlier attempt has succeeded.
 * Without `check`, the request must have an id, so that the computer recognizes a repetition. Fails with
 * `RequestOutcomeUnknownError` if the last attempt gets no response, either.
 */
export async function retryUntilConfirmed<ResponseData>(
  send: Send<ResponseData>,
  check: CheckOutcome<ResponseData> = async () => null,
): Promise<ResponseData> {
  for (let tries = 1; tries <= MAX_ATTEMPTS; tries++) {
    try {
      const limits = {
        timeoutMs: RESPONSE_TIMEOUT_MS,
        ...(tries === 1 ? WAIT_FOR_CONNECTION_OPTIONS : SEND_PROMPTLY),
      }
      return (tries > 1 && (await check(limits))) || (await send(limits))
    } catch (failure) {
      const delivery = deliveryStatus(failure)
      if (delivery === 'refused' || (delivery === 'not sent' && tries === 1)) throw failure
      if (delivery === 'not sent' || isTimeoutError(failure)) break
    }
  }
  throw new RequestOutcomeUnknownError()
}

/**
 * Sends a request once, within a few seconds or not at all. If the response is lost, `check` finds out whether the
 * request has succeeded.
 */
export async function sendOnceAndCheck<ResponseData>(
  clock: Clock,
  send: Send<ResponseData>,
  check: CheckOutcome<ResponseData>,
): Promise<ResponseData> {
  let mayStillRun: boolean
  try {
    return await send({ timeoutMs: RESPONSE_TIMEOUT_MS, ...SEND_PROMPTLY })
  } catch (failure) {
    if (deliveryStatus(failure) !== 'unsure') throw failure
    mayStillRun = isTimeoutError(failure)
  }
  const outcome = await checkRequestOutcomeWithRetry(clock, check)
  if (outcome !== null) return outcome
  throw mayStillRun ? new RequestOutcomeUnknownError() : new ActionNotPerformedError()
}

/**
 * Sends the next request of a change that has already begun. Repeats it until it has reached the computer, as long as
 * `isWanted` returns true.
 */
export async function sendNextStep(
  send: (options: { sendWithinMs: number }) => Promise<unknown>,
  isWanted = () => true,
): Promise<void> {
  for (let tries = 1; isWanted(); tries++) {
    try {
      await send(WAIT_FOR_CONNECTION_OPTIONS)
      return
    } catch (failure) {
      if (deliveryStatus(failure) !== 'not sent' || tries === MAX_ATTEMPTS) throw failure
    }
  }
}

/** For changes whose effect can't be read from the computer. If their response is lost, their outcome stays unknown. */
export const cannotCheckOutcome: CheckOutcome<never> = () => Promise.reject(new RequestOutcomeUnknownError())

/** Checks a second time after a moment, because the computer may not have reported the latest changes yet. */
export const checkRequestOutcomeWithRetry = async <ResponseData>(
  clock: Clock,
  check: CheckOutcome<ResponseData>,
): Promise<ResponseData | null> =>
  (await runCheck(check)) ?? (await delay(clock, RECHECK_DELAY_MS).then(() => runCheck(check)))

async function runCheck<ResponseData>(check: CheckOutcome<ResponseData>): Promise<ResponseData | null> {
  try {
    return await check({ timeoutMs: RESPONSE_TIMEOUT_MS, ...SEND_PROMPTLY })
  } catch {
    throw new RequestOutcomeUnknownError()
  }
}
