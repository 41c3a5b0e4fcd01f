/*
 * Gives decodeWebText the UTF-8 bytes of a script and a stylesheet that mention another charset,
 * and expects the same text back.
 */
import { expect, test } from 'vitest'
import { decodeWebText } from './decodeWebText.ts'

test.each([
  ['text/javascript', 'post({ type: "text/csv; charset=gbk" }); say("Größe")'],
  ['text/css', '/* charset=latin1 */ li::before { content: "→" }'],
])("a charset that is mentioned inside a %s file doesn't change how the file is decoded", (type, text) =>
  expect(decodeWebText(Buffer.from(text), type)).toBe(text),
)
