import { expect, test } from 'vitest'
import { isTarnPairUrl, parsePairingLink } from './pairingLink'

test.each([
  // Address and code
  ['http://192.168.1.20:4870 CODE', 'http://192.168.1.20:4870', 'CODE'],
  [' HTTPS://Studio.local:443/\n\tCO+DE ', 'https://studio.local', 'CO+DE'],
  ['http://[::1]:4870 C%20', 'http://[::1]:4870', 'C%20'],
  ['http://studio.local CO\u200BDE\uFEFF', 'http://studio.local', 'CODE'],
  // Link to the page that the computer shows
  ['http://studio.local:4870/pair#token=CODE', 'http://studio.local:4870', 'CODE'],
  ['https://studio.local/pair//?token=a&token=b', 'https://studio.local', 'a'],
  ['http://user:word@studio.local/pair?token=query#x&token=CO+DE%2B', 'http://studio.local', 'CO DE+'],
  ['http://studio.local/pair?token=100%+', 'http://studio.local', '100%+'],
  // Link with the app's own scheme
  ['tarn://pair?origin=http%3A%2F%2Fa.local%3A80&token=CODE', 'http://a.local', 'CODE'],
  ['TARN://Pair/#origin=http://a.local&token=CODE', 'http://a.local', 'CODE'],
  ['tarn://pair?origin=http://a&token=q#origin=http://b&token=f', 'http://a', 'f'],
])('%j contains the address %s and the code %s', (text, origin, credential) => {
  expect(parsePairingLink(text)).toEqual({ origin, credential })
})

test.each([
  '',
  'CODE',
  'studio.local CODE',
  'http://studio.local',
  'http://studio.local/pair CODE',
  'http://studio.local?x CODE',
  'http://studio.local one two',
  'tarn://pair?origin=http://a&token=CODE CODE',
  'http://studio.local/Pair#token=CODE',
  'http://studio.local/pair/now#token=CODE',
  'http://studio.local/pair#token=',
  'http://studio.local/pair#code=CODE',
  'http:///pair#token=CODE',
  'http://studio.local:99999/pair#token=CODE',
  'tarn://chat?origin=http://a&token=CODE',
  'tarn://pair/x?origin=http://a&token=CODE',
  'tarn://pair?token=CODE',
  'tarn://pair?origin=a.local&token=CODE',
  'tarn://pair?origin=ftp://a.local&token=CODE',
])('rejects %j', text => {
  expect(() => parsePairingLink(text)).toThrow("That is not Tarn's sign-in code.")
})

test.each([
  [' Tarn://PAIR?origin=x', true],
  ['tarn://pair', true],
  ['tarn://pairing?x', false],
  ['http://studio.local/pair#token=CODE', false],
])('%j is a link that opens the app for pairing: %s', (url, opens) => {
  expect(isTarnPairUrl(url)).toBe(opens)
})
