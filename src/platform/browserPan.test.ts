// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { isDragAlongAxis, pointerVelocity, subscribeToDrags } from './browserPan'
import type { PanGestureOptions } from './pan'

// A result of null means undecided. With 8 along and 9 across, the way along is past its limit of
// 6 but shorter than the way across, which is still within 12.
test.each([
  ['a trembling thumb', 5, 3, null],
  ['a clear drag', -7, 2, true],
  ['a quick one, first heard of far away', 30, 14, true],
  ['one that may still become a drag', 8, 9, null],
  ['one across', 4, 13, false],
] as const)('%s', (_, along, across, is) => {
  expect(isDragAlongAxis(along, across, { along: 6, across: 12 })).toBe(is)
})

const trail = (...places: [time: number, y: number][]) =>
  places.map(([timeStamp, y]) => ({ timeStamp, x: 0, y }))

// The slow phone's last point is at 180 ms, so its speed is measured from the point at 100 ms: 40
// in 80 ms is 500 per second. The steady drag lasts less than 80 ms and is measured from its first
// point.
test.each([
  ['a steady drag', trail([0, 0], [16, 8], [32, 16], [48, 24]), 500],
  ['one that rested before it was let go', trail([0, 0], [16, 80], [200, 80]), 0],
  ['one on a slow phone, heard of twice', trail([0, 0], [100, 80], [180, 120]), 500],
  ['a touch', trail([0, 0]), 0],
])('the speed of %s', (_, places, speed) => {
  expect(pointerVelocity(places, 'y')).toBe(speed)
})

const stops: (() => void)[] = []
afterEach(() => {
  // This also removes the listeners on `window`, which would outlive the emptied body and hear the
  // events of the next test.
  for (const stop of stops.splice(0)) stop()
  document.body.innerHTML = ''
})

/** An area that notes what it is told. */
function createArea(parent: Element, pan: Partial<PanGestureOptions> = {}) {
  const area = parent.appendChild(document.createElement('div'))
  area.setPointerCapture = () => {}
  const told: string[] = []
  const whole: PanGestureOptions = {
    enabled: true,
    axis: 'x',
    activation: { along: 5, across: 5 },
    onStart: () => told.push('start'),
    onMove: travel => told.push(`move ${travel}`),
    onEnd: travel => told.push(`end ${travel}`),
    onCancel: () => told.push('lost'),
    ...pan,
  }
  // The same object is returned each time, so a test can change `pan` in the middle of a drag.
  stops.push(subscribeToDrags(area, () => whole))
  return { area, told, pan: whole }
}

function sendPointerEvent(at: Element, type: string, x: number, more: PointerEventInit = {}): void {
  // The event must bubble to reach the outer area too. A move with `buttons` at 0 would count as a
  // release.
  const event = new PointerEvent(type, { bubbles: true, isPrimary: true, pointerId: 1, buttons: 1, ...more })
  at.dispatchEvent(Object.defineProperties(event, { x: { value: x }, y: { value: 0 } }))
}

test('a finger moves the innermost area, and the click after it reaches no button', () => {
  const outer = createArea(document.body)
  const { area, told } = createArea(outer.area)
  const clicked = vi.fn()
  area.addEventListener('click', clicked)
  // The inner area hears this first, so it also judges each move first. Its drag starts at 110,
  // the first point more than 5 away, and distances count from there: 130 gives 20, and 150 gives
  // 40.
  sendPointerEvent(area, 'pointerdown', 100)
  for (const x of [103, 110, 130]) sendPointerEvent(area, 'pointermove', x)
  sendPointerEvent(area, 'pointermove', 500, { pointerId: 2, isPrimary: false })
  sendPointerEvent(area, 'pointerup', 150)
  area.click()
  expect(told).toEqual(['start', 'move 20', 'end 40'])
  expect(outer.told).toEqual([])
  expect(clicked).not.toHaveBeenCalled()
  sendPointerEvent(area, 'pointermove', 200)
  expect(told).toHaveLength(3)
})

test.each([
  ['the browser scrolls instead', (area: Element) => sendPointerEvent(area, 'pointercancel', 0)],
  [
    'the mouse was let go where nobody heard it',
    (area: Element) => sendPointerEvent(area, 'pointermove', 0, { buttons: 0 }),
  ],
  [
    'another touch comes and its end was never told',
    (area: Element) => sendPointerEvent(area, 'pointerdown', 150),
  ],
])('a drag is lost when %s', (_, lose) => {
  const { area, told } = createArea(document.body)
  sendPointerEvent(area, 'pointerdown', 100)
  sendPointerEvent(area, 'pointermove', 120)
  lose(area)
  // In the last case a new touch began at 150, so this move covers no distance and starts no
  // second drag.
  sendPointerEvent(area, 'pointermove', 150)
  expect(told).toEqual(['start', 'lost'])
})

test('a drag is lost when its area no longer takes any', () => {
  const { area, told, pan } = createArea(document.body)
  sendPointerEvent(area, 'pointerdown', 100)
  sendPointerEvent(area, 'pointermove', 120)
  // The options are read again at each event, so the next move cancels the drag instead of
  // reporting a distance.
  pan.enabled = false
  sendPointerEvent(area, 'pointermove', 130)
  expect(told).toEqual(['start', 'lost'])
})

test('a finger that moves something is left to it, and one on what moves sideways itself to the browser', () => {
  const { area, told } = createArea(document.body)
  const on = (tag: string, scrollWidth: number, value = '') => {
    const child = Object.assign(area.appendChild(document.createElement(tag)), { value })
    child.style.overflowX = 'auto'
    // These sizes are set by hand, because happy-dom does no layout. A content width of 500 in 300
    // can scroll, and 300 in 300 fits.
    Object.defineProperties(child, { scrollWidth: { value: scrollWidth }, clientWidth: { value: 300 } })
    sendPointerEvent(child, 'pointerdown', 100, { pointerType: 'touch' })
    sendPointerEvent(child, 'pointermove', 120, { pointerType: 'touch' })
    // `dispatchEvent` returns false if a listener has prevented the default, which
    // `preventScrolling` does while a drag is running.
    const browserMay = child.dispatchEvent(new Event('touchmove', { bubbles: true, cancelable: true }))
    sendPointerEvent(child, 'pointerup', 120, { pointerType: 'touch' })
    return { begun: told.splice(0).length > 0, browserMay }
  }
  const [ours, theirs] = [
    { begun: true, browserMay: false },
    { begun: false, browserMay: true },
  ]
  expect([on('pre', 500), on('pre', 300)]).toEqual([theirs, ours])
  expect([on('textarea', 300, 'a word'), on('textarea', 300)]).toEqual([theirs, ours])
  // The last drag has ended, so its `touchmove` listener must be gone and the page can scroll
  // again.
  expect(area.dispatchEvent(new Event('touchmove', { bubbles: true, cancelable: true }))).toBe(true)
})
