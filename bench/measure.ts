// Compares two programs on the engine that runs this file. Only ratios are printed: milliseconds of one
// machine say nothing about another.

const ROUNDS = 7
const ROUND_MS = 60

export interface Limit {
  /** The subject may take at most this many times as long as the baseline. */
  atMost?: number
}

export function compare(name: string, baseline: () => void, subject: () => void, limit: Limit = {}): number {
  baseline()
  subject()
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const base = timePerCall(baseline)
    ratios.push(timePerCall(subject) / base)
  }
  ratios.sort((a, b) => a - b)
  const ratio = ratios[ROUNDS >> 1] ?? Number.NaN
  const verdict = limit.atMost === undefined ? '' : ratio <= limit.atMost ? ' ok' : ' TOO SLOW'
  const bound = limit.atMost === undefined ? '' : ` (at most ${limit.atMost})`
  console.log(`${name}: ${ratio < 0.1 ? ratio.toFixed(3) : ratio.toFixed(2)}${bound}${verdict}`)
  return ratio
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
