// Compares the speed of two functions on the engine that runs this file. Only the ratio is printed, because times of
// one machine say nothing about another.
import { reportMedian } from './reportMedian'

const ROUNDS = 7
const ROUND_MS = 60

interface CompareOptions {
  /** The subject may take at most this many times as long as the baseline. */
  maxRatio?: number
}

export function compareSpeed(
  name: string,
  baseline: () => void,
  subject: () => void,
  options: CompareOptions = {},
): void {
  baseline()
  subject()
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const base = timePerCall(baseline)
    ratios.push(timePerCall(subject) / base)
  }
  reportMedian(name, ratios, options.maxRatio)
}

function timePerCall(run: () => void): number {
  let calls = 1
  for (;;) {
    const start = Date.now()
    for (let i = 0; i < calls; i++) run()
    const elapsedMs = Date.now() - start
    if (elapsedMs >= ROUND_MS) return elapsedMs / calls
    calls = elapsedMs < 2 ? calls * 8 : Math.ceil((calls * ROUND_MS * 1.3) / elapsedMs)
  }
}
