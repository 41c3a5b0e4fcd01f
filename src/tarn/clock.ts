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
