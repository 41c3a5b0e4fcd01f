// Time as the core sees it. It is handed in, so that tests turn the clock instead of sleeping.
export type Stop = () => void

export interface Clock {
  /** Wall-clock milliseconds. */
  now(): number
  after(ms: number, run: () => void): Stop
  every(ms: number, run: () => void): Stop
}

export const systemClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
  every(ms, run) {
    const timer = setInterval(run, ms)
    return () => clearInterval(timer)
  },
}
