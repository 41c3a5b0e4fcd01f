/*
 * Checks that decodeHtml reads UTF-8 scripts and styles unchanged, even when their own text names
 * another charset.
 */
import { expect, test } from 'vitest'
import { decodeHtml } from './decodeHtml.ts'

test.each([
  ['text/javascript', 'post({ type: "text/csv; charset=gbk" }); say("Größe")'],
  ['text/css', '/* charset=latin1 */ li::before { content: "→" }'],
])('a %s that speaks of other letters is read in its own', (type, text) =>
  expect(decodeHtml(Buffer.from(text), type)).toBe(text),
)
