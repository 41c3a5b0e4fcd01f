// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { Pressable, Text } from 'react-native'
import { expect, test, vi } from 'vitest'
import { TouchInterceptor } from './touchInterceptor'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test("a rejected press doesn't highlight the button or call its handlers", async () => {
  const page = document.body.appendChild(document.createElement('div'))
  document.elementFromPoint = () => page
  const mayPress = vi.fn()
  const felt = vi.fn()
  await act(() =>
    createRoot(page).render(
      <TouchInterceptor
        handlers={{ canPress: mayPress, onUp() {}, canPressByKey: () => true, onCancel() {} }}
      >
        <Pressable role="button" onPressIn={felt} onLongPress={felt}>
          {({ pressed }) => <Text>{pressed ? 'pressed' : 'at rest'}</Text>}
        </Pressable>
      </TouchInterceptor>,
    ),
  )
  const button = page.querySelector('[role=button]')!
  const simulateTouch = async (canPress: boolean) => {
    mayPress.mockReturnValue(canPress)
    const touches = [{ identifier: 0, target: button, pageX: 0, pageY: 0, clientX: 0, clientY: 0 }]
    const dispatchTouchEvent = (type: string, on: object[]) =>
      button.dispatchEvent(
        Object.assign(new Event(type, { bubbles: true, cancelable: true }), {
          touches: on,
          changedTouches: touches,
        }),
      )
    await act(async () => {
      button.dispatchEvent(
        new PointerEvent('pointerdown', { isPrimary: true, bubbles: true, cancelable: true }),
      )
      dispatchTouchEvent('touchstart', touches)
      await new Promise(resolve => setTimeout(resolve, 600))
    })
    const buttonText = button.textContent
    await act(async () => dispatchTouchEvent('touchend', []))
    return [buttonText, felt.mock.calls.length]
  }
  expect(await simulateTouch(false)).toEqual(['at rest', 0])
  expect(await simulateTouch(true)).toEqual(['pressed', 2])
})
