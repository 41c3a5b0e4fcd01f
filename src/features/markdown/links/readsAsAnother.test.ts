/*
 * Fixes which link words count as a different address from their target and which are a fair name
 * for it. Two tables hold the pairs, one for each verdict, and a last test limits the CPU time for
 * very long words.
 */
import { cpuTime } from 'kiva/testing/cpuTime'
import { expect, test } from 'vitest'
import { readsAsAnother } from './readsAsAnother'

test.each([
  ['https://github.com/login', 'https://evil.example/login'],
  ['github.com', 'https://github.com.evil.example/'],
  ['www.github.com', 'https://github.com@evil.example'],
  ['Sign in at github.com/login now', 'https://evil.example'],
  ['git\u200bhub.com', 'https://evil.example'],
  ['gіthub.com', 'https://github.com'],
  ['github。com', 'https://evil.example'],
  ['https://github.com/tarn/lamp', 'https://github.com/stranger/lamp'],
  ['https://github.com', 'https://evil.example\\@github.com'],
  ['http://192.168.0.1/router', 'https://evil.example/router'],
  ['http://localhost:3000', 'https://evil.example'],
  ['help@bank.example', 'mailto:help@evil.example'],
  ['https://github.com', 'tel:+1900'],
])('"%s" reads as another address than %s', (words, url) => expect(readsAsAnother(words, url)).toBe(true))

// Dots alone don't make a host, as in "lamp.ts". "%C3%B6" is the encoded form of "ö".
test.each([
  ['the sign-in', 'https://evil.example'],
  ['https://GitHub.com/tarn/lamp/', 'https://github.com/tarn/lamp'],
  ['github.com/tarn/lamp…', 'https://www.github.com/tarn/lamp/pull/3?a=b'],
  ['https://de.wikipedia.org/wiki/Köln', 'https://de.wikipedia.org/wiki/K%C3%B6ln'],
  ['https://harbour.example:8443/x', 'https://harbour.example:8443/x'],
  ['lamp.ts', 'https://github.com/tarn/lamp/blob/main/src/lamp.ts'],
  ['Node.js 24.1', 'https://nodejs.org'],
  ['the com.tarn.lamp build 1.2.3', 'https://evil.example'],
  ['Array.from', 'https://developer.mozilla.org/docs/Array/from'],
  ['help@tarn.example', 'mailto:help@tarn.example?subject=Hi'],
  ['+49 40 123', 'tel:+4940123'],
])('"%s" is a fair name for %s', (words, url) => expect(readsAsAnother(words, url)).toBe(false))

test('long words cost no more than their length', () => {
  // 50,000 dots in one and none in the other, so a search that starts over at each dot or each
  // letter would become slow.
  const names = [`${'a.'.repeat(50_000)}/`, 'a'.repeat(100_000)]
  expect(cpuTime(() => names.map(words => readsAsAnother(words, 'https://a.example')))).toBeLessThan(500)
})
