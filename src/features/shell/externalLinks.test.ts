/*
 * Checks that only the pairing path passes, together with its query, for both a starting and a
 * running app.
 */
import { expect, test } from 'vitest'
import { redirectSystemPath } from './externalLinks'

test.each([
  [
    'tarn://pair?origin=http%3A%2F%2F10.0.0.2%3A3773&token=A+B',
    '/pair?origin=http%3A%2F%2F10.0.0.2%3A3773&token=A+B',
  ],
  ['/pair?url=x', '/pair?url=x'],
  ['tarn://settings/advanced', '/'],
  ['tarn:///project/p1/session/s1', '/'],
  ['tarn://remote-screen', '/'],
  ['tarn://pair/../settings', '/pair'],
  ['https://example.com/settings', '/'],
  ['', '/'],
  ['tarn://[', '/'],
])('%s opens %s', (path, opened) => {
  expect(redirectSystemPath({ path, initial: true })).toBe(opened)
  // If the app is already open, the current screen stays.
  expect(redirectSystemPath({ path, initial: false })).toBe(opened === '/' ? null : opened)
})
