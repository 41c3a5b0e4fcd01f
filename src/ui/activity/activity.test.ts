import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createScrollActivityHandlers, isListScrolling, onScrollIdle } from './scrollActivity'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('work waits through drag and momentum of every list, then runs in order', () => {
  const one = createScrollActivityHandlers()
  const two = createScrollActivityHandlers()
  const ran: string[] = []
  one.onScrollBeginDrag()
  two.onScrollBeginDrag()
  onScrollIdle(() => ran.push('first'))
  const forget = onScrollIdle(() => ran.push('forgotten'))
  onScrollIdle(() => {
    ran.push('second')
    onScrollIdle(() => ran.push('asked while waking'))
  })
  forget()

  one.onScrollEndDrag()
  vi.advanceTimersByTime(79)
  one.onMomentumScrollBegin()
  vi.advanceTimersByTime(5000)
  expect(isListScrolling()).toBe(true)
  one.onMomentumScrollEnd()
  expect(ran).toEqual([])

  two.onScrollEndDrag()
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
