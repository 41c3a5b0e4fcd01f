// Random numbers that can be reproduced.

/**
 * Returns the seeds of the runs of a test. The environment variable SEED repeats a single run, and SEEDS changes the
 * number of runs.
 */
export function seeds(count: number): number[] {
  if (process.env.SEED) return [Number(process.env.SEED)]
  return Array.from({ length: Number(process.env.SEEDS ?? count) }, (_, at) => at + 1)
}

/**
 * Creates a generator of random numbers from 0 up to, but not including, 1. The same seed always results in the same
 * numbers.
 */
export function randomFrom(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
