/*
 * Pins the limits that decide what a drag, scroll or swipe does to a sheet. Most cases come in
 * pairs just on either side of a limit, so a changed threshold or comparison fails here. Distances
 * and velocities are positive downward.
 */
import { expect, test } from 'vitest'
import {
  computeSheetDragOffset,
  resolveDetentTransition,
  shouldDismissSheet,
  shouldExpandDetentOnScroll,
  shouldExpandDetentOnTouchMove,
} from './sheetGestureRules'

// Downward, the panel follows the finger exactly. Upward it resists more the further it is pulled:
// 10 points give 1.4, but 500 give 28 rather than 70.
test.each([
  [50, 50],
  [-10, -1.4],
  [-500, -28],
])('a drag of %d moves the panel by %d', (distance, offset) => {
  expect(computeSheetDragOffset(distance)).toBeCloseTo(offset)
})

// The distance needed grows with the panel: 49 closes one of 100, while 119 isn't enough at 844. A
// fast drag closes it sooner, but not at 16 points, whatever the speed.
test.each([
  [49, 0, 100, true],
  [48, 0, 100, false],
  [119, 0, 844, false],
  [121, 0, 844, true],
  [17, 801, 844, true],
  [16, 5000, 844, false],
  [-5, 900, 844, false],
])(
  'a drag of %d with velocity %d closes a panel of height %d: %s',
  (distance, velocity, height, dismissed) => {
    expect(shouldDismissSheet(distance, velocity, height)).toBe(dismissed)
  },
)

// An expanded sheet has a step in between: 45 collapses it, and only a longer or faster drag
// dismisses it.
test.each([
  [true, 181, 0, 'dismiss'],
  [true, 10, 1001, 'dismiss'],
  [true, 45, 0, 'collapse'],
  [true, 10, 451, 'collapse'],
  [true, -300, 0, 'stay'],
  [false, -45, 0, 'expand'],
  [false, -10, -501, 'expand'],
  [false, 200, 0, 'dismiss'],
  [false, 30, 100, 'stay'],
] as const)(
  'expanded: %s, distance: %d, velocity: %d, result: %s',
  (expanded, distance, velocity, transition) => {
    expect(resolveDetentTransition(expanded, distance, velocity, 464)).toBe(transition)
  },
)

// An offset that isn't a number must not expand the sheet. In the swipe cases, 19 points up is
// enough with 5 sideways, but not with 30.
test('scrolling and swiping only expand a collapsed sheet after a clear upward movement', () => {
  expect([13, 12, Number.NaN].map(offset => shouldExpandDetentOnScroll(offset, false))).toEqual([
    true,
    false,
    false,
  ])
  expect(shouldExpandDetentOnScroll(99, true)).toBe(false)
  expect(shouldExpandDetentOnTouchMove(5, -19, false)).toBe(true)
  expect(shouldExpandDetentOnTouchMove(30, -19, false)).toBe(false)
  expect(shouldExpandDetentOnTouchMove(0, -18, false)).toBe(false)
})
