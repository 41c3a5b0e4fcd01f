// A clock that tests can replace, to advance the time instead of sleeping.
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

/** A timer that fires this late was stopped, because the app was suspended. */
const MAX_TIMER_DELAY_MS = 2500
/** How long the phone may take to reconnect after the app was suspended. */
const RECONNECT_MS = 10_000

/**
 * Calls `run` if a response hasn't arrived within `ms`. If the app was suspended in the meantime, the phone first gets a
 * few seconds to reconnect.
 */
export function startResponseTimer(clock: Clock, ms: number, run: () => void): Stop {
  const startedAt = clock.now()
  let stop = clock.after(ms, () => {
    if (clock.now() - startedAt > ms + MAX_TIMER_DELAY_MS) stop = clock.after(RECONNECT_MS, run)
    else run()
  })
  return () => stop()
}

export const delay = (clock: Clock, ms: number) =>
  new Promise<void>(resolve => {
    clock.after(ms, resolve)
  })

/** Settles like `work`, but rejects after `ms`. `work` isn't cancelled; only its result is ignored. */
export async function withTimeout<Result>(
  clock: Clock,
  ms: number,
  work: Promise<Result>,
  timeoutError: () => Error,
): Promise<Result> {
  let stop: Stop = () => {}
  const limit = new Promise<never>((_, reject) => {
    stop = clock.after(ms, () => reject(timeoutError()))
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    stop()
  }
}
