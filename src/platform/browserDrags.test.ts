// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { isDragAlongAxis, pointerVelocityPxPerSecond, subscribeToDrags } from './browserDrags'
import type { PanGestureOptions } from './pan'

// True means a drag, false means none, and null means undecided. The limits are 6 along and 12
// across. Passing 6 isn't enough by itself: 8 along with 9 across stays undecided, while 30 along
// with 14 across is a drag although both limits are exceeded.
test.each([
  ['a trembling thumb is no drag yet', 5, 3, null],
  ['a clear movement along the axis is a drag', -7, 2, true],
  ['a quick drag counts, even if its first event is past both limits', 30, 14, true],
  ['a diagonal movement may still become a drag', 8, 9, null],
  ['a movement across the axis is no drag', 4, 13, false],
] as const)('%s', (_, along, across, is) => {
  expect(isDragAlongAxis(along, across, { along: 6, across: 12 })).toBe(is)
})

const trail = (...places: [time: number, y: number][]) =>
  places.map(([timeStamp, y]) => ({ timeStamp, x: 0, y }))

// Only the end of a trail counts. On the slow phone, the last two events give 40 px in 80 ms, so
// 500 px per second; the whole trail would give about 667.
test.each([
  ['a steady drag', trail([0, 0], [16, 8], [32, 16], [48, 24]), 500],
  ['a drag that paused before its end', trail([0, 0], [16, 80], [200, 80]), 0],
  ['a drag with only two events on a slow phone', trail([0, 0], [100, 80], [180, 120]), 500],
  ['a touch without movement', trail([0, 0]), 0],
])('the velocity of %s', (_, places, speed) => {
  expect(pointerVelocityPxPerSecond(places, 'y')).toBe(speed)
})

const stops: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list as well, so no subscription is stopped again after a later test.
  for (const stop of stops.splice(0)) stop()
  document.body.innerHTML = ''
})

/** Creates a drag area that records the calls of its handlers. */
function createArea(parent: Element, pan: Partial<PanGestureOptions> = {}) {
  const area = parent.appendChild(document.createElement('div'))
  // Dispatched events have no real pointer that could be captured.
  area.setPointerCapture = () => {}
  const events: string[] = []
  const options: PanGestureOptions = {
    enabled: true,
    axis: 'x',
    activation: { along: 5, across: 5 },
    onStart: () => events.push('start'),
    onMove: travel => events.push(`move ${travel}`),
    onEnd: travel => events.push(`end ${travel}`),
    onCancel: () => events.push('lost'),
    ...pan,
  }
  // The options are passed as a function that returns the same object each time, so a test can
  // change `pan` during a drag.
  stops.push(subscribeToDrags(area, () => options))
  return { area, events, pan: options }
}

function sendPointerEvent(at: Element, type: string, x: number, more: PointerEventInit = {}): void {
  const event = new PointerEvent(type, { bubbles: true, isPrimary: true, pointerId: 1, buttons: 1, ...more })
  // Own properties hide the event's getters for `x` and `y`. As `y` stays 0, these drags never
  // move across the axis.
  at.dispatchEvent(Object.defineProperties(event, { x: { value: x }, y: { value: 0 } }))
}

test('a finger drags only the innermost area, and no button receives the click after it', () => {
  const outer = createArea(document.body)
  const { area, events } = createArea(outer.area)
  const clicked = vi.fn()
  area.addEventListener('click', clicked)
  sendPointerEvent(area, 'pointerdown', 100)
  for (const x of [103, 110, 130]) sendPointerEvent(area, 'pointermove', x)
  sendPointerEvent(area, 'pointermove', 500, { pointerId: 2, isPrimary: false })
  sendPointerEvent(area, 'pointerup', 150)
  area.click()
  // Travel counts from where the drag started, not from the touch: 103 is within the limit of 5,
  // 110 starts the drag, so 130 gives 20 and 150 gives 40.
  expect(events).toEqual(['start', 'move 20', 'end 40'])
  expect(outer.events).toEqual([])
  expect(clicked).not.toHaveBeenCalled()
  sendPointerEvent(area, 'pointermove', 200)
  expect(events).toHaveLength(3)
})

// After each interruption, another move follows, which must not revive the drag. The new touch
// begins at 150, where that move also is, so it starts no second drag.
test.each([
  ['the browser starts to scroll', (area: Element) => sendPointerEvent(area, 'pointercancel', 0)],
  [
    'the mouse button was released outside of the page',
    (area: Element) => sendPointerEvent(area, 'pointermove', 0, { buttons: 0 }),
  ],
  [
    'a new touch starts and the end of the last one was never reported',
    (area: Element) => sendPointerEvent(area, 'pointerdown', 150),
  ],
])('a drag is cancelled when %s', (_, lose) => {
  const { area, events } = createArea(document.body)
  sendPointerEvent(area, 'pointerdown', 100)
  sendPointerEvent(area, 'pointermove', 120)
  lose(area)
  sendPointerEvent(area, 'pointermove', 150)
  expect(events).toEqual(['start', 'lost'])
})

test('a drag is cancelled when its area is disabled', () => {
  const { area, events, pan } = createArea(document.body)
  sendPointerEvent(area, 'pointerdown', 100)
  sendPointerEvent(area, 'pointermove', 120)
  pan.enabled = false
  sendPointerEvent(area, 'pointermove', 130)
  expect(events).toEqual(['start', 'lost'])
})

test("the browser can't scroll during a drag, but keeps touches on content that scrolls sideways and on text fields that aren't empty", () => {
  const { area, events } = createArea(document.body)
  const on = (tag: string, scrollWidth: number, value = '') => {
    const child = Object.assign(area.appendChild(document.createElement(tag)), { value })
    child.style.overflowX = 'auto'
    // Sizes are set by hand, because the test environment has no layout. Content wider than 300
    // can scroll sideways.
    Object.defineProperties(child, { scrollWidth: { value: scrollWidth }, clientWidth: { value: 300 } })
    sendPointerEvent(child, 'pointerdown', 100, { pointerType: 'touch' })
    sendPointerEvent(child, 'pointermove', 120, { pointerType: 'touch' })
    // `dispatchEvent` returns false if a listener has called `preventDefault`, which keeps the
    // browser from scrolling.
    const browserMay = child.dispatchEvent(new Event('touchmove', { bubbles: true, cancelable: true }))
    sendPointerEvent(child, 'pointerup', 120, { pointerType: 'touch' })
    // Emptying `events` lets each call report only its own drag.
    return { begun: events.splice(0).length > 0, browserMay }
  }
  const [ours, theirs] = [
    { begun: true, browserMay: false },
    { begun: false, browserMay: true },
  ]
  expect([on('pre', 500), on('pre', 300)]).toEqual([theirs, ours])
  expect([on('textarea', 300, 'a word'), on('textarea', 300)]).toEqual([theirs, ours])
  // Once the drags are over, touches may scroll the page again.
  expect(area.dispatchEvent(new Event('touchmove', { bubbles: true, cancelable: true }))).toBe(true)
})
