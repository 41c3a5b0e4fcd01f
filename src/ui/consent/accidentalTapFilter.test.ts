// Tests whether a quick second tap is accepted, depending on what changed under the finger since the first one.
import { beforeEach, expect, test, vi } from 'vitest'
import type { PressTarget } from '@/platform/touchInterceptor'

/**
 * The filter keeps its last tap and page state in module variables, so each test imports a fresh
 * copy. The clock `now` below isn't reset and runs on from test to test.
 */
let touchModule: typeof import('./accidentalTapFilter')
beforeEach(async () => {
  vi.resetModules()
  touchModule = await import('./accidentalTapFilter')
})

/**
 * Every call makes a new `button` object. The filter compares buttons by identity, so two targets
 * with the same label are still different buttons.
 */
const createTarget = (label: string, isFieldOrExpandable = false): PressTarget => ({
  button: {},
  label,
  isFieldOrExpandable,
})
/** Finds the target at a position, for buttons that are 100 points high and stacked vertically. */
const columnOf =
  (...buttons: (PressTarget | null)[]) =>
  (_: number, y: number) =>
    buttons[Math.floor(y / 100)] ?? null

let now = 10_000
/**
 * `after` runs from the last release to this press, and `ms` is how long the finger stays down.
 * The default of 5000 outlasts every delay in the filter, so such a tap starts afresh.
 */
function tap(y: number, findTarget: ReturnType<typeof columnOf>, after = 5000, ms = 50): boolean {
  now += after
  const touch = { x: 100, y, at: now, isHeld: true }
  const isAccepted = touchModule.accidentalTapFilter.canPress(touch, findTarget)
  now += ms
  touchModule.accidentalTapFilter.onUp({ ...touch, at: now })
  return isAccepted
}

const [first, second, other] = [createTarget('Delete'), createTarget('Delete'), createTarget('Run now')]
const send = createTarget('Send')

// `first` and `second` share a label but not a button, while the spread of `send` keeps its
// button, so there the label alone causes the rejection.
test.each<[string, PressTarget, PressTarget, boolean]>([
  ['accepted by the same button', first, first, true],
  ['rejected if the next row has moved up', first, second, false],
  ['rejected if another page has appeared', first, other, false],
  ['rejected if the label of the button has changed', send, { ...send, label: 'Stop' }, false],
  ['accepted if a field has opened', createTarget('Message', true), createTarget('Model', true), true],
])('a quick second tap is %s', (_, before, after, isPressed) => {
  // These pauses lie above the 200 ms of a double tap, which the field case needs, and below the
  // 800 ms after which any change is accepted.
  for (const pause of [250, 300, 600]) {
    expect(tap(50, columnOf(before))).toBe(true)
    expect(tap(60, columnOf(after), pause)).toBe(isPressed)
  }
  expect(tap(50, columnOf(before))).toBe(true)
  expect(tap(60, columnOf(after), 1000)).toBe(true)
})

test('repeated taps are accepted once the user has had time to read the new content', () => {
  expect(tap(50, columnOf(first))).toBe(true)
  // A rejected tap doesn't replace the last accepted one. With 50 ms per tap, the pauses since
  // that one add up to 300, 650 and then 1000 ms, which passes 800.
  for (const pause of [300, 300]) expect(tap(50, columnOf(other), pause)).toBe(false)
  expect(tap(50, columnOf(other), 300)).toBe(true)
})

test('steady taps on navigation buttons are accepted, but the second tap of a double tap is rejected', () => {
  const pages = ['Next', 'Close', 'Back', 'Back', 'Menu'].map(label => createTarget(label))
  for (const page of pages) expect(tap(50, columnOf(page), 250)).toBe(true)
  expect(tap(50, columnOf(pages[0]!), 150)).toBe(false)
  // The rejected tap before it doesn't count, so 450 ms have passed since "Menu". That is still
  // under 800, and "Run now" isn't a navigation button.
  expect(tap(50, columnOf(other), 250)).toBe(false)
})

test('a quick tap after a long press is accepted, because nobody repeats a long press by mistake', () => {
  // Held for 500 ms, over the limit of 400, the touch is forgotten on release, so the next tap has
  // nothing to be compared with.
  expect(tap(50, columnOf(first), 5000, 500)).toBe(true)
  expect(tap(50, columnOf(other), 250)).toBe(true)
})

test('quick taps on a neighboring button, or far away from a change, are accepted', () => {
  expect(tap(90, columnOf(first, other))).toBe(true)
  // The finger moves 20 points to another row. The button at the old position is still the same
  // object, and its new label matters only if that button is pressed again.
  expect(tap(110, columnOf({ ...first, label: 'Deleted' }, other), 200)).toBe(true)
  expect(tap(350, columnOf(null, null, null, send), 200)).toBe(true)
})

