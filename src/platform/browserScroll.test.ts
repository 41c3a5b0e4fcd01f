// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { createSmoothScroller, watchUserScroll } from './browserScroll'

// Without this, the stubbed `requestAnimationFrame`, which only collects callbacks, would stay in
// place for the tests that follow.
afterEach(() => vi.unstubAllGlobals())

test('smooth scrolling only moves towards its target, even if its first frame began before the call', () => {
  const frames: FrameRequestCallback[] = []
  // `push` returns the new length, so the scroller gets a nonzero frame handle, as from a real
  // browser.
  vi.stubGlobal('requestAnimationFrame', (run: FrameRequestCallback) => frames.push(run))
  const list = document.createElement('div')
  list.scrollTop = 100
  const startTime = performance.now()
  createSmoothScroller(list).scrollTo(600, true)
  // The first frame is 12 ms early, so its elapsed time is clamped to 0 and the list stays at 100.
  // The next one counts 16 ms from there and covers about 16% of the remaining 500, to about 181.
  // Each step queues its successor, so one callback is taken per time.
  const places = [startTime - 12, startTime + 4, startTime + 20, startTime + 2000].map(now => {
    frames.shift()?.(now)
    return list.scrollTop
  })
  expect(places).toEqual([...places].sort((a, b) => a - b))
  expect(places[0]).toBe(100)
  expect(places.at(-1)).toBeCloseTo(600)
})

test('moving through a list with the Tab key counts as scrolling by the user', () => {
  const list = document.createElement('div')
  const onScrollStart = vi.fn()
  const nothing = () => {}
  const stop = watchUserScroll(list, {
    onScrollStart,
    onPress: nothing,
    onScroll: nothing,
    onScrollEnd: nothing,
  })
  list.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab' }))
  expect(onScrollStart).toHaveBeenCalledOnce()
  stop()
})

/** Creates a list of ten rows, in a browser with or without scroll anchoring. */
async function listOfRows(holdsPlaces: boolean) {
  vi.stubGlobal('CSS', { supports: () => holdsPlaces })
  // `browserScroll` checks for scroll anchoring once, while it loads. It must be loaded anew after
  // `CSS` is stubbed, or the stub would have no effect.
  vi.resetModules()
  const { anchorScrollPosition } = await import('./browserScroll')
  const list = document.createElement('div')
  const rows = document.createElement('div')
  // `anchorScrollPosition` parses this padding. An empty string would give NaN, and no position
  // would be restored.
  rows.style.paddingTop = '0px'
  document.body.append(rows)
  /**
   * `height` is the height of each row. Rotating the phone makes rows lower and wider. With 0, the list isn't
   * displayed.
   */
  const now = { height: 1000, y: 0, free: 0 }
  const mockPosition = (element: Element, top: () => number) => {
    element.getBoundingClientRect = () => new DOMRect(0, top() - list.scrollTop, 0, now.height)
  }
  const addOlder = () => {
    const row = document.createElement('p')
    mockPosition(row, () => now.free + [...rows.children].indexOf(row) * now.height)
    rows.prepend(row)
    return row
  }
  mockPosition(rows, () => now.free)
  Object.defineProperties(list, {
    clientWidth: { get: () => now.height && 390_000 / now.height },
    clientHeight: { value: 800 },
    scrollHeight: { get: () => rows.children.length * now.height },
    scrollTop: {
      // Reading clamps to the end of the list, but `now.y` keeps the unclamped value until
      // something writes it.
      get: () => Math.min(now.y, list.scrollHeight - list.clientHeight),
      set: (next: number) => {
        now.y = next
      },
    },
  })
  // Each row is prepended, so the third one created ends up at index 7, with its top at 7000.
  // Scrolling there puts it exactly at the top of the list.
  const [, , rowBeingRead] = Array.from({ length: 10 }, addOlder)
  const stop = anchorScrollPosition(list, rows, () => {})
  const nextFrame = () => list.dispatchEvent(new Event('scroll'))
  now.y = 7000
  nextFrame()
  return { list, now, addOlder, nextFrame, stop, topOfRead: () => rowBeingRead?.getBoundingClientRect().top }
}

test('in Safari, the reading position survives a rotation of the phone during which the page is narrow for a moment', async () => {
  const { list, now, addOlder, nextFrame, stop, topOfRead } = await listOfRows(false)
  now.height = 4000
  nextFrame()
  now.height = 1000
  // By now, the browser has scrolled the list to its end. Older rows are added in the same frame.
  now.y = list.scrollTop
  // The list was last saved at 28000 and is now clamped to 9200. Two more rows put the row at
  // 9000, so the result is 28000 + 9000 - 28000 = 9000.
  addOlder()
  addOlder()
  nextFrame()
  expect(topOfRead()).toBe(0)
  stop()
})

test.each([true, false])(
  'the reading position survives a rotation of the phone while another page covers the list (scroll anchoring: %s)',
  async holdsPlaces => {
    const { now, nextFrame, stop, topOfRead } = await listOfRows(holdsPlaces)
    // With scroll anchoring, no anchors are kept while scrolling. Only this press saves them
    // before the list is hidden.
    document.dispatchEvent(new Event('pointerdown'))
    now.height = 0
    nextFrame()
    now.height = 500
    nextFrame()
    expect(topOfRead()).toBe(0)
    stop()
  },
)

test('in Safari, a short list stays at its end when its rows grow into the empty space above them', async () => {
  const { list, now, nextFrame, stop } = await listOfRows(false)
  // This moves the rows and their container down by 300 alike, so the height above the anchor
  // stays 7000. Measured from the list instead, the position would be corrected to 7300.
  now.free = 300
  nextFrame()
  expect(list.scrollTop).toBe(7000)
  stop()
})
