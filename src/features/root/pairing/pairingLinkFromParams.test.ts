/*
 * Checks which parameters make up a link, and that a rebuilt link survives the parser unchanged.
 * The token contains a plus sign, a space, an ampersand and an equals sign, which would be damaged
 * without URL encoding.
 */
import { expect, test } from 'vitest'
import { parsePairingLink } from '@/tarn/pairing/pairingLink'
import { pairingLinkFromParams } from './pairingLinkFromParams'

test("restores the exact origin and token from the route's parameters", () => {
  const params = { origin: 'http://10.0.0.2:3773', token: 'A+B &=C' }
  expect(parsePairingLink(pairingLinkFromParams(params) ?? '')).toEqual({
    origin: params.origin,
    credential: params.token,
  })
})

test.each([
  [{ url: ' x ', origin: 'a', token: 'b' }, 'x'],
  [{ url: ' ', origin: 'a', token: ' ' }, null],
  [{ origin: ['a', 'b'], token: 'c' }, null],
])('the parameters %j give the link %j', (params, link) => {
  expect(pairingLinkFromParams(params)).toBe(link)
})
