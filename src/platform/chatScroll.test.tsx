// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { ChatScrollView } from './chatScroll.tsx'
import { makeMutable } from './motion'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

type Told = (event: { nativeEvent: { contentOffset: { y: number } } }) => void
const phone = vi.hoisted(() => ({ props: {} as Record<string, Told> }))
vi.mock('react-native-keyboard-controller', () => ({
  KeyboardChatScrollView(props: typeof phone.props) {
    phone.props = props
    return null
  },
}))

test('where a finger or a fling leaves a list is known, though its last movements were not told', async () => {
  vi.useFakeTimers()
  const told: unknown[] = []
  const nothing = () => {}
  const list = (
    <ChatScrollView
      {...{
        paddingTop: 0,
        paddingBottom: 0,
        standsAtBottom: false,
        slack: makeMutable(0),
        keyboardOffset: 0,
      }}
      {...{ onMeasure: nothing, onPressed: nothing, onTaken: nothing, staysAtEnd: () => false }}
      onScroll={y => told.push(y)}
      onRested={() => told.push('rests')}
    >
      {null}
    </ChatScrollView>
  )
  await act(async () => createRoot(document.createElement('div')).render(list))
  const tell = (name: string, y: number) => phone.props[name]?.({ nativeEvent: { contentOffset: { y } } })
  tell('onScroll', 300)
  tell('onScrollEndDrag', 390)
  vi.advanceTimersByTime(100)
  tell('onMomentumScrollEnd', 420)
  expect(told).toEqual([300, 390, 'rests', 420, 'rests'])
  vi.useRealTimers()
})
