/*
 * Checks with plain numbers when a touch starts to move the drawer and where the drawer ends up
 * after the release.
 */
import { expect, test } from 'vitest'
import { isDrawerOpenAfterSwipe, shouldMoveDrawer } from './drawerSwipeRules'

const CLOSED = { canOpen: true, canClose: false }
const OPEN = { canOpen: false, canClose: true }
/**
 * While the drawer slides shut, `isOpen` is already false but the shift is still above 1, so both
 * directions apply.
 */
const CLOSING = { canOpen: true, canClose: true }

test.each([
  ['a quick slanted swipe', 25, 9, CLOSED, true],
  ['a swipe in the wrong direction', -25, 0, CLOSED, false],
  ['a closing swipe', -25, 9, OPEN, true],
  ['an opening swipe while the drawer is still closing', 25, 9, CLOSING, true],
  ['a vertical scroll', 4, 6, CLOSED, false],
  ['a slanted scroll', 9, -9, CLOSED, false],
  ['an unsteady tap', 5, 5, CLOSED, null],
] as const)('decides whether %s moves the drawer', (_, dx, dy, allowedSwipes, moves) => {
  expect(shouldMoveDrawer(dx, dy, allowedSwipes)).toBe(moves)
})

// At 40 points, 499 is no fling and the state stays, but 600 is one. After 100 points at -20, the
// velocity's sign outweighs the distance.
test.each([
  [false, 40, 499, false],
  [false, 40, 600, true],
  [true, -40, -600, false],
  [true, -61, 0, false],
  [false, 61, 0, true],
  [false, 100, -20, false],
  [false, 4, 900, false],
])(
  'with the drawer open: %s, a release after %d points at %d points per second leaves it open: %s',
  (wasOpen, travel, velocity, open) => {
    expect(isDrawerOpenAfterSwipe(wasOpen, travel, velocity)).toBe(open)
  },
)
