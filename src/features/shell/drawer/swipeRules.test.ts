/*
 * Lists touches with the expected answers, first for a moving finger and then for a lifted one.
 */
import { expect, test } from 'vitest'
import { movesDrawer, opensAfterRelease } from './swipeRules'

// Null means undecided and differs from false: 5 by 5 is still open, while 9 by -9 already counts
// as a scroll.
test.each([
  ['a quick slanted swipe', 25, 9, true, true],
  ['a swipe the other way', -25, 0, true, false],
  ['a closing swipe', -25, 9, false, true],
  ['a scroll', 4, 6, true, false],
  ['a slanted scroll', 9, -9, true, false],
  ['a trembling thumb', 5, 5, true, null],
] as const)('%s', (_, dx, dy, opening, moves) => {
  expect(movesDrawer(dx, dy, opening)).toBe(moves)
})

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
