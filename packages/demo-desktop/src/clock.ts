// Time as the desktop sees it. Tests turn it by hand; `npm start` lets it run.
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

/** The same clock with shorter waits: at speed 100 an agent's minute takes 0.6 seconds. */
export function createAcceleratedClock(clock: Clock, speedFactor: number): Clock {
  return { now: () => clock.now(), after: (ms, run) => clock.after(ms / speedFactor, run) }
}

interface Timer {
  at: number
  order: number
  run: () => void
}

/** A clock that moves only when it is told to. */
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

  /** Runs every timer that is due within `ms`, in order; what each one starts is given its turn first. */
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
