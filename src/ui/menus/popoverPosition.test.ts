/*
 * Checks the side, the alignment and the clamping of a popover with plain numbers, without
 * rendering anything. Each case changes a few fields of one base setup, a card of 232 by 200 in a
 * window of 390 by 844. The expected coordinates also depend on the defaults that no case sets: an
 * offset of 8 and an edge padding of 12.
 */
import { expect, test } from 'vitest'
import { computePopoverPosition, type PopoverPositionOptions } from './popoverPosition'

const computePosition = (options: Partial<PopoverPositionOptions>) =>
  computePopoverPosition({
    anchor: { x: 180, y: 400, width: 40, height: 40 },
    popoverWidth: 232,
    popoverHeight: 200,
    viewportWidth: 390,
    viewportHeight: 844,
    ...options,
  })

/**
 * `x` is the center of the anchor, but `y` is its top edge.
 */
const anchorAt = (x: number, y: number) => ({ x: x - 20, y, width: 40, height: 40 })

test("a card stays on its preferred side, unless it doesn't fit there and the other side has more room", () => {
  expect(computePosition({ preferredPlacement: 'top' }).placement).toBe('top')
  expect(computePosition({ preferredPlacement: 'top', anchor: anchorAt(195, 20) }).placement).toBe('bottom')
  expect(
    computePosition({ preferredPlacement: 'top', popoverHeight: 2000, anchor: anchorAt(195, 402) }).placement,
  ).toBe('top')
  expect(computePosition({ anchor: anchorAt(195, 700) }).placement).toBe('top')
  // The card is cut to a height of 820, and both sides have 382 of room. Without a preference, a
  // tie goes to the bottom.
  expect(computePosition({ popoverHeight: 2000, anchor: anchorAt(195, 402) }).placement).toBe('bottom')
})

test.each([
  [100, 'start'],
  [200, 'center'],
  [300, 'end'],
] as const)('if the anchor is centered at %d, the card is aligned to its %s', (x, align) => {
  expect(computePosition({ anchor: anchorAt(x, 100) }).align).toBe(align)
})

test('a card never leaves the safe area, however large it is', () => {
  expect(computePosition({ popoverWidth: 900 })).toMatchObject({ left: 12, maxWidth: 366 })
  expect(computePosition({ anchor: anchorAt(10, 100), insets: { left: 30 } }).left).toBe(42)
  expect(computePosition({ viewportWidth: 20, viewportHeight: 10 })).toMatchObject({
    maxWidth: 0,
    maxHeight: 0,
  })
  // Centered on the anchor, the top would be 830 + (40 - 200) / 2 = 750. The safe area ends at
  // 832, so it becomes 832 - 200 = 632.
  expect(computePosition({ preferredPlacement: 'right', anchor: anchorAt(30, 830) })).toMatchObject({
    left: 58,
    top: 632,
  })
})
