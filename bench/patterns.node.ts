// Watches contain regular expressions from other people, which the computer applies to texts from other people. No
// combination may take long.

import { compileSafePattern } from '@tarn/shared/automations/safePattern'
import { createPatternGenerator } from '@tarn/shared/testing/createPatternGenerator'
import { reportMedian } from './reportMedian.ts'

const PATTERNS = 10_000
const TEXT_LENGTH = 8192
const MAX_MS = 50
/** Patterns that take exponential time in backtracking engines, or that have the maximum allowed complexity. */
const WORST_PATTERNS = [
  'a*a*a*a*a*b',
  `${'a?'.repeat(120)}b`,
  '.{0,240}$x',
  '([ab]{20}){12}c',
  '(?=.*.*.*x)(?=.*.*y)z',
]

export default async function measurePatterns(): Promise<boolean> {
  const random = createPatternGenerator(Date.now() % 1_000_000)
  const texts = [
    'a'.repeat(TEXT_LENGTH),
    Array.from({ length: TEXT_LENGTH }, () => 'ab B.\n'[random.below(6)]).join(''),
    Array.from({ length: TEXT_LENGTH }, (_, at) => String.fromCharCode(0x4e00 + at)).join(''),
  ]
  const measureMs = (pattern: string, text: string) => {
    const start = performance.now()
    compileSafePattern(pattern)?.test(text)
    return performance.now() - start
  }
  let slowestMs = 0
  for (let round = 0; round < PATTERNS; round++) {
    const pattern = WORST_PATTERNS[round] ?? random.pattern()
    for (const text of texts) {
      let ms = measureMs(pattern, text)
      // Other work on the machine may have caused the delay, so measure slow patterns again and use the fastest run.
      for (let retries = 0; ms > MAX_MS / 2 && retries < 3; retries++)
        ms = Math.min(ms, measureMs(pattern, text))
      slowestMs = Math.max(slowestMs, ms)
    }
  }
  return reportMedian(
    `the slowest of ${PATTERNS} patterns on ${TEXT_LENGTH} characters, in ms`,
    [slowestMs],
    MAX_MS,
  )
}
