// Waits that end when something happens, when their time is over, or with the link.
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

  /** `timeoutError` gives the failure once the time is over; without it the wait is a mere pause. */
  waitForRelease(timeoutMs: number, timeoutError?: () => Error): Promise<void> {
    return new Promise((resolve, reject) => {
      const wait: Wait = {
        end: failure => {
          this.waiting.delete(wait)
          stopTimer()
          if (failure) reject(failure)
          else resolve()
        },
      }
      const stopTimer = this.clock.after(timeoutMs, () => wait.end(timeoutError?.()))
      this.waiting.add(wait)
    })
  }

  releaseAll(failure?: () => Error): void {
    for (const wait of [...this.waiting]) wait.end(failure?.())
  }
}
