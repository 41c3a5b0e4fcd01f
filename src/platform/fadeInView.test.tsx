// @vitest-environment happy-dom
import { act, createRef } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { FadeInView, type FadeInViewHandle } from './fadeInView'

// React's `act` warns unless this flag is set.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('hiding the view during its fade-in makes it invisible at once', async () => {
  const page = document.createElement('div')
  const handle = createRef<FadeInViewHandle>()
  await act(() =>
    createRoot(page).render(
      <FadeInView ref={handle} durationMs={280} curve={[0.16, 1, 0.3, 1]} risePx={10}>
        <p />
      </FadeInView>,
    ),
  )
  const box = page.firstElementChild as HTMLElement
  const cancel = vi.fn()
  // Replaced only after mounting, since the box doesn't exist earlier. The fake records nothing
  // but `cancel`.
  box.animate = () => ({ cancel }) as unknown as Animation
  handle.current?.show()
  // `show` writes the final opacity at once and the animation merely plays over it, so `hide` must
  // both cancel the animation and reset the style.
  expect([box.style.opacity, cancel.mock.calls.length]).toEqual(['1', 0])
  handle.current?.hide()
  expect([box.style.opacity, cancel.mock.calls.length]).toEqual(['0', 1])
})