test("a scroll doesn't count as a tap, so content that moved under the finger can be pressed", () => {
  expect(tap(50, columnOf(first))).toBe(true)
  // This press replaces the last tap, and the cancel then clears it. Otherwise `second` would be
  // rejected after 100 ms as a different button.
  touchModule.accidentalTapFilter.canPress({ x: 100, y: 50, at: now, isHeld: true }, columnOf(first))
  touchModule.accidentalTapFilter.onCancel()
  expect(tap(50, columnOf(second), 100)).toBe(true)
})

test.each<[string, number[], boolean[]]>([
  ['the second of two deliberate taps is accepted', [600, 800, 100], [false, true, true]],
  ['a tap after a long pause is accepted at once', [1600, 100], [true, true]],
  [
    'the rapid taps of a game are rejected',
    [400, 400, 650, 400, 650, 1400, 1600],
    [...Array(6).fill(false), true],
  ],
  [
    'a finger that was already tapping has to pause first',
    [100, 900, 1400, 1600],
    [false, false, false, true],
  ],
])("when a page appears that the user didn't open, %s", (_, pauses, accepted) => {
  now = performance.now()
  touchModule.filterTapsOnUnsolicitedPage()
  // The second call must leave the state at "new". Judged by the time since the first call, the
  // page would count as "busy", and the first two cases would fail.
  touchModule.filterTapsOnUnsolicitedPage()
  expect(pauses.map(pause => tap(50, columnOf(other), pause))).toEqual(accepted)
})

test("on a page that the user didn't open, a question can only be answered after a pause, even if taps are accepted by then", () => {
  now = performance.now()
  touchModule.filterTapsOnUnsolicitedPage()
  expect([600, 1000, 1000].map(pause => tap(50, columnOf(other), pause))).toEqual([false, true, true])
  // The state is "heard" here: taps pass, but the delay is still raised from 600 to 1500. The
  // pause of 1600 then clears the state.
  expect(touchModule.extendDelayOnUnsolicitedPage(600)).toBe(1500)
  tap(50, columnOf(other), 1600)
  expect(touchModule.extendDelayOnUnsolicitedPage(600)).toBe(600)
})

test("a finger that was tapping in the app itself has to pause, too, when a page appears that the user didn't open", () => {
  // The tap is pressed 5000 ms later and released after 50, so it ends about 150 ms before the
  // page appears. That is under 700, so the state starts as "busy".
  now = performance.now() - 5200
  tap(50, columnOf(first))
  touchModule.filterTapsOnUnsolicitedPage()
  now = performance.now()
  expect([600, 1000, 1600].map(pause => tap(50, columnOf(other), pause))).toEqual([false, false, true])
})

test("the delay of a tap that is reported late doesn't count as a pause", () => {
  touchModule.filterTapsOnUnsolicitedPage()
  now = performance.now() - 1000
  // The first tap is dated 1000 ms before the page, so the second comes only about 650 ms after
  // the page appeared. Measured from the late tap, it would wrongly seem to follow a full pause.
  for (const pause of [0, 1600]) expect(tap(50, columnOf(other), pause)).toBe(false)
  expect(tap(50, columnOf(other), 1600)).toBe(true)
})

test('a touch from before a question could be answered never answers it, however late it is reported', () => {
  touchModule.acceptTapsAsAnswers()
  now = performance.now() - 500
  expect(touchModule.accidentalTapFilter.canPressByKey(now, false)).toBe(false)
  expect(tap(50, columnOf(other), 100)).toBe(false)
  now = performance.now()
  expect(tap(50, columnOf(other), 1)).toBe(true)
  expect(touchModule.accidentalTapFilter.canPressByKey(now, false)).toBe(true)
})

test("on a page that the user didn't open, a busy finger can go back and stop agents, but press nothing else", () => {
  now = performance.now()
  touchModule.filterTapsOnUnsolicitedPage()
  expect(tap(50, columnOf(createTarget('Back')), 300)).toBe(true)
  for (const stop of ['Emergency stop', 'Stop']) expect(tap(50, columnOf(createTarget(stop)), 300)).toBe(true)
  expect(tap(50, columnOf(createTarget('Allow once')), 300)).toBe(false)
})

test('key presses count as touches, except in a text field', () => {
  const listener = vi.fn()
  touchModule.subscribeToTouches(listener)
  touchModule.filterTapsOnUnsolicitedPage()
  const since = performance.now()
  const key = (after: number, writes = false) =>
    touchModule.accidentalTapFilter.canPressByKey(since + after, writes)
  // The third key is typed in a field but comes just 600 ms after the second. Being rejected, it
  // still counts as a touch and restarts the wait.
  expect([key(100), key(1200), key(1800, true)]).toEqual([false, false, false])
  // After 2400 ms the key is accepted, and accepted typing doesn't notify the listener, so the
  // count stays at 3.
  expect(key(4200, true)).toBe(true)
  expect(listener).toHaveBeenCalledTimes(3)
  expect(key(4300)).toBe(true)
  expect(listener).toHaveBeenCalledTimes(4)
})
