/*
 * Checks that a charset mentioned inside a script or style sheet doesn't change how its UTF-8
 * bytes are decoded.
 */
import { expect, test } from 'vitest'
import { pageText } from './pageText.ts'

test.each([
  ['text/javascript', 'post({ type: "text/csv; charset=gbk" }); say("Größe")'],
  ['text/css', '/* charset=latin1 */ li::before { content: "→" }'],
])('a %s that speaks of other letters is read in its own', (type, text) =>
  expect(pageText(Buffer.from(text), type)).toBe(text),
)
