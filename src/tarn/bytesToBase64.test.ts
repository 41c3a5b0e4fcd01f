/*
 * Compares the encoder with Node's `Buffer` for short inputs and around its chunk size of 6144
 * bytes.
 */
import { expect, test } from 'vitest'
import { bytesToBase64 } from './bytesToBase64'

test.each([0, 1, 2, 3, 4, 6143, 6144, 6145, 20_000])('encodes %i bytes exactly like Node.js', length => {
  const bytes = Uint8Array.from({ length }, (_, index) => (index * 151 + (index >> 8)) & 255)
  expect(bytesToBase64(bytes)).toBe(Buffer.from(bytes).toString('base64'))
  // From one byte on, this view starts at an odd offset, so the encoder must copy it.
  expect(bytesToBase64(bytes.subarray(1))).toBe(Buffer.from(bytes.subarray(1)).toString('base64'))
})
