// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { type ComposerHeightTracker, useComposerHeight } from './useComposerHeight'

/** As on phones, a value that was set can only be read a moment later. */
const sharedValue = vi.hoisted(() => {
  const value = { set: 0, read: 0 }
  return {
    value,
    get: () => value.read,
    set: (next: number) => {
      value.set = next
    },
  }
})
vi.mock('@/platform/motion', () => ({ useSharedValue: () => sharedValue }))

let tracker: ComposerHeightTracker

function Frame({ windowSize }: { windowSize: string }) {
  tracker = useComposerHeight('room', true, windowSize)
  return null
}

test("turning the phone back resets the composer's growth, even if its height stays the same", async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  const turn = (windowSize: string) => act(async () => root.render(<Frame windowSize={windowSize} />))
  await turn('915 412')
  await act(async () => tracker.setMeasuredHeight(188))
  // The composer may be measured before the frame knows that the phone was turned, and again afterwards.
  await act(async () => tracker.setMeasuredHeight(433))
  expect(sharedValue.value.set).toBe(245)
  await turn('412 915')
  await act(async () => tracker.setMeasuredHeight(433))
  expect([tracker.growth.current(), sharedValue.value.set]).toEqual([0, 0])
  await act(async () => root.unmount())
})
