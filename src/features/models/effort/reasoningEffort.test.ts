/*
 * Checks the labels in both languages, the mapping from track position to stop, and the
 * recognition of costly efforts. The language is shared state, so it is set back to English after
 * each test.
 */
import { afterEach, beforeAll, expect, test } from 'vitest'
import { preloadChineseCatalog, setLanguageSetting } from '@/i18n'
import { effortIndexFromPosition, isHotEffort, thinkingWords } from './reasoningEffort'

beforeAll(preloadChineseCatalog)
afterEach(() => setLanguageSetting('en'))

// "ultracode" wins even when only the label has it. The "constructor" row proves that names
// inherited by plain objects aren't taken for known words.
test.each([
  ['HIGH ', 'anything', 'High', '高'],
  ['medium', 'Medium', 'Medium', '中'],
  ['high', 'ultracode', 'Ultracode', '超深度编程'],
  ['default', 'Auto (recommended)', 'Auto (recommended)', '自动（由 Tarn 决定）'],
  ['default', 'Automatic', 'Automatic', '自动'],
  ['true', 'On', 'On', '开启'],
  ['constructor', 'toString', 'toString', 'toString'],
])('the value %j with the label %j is shown as %s and %s', (value, label, english, chinese) => {
  setLanguageSetting('en')
  expect(thinkingWords(value, label)).toBe(english)
  setLanguageSetting('zh')
  expect(thinkingWords(value, label)).toBe(chinese)
})

test('selects the nearest stop, and never one beyond the ends', () => {
  const at = (position: number) => effortIndexFromPosition(position, 300, 5)
  // 37.5 / 300 * 4 is 0.5, which rounds up to stop 1.
  expect([150, -20, 400, 37.5].map(at)).toEqual([2, 0, 4, 1])
  expect([effortIndexFromPosition(100, 0, 5), effortIndexFromPosition(100, 300, 1)]).toEqual([0, 0])
})

test('recognizes expensive effort levels regardless of case and spaces', () => {
  expect(['XHigh', ' max ', 'high', 'medium'].map(isHotEffort)).toEqual([true, true, false, false])
})
