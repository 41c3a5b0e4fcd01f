// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { IsScrollPinnedToEndContext } from '@/platform/isScrollPinnedToEndContext'
import { ChoiceCard } from '../choices/ChoiceCard'
import { LazyRows } from './LazyRows'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

/**
 * Holds the callback of the marker that was mounted last. Calling it stands for scrolling to the
 * end of the rendered rows. Each step mounts a marker with a new key, which replaces the callback
 * here.
 */
let onNearViewport: (() => void) | undefined
vi.mock('@/platform/nearViewport', () => ({
  whenNearViewport(_: unknown, listener: () => void) {
    onNearViewport = listener
    return () => {}
  },
}))

test('on a page that stays at its end, as a chat does, most rows of a long list are only rendered on request', async () => {
  const host = document.createElement('div')
  const root = createRoot(host)
  const renderedCount = () => host.querySelectorAll('b').length
  // The context passes a function, so a change of this variable takes effect at the next call
  // without rendering again.
  let staysThere = true
  await act(() =>
    root.render(
      <IsScrollPinnedToEndContext value={() => staysThere}>
        <LazyRows>{rows(100_000)}</LazyRows>
      </IsScrollPinnedToEndContext>,
    ),
  )
  const first = renderedCount()
  const scrollFar = async () => {
    // Five calls raise the limit from 80 to 480 rows. The sixth finds the page pinned at the
    // maximum and shows the button instead. The button has no marker, so the remaining calls
    // repeat the old callback and add nothing.
    for (let times = 0; times < 20; times++) await act(() => onNearViewport?.())
  }
  await scrollFar()
  const automaticCount = renderedCount()
  expect(automaticCount).toBeGreaterThan(400)
  expect(automaticCount).toBeLessThan(500)
  await act(() => host.querySelector<HTMLElement>('[role="button"]')?.click())
  // One press adds a single step, from 480 to 560 rows, and puts a new marker in place of the
  // button.
  expect(renderedCount()).toBe(automaticCount + first)
  // When the user reads further up, all rows are rendered as they come into view.
  staysThere = false
  await scrollFar()
  // The press and the 20 calls add 21 steps: 480 + 21 * 80 = 2160 rows.
  expect(renderedCount()).toBe(automaticCount + 21 * first)
  await act(() => root.unmount())
})

const rows = (count: number) => [...Array(count).keys()].map(row => <b key={row}>{row}</b>)

test.each([LazyRows, ChoiceCard])(
  'of 100,000 rows, only those near the viewport are rendered',
  async Around => {
    const host = document.createElement('div')
    const root = createRoot(host)
    const renderedCount = () => host.querySelectorAll('b').length
    await act(() => root.render(<Around>{rows(100_000)}</Around>))
    const first = renderedCount()
    expect(first).toBeLessThan(200)
    await act(() => onNearViewport?.())
    expect(renderedCount()).toBe(2 * first)
    // Row numbers start at 0, so the row at index 80 must read "80". This shows that the second
    // step continues without a gap or a repeated row.
    expect(host.querySelectorAll('b')[first]?.textContent).toBe(String(first))
    // Shorter lists are rendered completely, so that the browser's search finds every word.
    await act(() => root.render(<Around>{rows(50)}</Around>))
    expect(renderedCount()).toBe(50)
    await act(() => root.unmount())
  },
)

test.each([LazyRows, ChoiceCard])(
  "a row isn't created again when a row above it disappears",
  async Around => {
    const host = document.createElement('div')
    const root = createRoot(host)
    const [first, second, third] = rows(3)
    await act(() => root.render(<Around>{[first, second, third]}</Around>))
    const before = host.querySelectorAll('b')[1]
    await act(() => root.render(<Around>{[second, third]}</Around>))
    // Compares the DOM nodes themselves. If rows were matched by position, the node of the first
    // row would be reused here with new text.
    expect(host.querySelector('b')).toBe(before)
    await act(() => root.unmount())
  },
)

// React doesn't support duplicate keys among siblings and may leave such a child behind on an
// update.
test('a removed row disappears from a card, even if another row had the same key', async () => {
  const host = document.createElement('div')
  const root = createRoot(host)
  const names = (...list: string[]) => (
    <ChoiceCard>
      {list.map(name => (
        <b key={name}>{name}</b>
      ))}
    </ChoiceCard>
  )
  await act(() => root.render(names('Notes', 'Notes', 'Mail')))
  await act(() => root.render(names('Mail')))
  expect(host.textContent).toBe('Mail')
  await act(() => root.unmount())
})
