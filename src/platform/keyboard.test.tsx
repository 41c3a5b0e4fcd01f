// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { Keyboard } from 'react-native'
import { expect, test, vi } from 'vitest'
import { useKeyboardHeight } from './keyboard.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

type KeyboardListener = (event: { height: number }) => void
/**
 * `vi.mock` is moved above the imports, so its factory can only use a variable that `vi.hoisted`
 * creates just as early. The map keeps one listener per event name.
 */
const phone = vi.hoisted(() => ({ listeners: new Map<string, KeyboardListener>() }))
// `keyboard.tsx` reads `useReanimatedKeyboardAnimation` while it loads, so the mock has to define
// it, even if only as null.
vi.mock('react-native-keyboard-controller', () => ({
  useReanimatedKeyboardAnimation: null,
  KeyboardEvents: {
    addListener(name: string, listener: KeyboardListener) {
      phone.listeners.set(name, listener)
      return { remove: () => phone.listeners.delete(name) }
    },
  },
}))

const Covered = () => useKeyboardHeight()

test.each([
  ['closes', 300, 'keyboardDidHide', 0],
  ['opens', 0, 'keyboardDidShow', 300],
])('a component that mounts while the keyboard %s gets the final height', async (_, before, end, after) => {
  // The hook reads this height once, for its first render, so it must be set before the component
  // mounts.
  Object.assign(Keyboard, { metrics: () => ({ height: before }) })
  const page = document.createElement('div')
  const root = createRoot(page)
  await act(async () => root.render(<Covered />))
  expect(page.textContent).toBe(`${before}`)
  // Only the "did" event is sent, as if the "will" event came before the component mounted.
  await act(async () => phone.listeners.get(end)?.({ height: after }))
  expect(page.textContent).toBe(`${after}`)
  await act(async () => root.unmount())
})
