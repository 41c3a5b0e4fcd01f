// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import { ChatScrollView } from './chatScroll.tsx'
import { makeMutable } from './motion'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

type ScrollHandler = (event: { nativeEvent: { contentOffset: { y: number } } }) => void
type Props = Record<string, ScrollHandler> & { freeze?: { get: () => boolean } }
/**
 * `vi.mock` is moved above the imports, so the state its factory uses must be hoisted, too.
 */
const phone = vi.hoisted(() => ({ props: {} as Props, hasKeyboard: false }))
vi.mock('react-native-keyboard-controller', () => ({
  KeyboardChatScrollView(props: typeof phone.props) {
    // Keeps the latest props, so that the tests can call the handlers as the native scroll view
    // would.
    phone.props = props
    return null
  },
  KeyboardController: { isVisible: () => phone.hasKeyboard },
}))

let scrollEvents: unknown[]
const nothing = () => {}
const show = () => {
  const list = (
    <ChatScrollView
      {...{
        paddingTop: 0,
        paddingBottom: 0,
        isBottomAligned: false,
        slack: makeMutable(0),
        keyboardOffset: 0,
      }}
      {...{ onMeasure: nothing, onPress: nothing, onDragStart: nothing, isPinnedToEnd: () => false }}
      onScroll={y => scrollEvents.push(y)}
      onScrollEnd={() => scrollEvents.push('rests')}
    >
      {null}
    </ChatScrollView>
  )
  // `act` also runs the effects, so the timer that ends the freeze has started when this resolves.
  return act(async () => createRoot(document.createElement('div')).render(list))
}

beforeEach(() => {
  // Must come before rendering, because the component starts a timer when it mounts.
  vi.useFakeTimers()
  scrollEvents = []
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => vi.useRealTimers()
})

test('the final position of a drag or fling is reported, even if its last scroll events were dropped', async () => {
  await show()
  const sendScrollEvent = (name: string, y: number) =>
    phone.props[name]?.({ nativeEvent: { contentOffset: { y } } })
  sendScrollEvent('onScroll', 300)
  sendScrollEvent('onScrollEndDrag', 390)
  // Longer than the 80 ms wait for momentum, so the end of the drag already counts as rest. The
  // late momentum event then reports 420 and a second rest, this time without a delay.
  vi.advanceTimersByTime(100)
  sendScrollEvent('onMomentumScrollEnd', 420)
  expect(scrollEvents).toEqual([300, 390, 'rests', 420, 'rests'])
})

test('a chat that opens while the keyboard of a search closes doesn’t move with the keyboard', async () => {
  // Must be set before `show`, because the initial value of `freeze` is read from the keyboard
  // during the first render.
  phone.hasKeyboard = true
  await show()
  const isStill = () => phone.props.freeze?.get()
  expect(isStill()).toBe(true)
  // The freeze ends after 500 ms, whether or not the keyboard still reports being visible, as it
  // does here.
  vi.advanceTimersByTime(1000)
  expect(isStill()).toBe(false)
})
