// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('in browsers whose text fields can’t grow by themselves, every line is still visible after the phone is rotated', async () => {
  const watching = new Map<Element, ResizeObserverCallback>()
  // Must come before the import below, because the component asks for `field-sizing` support once,
  // when its module loads. The answer false makes it measure heights itself.
  vi.stubGlobal('CSS', { supports: () => false })
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe: (element: Element) => void
      constructor(callback: ResizeObserverCallback) {
        // Keeps the callback for each element, so that the test can report a new size by hand.
        this.observe = element => watching.set(element, callback)
      }
      unobserve() {}
    },
  )
  const { GrowingInput } = await import('./growingInput')
  const page = document.createElement('div')
  const draft = { subscribe: () => () => {}, read: () => 'one line, or three' }
  await act(() => createRoot(page).render(<GrowingInput textSource={draft} />))
  const area = page.querySelector('textarea')!
  // Set after the first measurement: three lines of 24 pixels. Only another measurement, started
  // by the reported size, can turn the height into 72px.
  Object.defineProperty(area, 'scrollHeight', { value: 72 })
  const size = { inlineSize: 332, blockSize: 24 }
  const turned = { target: area, borderBoxSize: [size] } as unknown as ResizeObserverEntry
  watching.get(area)?.([turned], {} as ResizeObserver)
  expect(area.style.height).toBe('72px')
})
