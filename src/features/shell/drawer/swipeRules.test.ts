import { expect, test } from 'vitest'
import { opensAfterRelease } from './swipeRules'

test.each([
  [false, 40, 499, false],
  [false, 40, 600, true],
  [true, -40, -600, false],
  [true, -61, 0, false],
  [false, 61, 0, true],
  [false, 100, -20, false],
  [false, 4, 900, false],
])('open %s, travelled %d at %d: open %s', (wasOpen, travel, velocity, open) => {
  expect(opensAfterRelease(wasOpen, travel, velocity)).toBe(open)
})
