import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createScrollActivityHandlers, isListScrolling, onScrollIdle } from './scrollActivity'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('work waits through drag and momentum of every list, then runs in order', () => {
  const firstList = createScrollActivityHandlers()
  const secondList = createScrollActivityHandlers()
  const ran: string[] = []
  firstList.onScrollBeginDrag()
  secondList.onScrollBeginDrag()
  onScrollIdle(() => ran.push('first'))
  const cancel = onScrollIdle(() => ran.push('forgotten'))
  onScrollIdle(() => {
    ran.push('second')
    onScrollIdle(() => ran.push('asked while waking'))
  })
  cancel()

  firstList.onScrollEndDrag()
  vi.advanceTimersByTime(79)
  firstList.onMomentumScrollBegin()
  vi.advanceTimersByTime(5000)
  expect(isListScrolling()).toBe(true)
  firstList.onMomentumScrollEnd()
  expect(ran).toEqual([])

  secondList.onScrollEndDrag()
  vi.advanceTimersByTime(80)
  expect(ran).toEqual(['first', 'second', 'asked while waking'])
})

test('a list that goes away while it scrolls holds nobody back', () => {
  const list = createScrollActivityHandlers()
  const ran = vi.fn()
  list.onScrollBeginDrag()
  onScrollIdle(ran)
  list.dispose()
  expect(ran).toHaveBeenCalledOnce()
})
