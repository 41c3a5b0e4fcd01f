// Chance that can be played again.

/** SEED=… replays one run, SEEDS=… asks for more of them. */
export function seeds(count: number): number[] {
  if (process.env.SEED) return [Number(process.env.SEED)]
  return Array.from({ length: Number(process.env.SEEDS ?? count) }, (_, at) => at + 1)
}

/** Numbers from 0 up to 1, the same ones for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
