// Compares two programs on the engine that runs this file. Only ratios are printed: milliseconds of one
// machine say nothing about another.
import { report } from './report'

const ROUNDS = 7
const ROUND_MS = 60

interface Limit {
  /** The subject may take at most this many times as long as the baseline. */
  atMost?: number
}

export function compare(name: string, baseline: () => void, subject: () => void, limit: Limit = {}): void {
  baseline()
  subject()
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const base = timePerCall(baseline)
    ratios.push(timePerCall(subject) / base)
  }
  report(name, ratios, limit.atMost)
}

function timePerCall(run: () => void): number {
  let calls = 1
  for (;;) {
    const start = Date.now()
    for (let i = 0; i < calls; i++) run()
    const spent = Date.now() - start
    if (spent >= ROUND_MS) return spent / calls
    calls = spent < 2 ? calls * 8 : Math.ceil((calls * ROUND_MS * 1.3) / spent)
  }
}
