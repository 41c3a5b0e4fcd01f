// Promises that wait for an event, such as the opening of the link. They also settle when their time is over or the
// link closes.
import type { Clock } from '../clock'

interface Wait {
  end(failure?: Error): void
}

export class WaitQueue {
  private readonly waiting = new Set<Wait>()
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  /**
   * Waits until the queue is released. When the time is over, it rejects with `createTimeoutError`, or resolves if
   * there is none.
   */
  waitForRelease(timeoutMs: number, createTimeoutError?: () => Error): Promise<void> {
    return new Promise((resolve, reject) => {
      const wait: Wait = {
        end: failure => {
          this.waiting.delete(wait)
          stopTimer()
          if (failure) reject(failure)
          else resolve()
        },
      }
      const stopTimer = this.clock.after(timeoutMs, () => wait.end(createTimeoutError?.()))
      this.waiting.add(wait)
    })
  }

  releaseAll(createError?: () => Error): void {
    for (const wait of [...this.waiting]) wait.end(createError?.())
  }
}
