// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { Text } from '@/ui/text/Text'
import { leave, pass, read } from '../testing/reader'
import { holdPresses, SETTLING_MS, Settling } from './Settling'

vi.useFakeTimers()
afterEach(leave)

test('while rows give way to others after a press, a second tap meets none of them', async () => {
  await read(
    <Settling>
      <Text testID="row">Another row</Text>
    </Settling>,
  )
  // Yields undefined when the row is missing, which matches neither `toBe(true)` nor
  // `toBe(false)`, so a lost row can't pass for a blocked one.
  const takesPresses = () => {
    const rows = document.querySelector('[data-testid="row"]')?.parentElement
    return rows && getComputedStyle(rows).pointerEvents !== 'none'
  }
  expect(takesPresses()).toBe(true)
  await act(async () => holdPresses())
  // Stops one unit short of `SETTLING_MS`, so the two checks pin the exact moment at which presses
  // work again.
  await pass(SETTLING_MS - 1)
  expect(takesPresses()).toBe(false)
  await pass(1)
  expect(takesPresses()).toBe(true)
})
