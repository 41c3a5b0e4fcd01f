// One question with one answer: its time limit, and when it is worth asking again.
import type { Clock } from '../clock'
import type { Exchanges, Question } from './exchanges'
import { TarnRpcError, tooLate, unreachable } from './failures'
import { failureError } from './frames'

const MAX_RETRIES = 4

export function ask(
  exchanges: Exchanges,
  clock: Clock,
  question: Question,
  timeoutMs: number,
): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const id = exchanges.begin(question, {
      exit(exit) {
        stopTimer()
        if (exit.ok) resolve(exit.value)
        else reject(failureError(exit.cause))
      },
      fail(failure) {
        stopTimer()
        reject(failure)
      },
    })
    if (id === null) {
      reject(unreachable())
      return
    }
    const stopTimer = clock.after(timeoutMs, () => {
      exchanges.forget(id)
      reject(tooLate())
    })
  })
}

/**
 * Only failures that the computer marks as worth another try carry a delay. A lost connection never does: the
 * call may have done its work.
 */
export async function withRetries<Result>(
  attempt: () => Promise<Result>,
  pause: (ms: number) => Promise<void>,
  /** Whether it may still leave after so long. */
  mayWait: (ms: number) => boolean,
): Promise<Result> {
  for (let failures = 1; ; failures++) {
    try {
      return await attempt()
    } catch (failure) {
      const delay = failure instanceof TarnRpcError ? failure.retryAfterMs : undefined
      if (delay === undefined || failures > MAX_RETRIES || !mayWait(delay * failures)) throw failure
      await pause(delay * failures)
    }
  }
}
