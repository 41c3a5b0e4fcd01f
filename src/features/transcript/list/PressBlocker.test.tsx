// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Text } from '@/ui/text/Text'
import { advanceTime, renderRows, unmount } from '../testing/renderRows'
import { blockPressesBriefly, PRESS_BLOCK_MS, PressBlocker } from './PressBlocker'

// Checks that `PressBlocker` turns off pointer events for exactly `PRESS_BLOCK_MS`, using a fake
// clock to stop one millisecond before the end.
vi.useFakeTimers()
afterEach(unmount)

test('a second tap is ignored while the first one replaces the rows', async () => {
  await renderRows(
    <PressBlocker>
      <Text testID="row">Another row</Text>
    </PressBlocker>,
  )
  // Reads the style from the row's parent, the view that `PressBlocker` draws. If the row is
  // missing, the result is undefined and both expectations fail.
  const acceptsPresses = () => {
    const rows = document.querySelector('[data-testid="row"]')?.parentElement
    return rows && getComputedStyle(rows).pointerEvents !== 'none'
  }
  expect(acceptsPresses()).toBe(true)
  await act(async () => blockPressesBriefly())
  await advanceTime(PRESS_BLOCK_MS - 1)
  expect(acceptsPresses()).toBe(false)
  await advanceTime(1)
  expect(acceptsPresses()).toBe(true)
})
