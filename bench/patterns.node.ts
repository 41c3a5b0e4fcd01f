// Patterns that strangers write into watches run on the computer, against texts that strangers write too.

import { compileSafePattern } from '@tarn/shared/automations/safePattern'
import { randomPatterns } from '@tarn/shared/testing/randomPatterns'
import { report } from './report.ts'

const PATTERNS = 10_000
const LENGTH = 8192
const AT_MOST_MS = 50
/** Each is the undoing of an engine that tries again, or asks for as much work as a pattern may. */
const WORST = [
  'a*a*a*a*a*b',
  `${'a?'.repeat(120)}b`,
  '.{0,240}$x',
  '([ab]{20}){12}c',
  '(?=.*.*.*x)(?=.*.*y)z',
]

export default async function measurePatterns(): Promise<boolean> {
  const random = randomPatterns(Date.now() % 1_000_000)
  const texts = [
    'a'.repeat(LENGTH),
    Array.from({ length: LENGTH }, () => 'ab B.\n'[random.below(6)]).join(''),
    Array.from({ length: LENGTH }, (_, at) => String.fromCharCode(0x4e00 + at)).join(''),
  ]
  const time = (pattern: string, text: string) => {
    const start = performance.now()
    compileSafePattern(pattern)?.test(text)
    return performance.now() - start
  }
  let slowest = 0
  for (let round = 0; round < PATTERNS; round++) {
    const pattern = WORST[round] ?? random.pattern()
    for (const text of texts) {
      let ms = time(pattern, text)
      // The machine may have been at something else: what is slow is slow each time.
      for (let again = 0; ms > AT_MOST_MS / 2 && again < 3; again++) ms = Math.min(ms, time(pattern, text))
      slowest = Math.max(slowest, ms)
    }
  }
  return report(`the slowest of ${PATTERNS} patterns on ${LENGTH} characters, in ms`, [slowest], AT_MOST_MS)
}
