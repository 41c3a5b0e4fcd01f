// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { Pressable } from 'react-native'
import { expect, test, vi } from 'vitest'
import { TarnSwitch } from './TarnSwitch'

// React expects this global to be true wherever `act` is used, and logs warnings otherwise.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('pressing a switch inside a pressable row toggles it once', async () => {
  const page = document.body.appendChild(document.createElement('div'))
  const change = vi.fn()
  await act(() =>
    createRoot(page).render(
      <Pressable onPress={() => change(true)}>
        <TarnSwitch value={false} onValueChange={change} />
      </Pressable>,
    ),
  )
  await act(() => page.querySelector('input')!.click())
  // The row's handler also passes true, so a click that reached it would show up as a second
  // `[true]` entry.
  expect(change.mock.calls).toEqual([[true]])
})
