// The clock of the desktop. Tests can control the time; `npm start` uses the system's clock.
export type Stop = () => void

export interface Clock {
  now(): number
  after(ms: number, run: () => void): Stop
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
}

/** Returns the same clock with shorter timers. At speed 100, an agent's minute takes 0.6 seconds. */
export function createAcceleratedClock(clock: Clock, speedFactor: number): Clock {
  return { now: () => clock.now(), after: (ms, run) => clock.after(ms / speedFactor, run) }
}

interface Timer {
  at: number
  order: number
  run: () => void
}

/** A clock that only moves when `advance` is called. */
export class ManualClock implements Clock {
  private time: number
  private order = 0
  private readonly timers = new Set<Timer>()

  constructor(start: number) {
    this.time = start
  }

  now(): number {
    return this.time
  }

  after(ms: number, run: () => void): Stop {
    const timer: Timer = { at: this.time + Math.max(ms, 0), order: this.order++, run }
    this.timers.add(timer)
    return () => {
      this.timers.delete(timer)
    }
  }

  /**
   * Runs all timers that are due within `ms`, in order. Waits for the event loop before each timer, because the
   * previous one may have set new timers.
   */
  async advance(ms: number): Promise<void> {
    const end = this.time + ms
    for (;;) {
      await new Promise(resolve => setImmediate(resolve))
      const [next] = [...this.timers]
        .filter(timer => timer.at <= end)
        .sort((one, other) => one.at - other.at || one.order - other.order)
      if (!next) break
      this.timers.delete(next)
      this.time = Math.max(this.time, next.at)
      next.run()
    }
    this.time = end
  }
}
