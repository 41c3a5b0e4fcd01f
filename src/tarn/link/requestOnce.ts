// Sends a request and waits for its response, with a time limit and retries.
import { type Clock, startResponseTimer } from '../clock'
import type { PendingRequests, SerializedRequest } from './pendingRequests'
import { TarnRpcError, timeoutError, unreachableError } from './requestErrors'
import { failureError } from './rpcFrames'

const MAX_RETRIES = 4

export function requestOnce(
  pendingRequests: PendingRequests,
  clock: Clock,
  request: SerializedRequest,
  timeoutMs: number,
): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const id = pendingRequests.sendAndGetRequestId(request, {
      onExit(exit) {
        stopTimer()
        if (exit.ok) resolve(exit.value)
        else reject(failureError(exit.cause))
      },
      onFailure(failure) {
        stopTimer()
        reject(failure)
      },
    })
    if (id === null) {
      reject(unreachableError())
      return
    }
    const stopTimer = startResponseTimer(clock, timeoutMs, () => {
      pendingRequests.discardRequest(id)
      reject(timeoutError())
    })
  })
}

/**
 * Repeats a request only if its failure contains a delay (`retryAfterMs`), with which the computer allows another
 * attempt. After a lost connection, there is no delay, because the request may already have been carried out.
 */
export async function withRetries<Result>(
  attempt: () => Promise<Result>,
  pause: (ms: number) => Promise<void>,
  /** Whether the request may still be sent after this delay. */
  canWait: (ms: number) => boolean,
): Promise<Result> {
  for (let failures = 1; ; failures++) {
    try {
      return await attempt()
    } catch (failure) {
      const delay = failure instanceof TarnRpcError ? failure.retryAfterMs : undefined
      if (delay === undefined || failures > MAX_RETRIES || !canWait(delay * failures)) throw failure
      await pause(delay * failures)
    }
  }
}
