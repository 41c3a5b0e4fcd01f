// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { Platform } from 'react-native'
import { expect, test, vi } from 'vitest'
import { AnchoredPopover } from './AnchoredPopover'
import { POPOVER_HEIGHT_ESTIMATE } from './popoverPosition'

// React's `act` expects this flag to be true. Without it, React warns that the environment doesn't
// support `act`.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/**
 * `vi.hoisted` runs before the imports, so the height of 844 is in place before any imported
 * module can read it. The mocked hook reads `keyboard` again at every render, which lets the test
 * change it between renders.
 */
const phone = vi.hoisted(() => {
  Object.defineProperty(document.documentElement, 'clientHeight', { value: 844 })
  return { keyboard: 0 }
})
vi.mock('@/platform/keyboard', () => ({ useKeyboardHeight: () => phone.keyboard }))
vi.mock('react-native-safe-area-context', () => ({ useSafeAreaInsets: () => ({ top: 47, bottom: 34 }) }))

test('on an iPhone, a popover stays above the keyboard, and moves below its button when the keyboard closes', async () => {
  Object.assign(Platform, { OS: 'ios' })
  const root = createRoot(document.createElement('div'))
  // Both calls render into the same root, so the second one updates the card that is already open
  // instead of opening another.
  const placeAboveKeyboard = async (keyboard: number) => {
    phone.keyboard = keyboard
    const anchor = { x: 300, y: 400, width: 34, height: 34 }
    const card = <AnchoredPopover open anchor={anchor} onClose={() => {}} testID="card" />
    await act(async () => root.render(card))
    const { top, maxHeight } = document.querySelector<HTMLElement>('[data-testid=card]')!.style
    return { top: Number.parseFloat(top), most: Number.parseFloat(maxHeight) }
  }
  // The keyboard covers everything below 844 - 300 = 544, and the button ends at 434. Only 110
  // remain between them.
  const above = await placeAboveKeyboard(300)
  expect(above.top + POPOVER_HEIGHT_ESTIMATE).toBeLessThan(844 - 300)
  expect(above.most).toBeLessThan(844 - 300)
  // The button's lower edge is at 400 + 34 = 434, so a larger `top` means that the card has moved
  // below it.
  expect((await placeAboveKeyboard(0)).top).toBeGreaterThan(400 + 34)
  await act(async () => root.unmount())
})
