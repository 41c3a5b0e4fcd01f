/*
 * Drives the scroll tracker with fake timers: handlers of several lists mark them as scrolling,
 * and `onScrollIdle` queues callbacks until the last list has stopped. That state belongs to the
 * module and outlives a test, so each test has to end with no list scrolling.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createScrollActivityHandlers, isListScrolling, onScrollIdle } from './scrollActivity'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('callbacks wait until every list has stopped dragging and gliding, then run in order', () => {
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
  // One millisecond short of the 80 ms delay, so the glide that begins next must clear the pending
  // timer.
  vi.advanceTimersByTime(79)
  firstList.onMomentumScrollBegin()
  vi.advanceTimersByTime(5000)
  expect(isListScrolling()).toBe(true)
  firstList.onMomentumScrollEnd()
  expect(ran).toEqual([])

  secondList.onScrollEndDrag()
  vi.advanceTimersByTime(80)
  // The nested request runs at once, because nothing scrolls any more.
  expect(ran).toEqual(['first', 'second', 'asked while waking'])
})

test('a list that unmounts while scrolling no longer blocks callbacks', () => {
  const list = createScrollActivityHandlers()
  const ran = vi.fn()
  list.onScrollBeginDrag()
  onScrollIdle(ran)
  list.dispose()
  expect(ran).toHaveBeenCalledOnce()
})
