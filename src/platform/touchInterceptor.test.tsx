// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { Platform, Pressable, Text } from 'react-native'
import { expect, test, vi } from 'vitest'
import { TouchInterceptor } from './touchInterceptor'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
/**
 * Collects the listeners, so that a test can send the app to the background and back.
 */
const appStateListeners: ((state: string) => void)[] = []
vi.mock('./appState', () => ({
  onAppStateChange(listener: (state: string) => void) {
    appStateListeners.push(listener)
    return () => {}
  },
}))
// Mounting the phone's component subscribes to scroll events, so the stub needs `addListener` and
// a subscription with `remove`.
vi.mock('react-native/react-private-interface', () => ({
  RawEventEmitter: { addListener: () => ({ remove() {} }) },
}))

test("a rejected press doesn't highlight the button or call its handlers", async () => {
  const page = document.body.appendChild(document.createElement('div'))
  document.elementFromPoint = () => page
  const mayPress = vi.fn()
  // Counts both `onPressIn` and `onLongPress`, so one complete long press adds 2.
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
    // `on` lists the fingers that are still down: the one finger at `touchstart`, none at
    // `touchend`. `changedTouches` has that finger in both cases.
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
      // Holds the finger down long enough for `onLongPress` as well. With a shorter wait, the
      // accepted press could count only 1.
      await new Promise(resolve => setTimeout(resolve, 600))
    })
    // Read before the finger is lifted, because the button is only drawn as pressed until then.
    const buttonText = button.textContent
    await act(async () => dispatchTouchEvent('touchend', []))
    return [buttonText, felt.mock.calls.length]
  }
  // The rejected touch goes first: the count is never cleared, so the 2 below also shows that this
  // touch added nothing.
  expect(await simulateTouch(false)).toEqual(['at rest', 0])
  expect(await simulateTouch(true)).toEqual(['pressed', 2])
})

test('on an iPhone, the times of touches are right after a short sleep, in which their clock pauses', async () => {
  Object.assign(Platform, { OS: 'ios' })
  const { TouchInterceptor: PhoneTouchInterceptor } = await import('./touchInterceptor.tsx')
  const page = document.body.appendChild(document.createElement('div'))
  const canPress = vi.fn(() => true)
  const handlers = { canPress, onUp() {}, canPressByKey: () => true, onCancel() {} }
  await act(() => createRoot(page).render(<PhoneTouchInterceptor handlers={handlers} />))
  const root = page.firstElementChild!
  const touchDelay = async (clockDifference: number) => {
    const touches = [{ identifier: 0, target: root, pageX: 0, pageY: 0, clientX: 0, clientY: 0 }]
    const touch = (type: string, on: object[]) => {
      const event = new Event(type, { bubbles: true, cancelable: true })
      // Puts the clock for touches behind `performance.now()` by `clockDifference`.
      Object.defineProperty(event, 'timeStamp', { value: performance.now() - clockDifference })
      root.dispatchEvent(Object.assign(event, { touches: on, changedTouches: touches }))
    }
    await act(async () => touch('touchstart', touches))
    const [{ at }] = canPress.mock.lastCall as unknown as [{ at: number }]
    // How old the touch seems to the app after its time was converted.
    const delay = performance.now() - at
    await act(async () => touch('touchend', []))
    return delay
  }
  // The offset starts at 0, so the touch seems 100 s old. That is over the limit of 5 s, so the
  // offset is measured again.
  expect(await touchDelay(100_000)).toBeLessThan(1000)
  for (const state of ['background', 'active']) for (const listener of appStateListeners) listener(state)
  // The clocks are now 4 s further apart, which is within the limit and would pass for a real
  // delay. Only the change to `background`, which makes the offset infinite, forces a new
  // measurement.
  expect(await touchDelay(104_000)).toBeLessThan(1000)
  // A touch that the busy app receives late keeps its real time.
  expect(await touchDelay(106_000)).toBeGreaterThan(1000)
})
