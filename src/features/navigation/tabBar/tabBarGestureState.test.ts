/*
 * Drives the tab bar's state machine with scripted touches and compares the actions and animation
 * targets it returns with expected ones. A simulated finger keeps the gesture, the clock and its
 * position. Each touch call or due timer passes one event through `getNextGesture`, stores the
 * returned gesture for the next event and records the effects. No real time passes, so a test can
 * stop one millisecond before a timer. The order of calls matters, because each continues from the
 * state that the previous one left. The last tests check the geometry functions that supply the
 * slots and rows.
 */
import { expect, test } from 'vitest'
import { barGeometry, computeMenuHeight, fitMenuRowHeight, PAD, ROW } from './tabBarGeometry'
import {
  getNextGesture,
  IDLE_TAB_GESTURE,
  nextTimerDueTime,
  type TabBarEffect,
  type TabBarSnapshot,
  type TabGesture,
} from './tabBarGestureState'

/**
 * Four slots in 390 points: the bar is 366 wide, each slot 94, and the centers are 51, 139, 227
 * and 315, so neighbors are 88 apart. The distances in the tests below rely on these numbers.
 */
const geo = barGeometry(390, 4)
const [HOME, SPACE, COMPUTER, MORE] = geo.centers as [number, number, number, number]
const BAR: TabBarSnapshot = {
  geo,
  tabCount: 3,
  selected: 0,
  menuRowCount: 7,
  menuRowHeight: ROW,
  menuHeight: computeMenuHeight(7),
  openPanel: null,
  isMenuClosing: false,
  quickJump: null,
  isAndroid: false,
}

/** Simulates a finger with its own clock, and records how the tab bar reacts. */
class SimulatedFinger {
  private gesture: TabGesture = IDLE_TAB_GESTURE
  private now = 1000
  private position = { x: 0, y: 0 }
  /**
   * Holds the target of the last `lift` effect, not a value in mid-animation. For the state
   * machine, the lens therefore counts as hidden as soon as it starts to sink.
   */
  lift = 0
  readonly events: string[] = []
  readonly values = new Map<string, number>()
  readonly changedValues: string[] = []
  /**
   * Passed along with each event, so a test can change it between touches, as when the app
   * switches pages. The constructor copies the top level, which keeps such a change out of `BAR`.
   */
  readonly bar: TabBarSnapshot

  constructor(bar: Partial<TabBarSnapshot> = {}) {
    this.bar = { ...BAR, ...bar }
  }

  down(x: number, y = 30): this {
    this.position = { x, y }
    return this.dispatch({ kind: 'down', x, y, at: this.now, lensIsDown: this.lift < 0.05 })
  }

  /** Moves the finger in steps of 16 ms. */
  slide(x: number, y = this.position.y, ms = 160): this {
    const from = this.position
    const steps = Math.max(1, Math.round(ms / 16))
    for (let step = 1; step <= steps; step++) {
      // Time passes before the finger moves, so timers that come due in between still see the
      // previous position.
      this.wait(ms / steps)
      const part = step / steps
      this.position = { x: from.x + (x - from.x) * part, y: from.y + (y - from.y) * part }
      this.dispatch({ kind: 'move', ...this.position, at: this.now, lensIsDown: this.lift < 0.05 })
    }
    return this
  }

  wait(ms: number): this {
    const end = this.now + ms
    // Runs timers in the order they are due, each at its exact time, including one due exactly at
    // `end`. The next due time is read again after each event, because an event can set or clear
    // other timers. With no timer left it is infinite, which ends the loop.
    for (let due = nextTimerDueTime(this.gesture); due <= end; due = nextTimerDueTime(this.gesture)) {
      this.now = due
      this.dispatch({ kind: 'time', at: due })
    }
    this.now = end
    return this
  }

  up(): this {
    return this.dispatch({ kind: 'up', ...this.position, at: this.now })
  }

  lose(): this {
    return this.dispatch({ kind: 'lost', at: this.now })
  }

  reject(): this {
    return this.dispatch({ kind: 'rejected', at: this.now })
  }

  private dispatch(event: Parameters<typeof getNextGesture>[1]): this {
    const { gesture, effects } = getNextGesture(this.gesture, event, this.bar)
    this.gesture = gesture
    for (const effect of effects) this.applyEffect(effect)
    return this
  }

  private applyEffect(effect: TabBarEffect): void {
    if ('event' in effect) {
      // `point` events are left out of the record, so the expected lists contain only actions,
      // highlights and ticks. A negative index means that there is none, and only the name is
      // recorded.
      if (effect.event !== 'point')
        this.events.push(effect.index < 0 ? effect.event : `${effect.event} ${effect.index}`)
      return
    }
    this.values.set(effect.value, effect.to)
    this.changedValues.push(effect.value)
    if (effect.value === 'lift') this.lift = effect.to
  }
}

test('a tap on another slot selects it; the lens rises at the old slot, glides to the new one and sinks', () => {
  const finger = new SimulatedFinger().down(SPACE)
  // The hidden lens is first placed at the selected slot without animation, then sent to the
  // touched one. `values` keeps only the second target, so the order shows in `changedValues`.
  expect(finger.changedValues.slice(0, 2)).toEqual(['lensX', 'lensX'])
  expect([finger.values.get('lensX'), finger.lift]).toEqual([SPACE, 1])
  finger.wait(60).up()
  expect(finger.events).toEqual(['tick 1', 'chooseTab 1'])
  // The touch lasted 60 ms and counts as 120, so the lens settles 60 + 160 = 220 ms after the
  // release.
  finger.wait(219)
  expect(finger.lift).toBe(1)
  finger.wait(1)
  expect([finger.lift, finger.values.get('capsuleX'), finger.values.get('capsuleOn')]).toEqual([0, SPACE, 1])
})

test('on Android, a tap only selects a slot, and the lens appears only during a drag', () => {
  const tap = new SimulatedFinger({ isAndroid: true }).down(SPACE).wait(60).up().wait(500)
  expect([tap.events, tap.changedValues]).toEqual([['tick 1', 'chooseTab 1'], []])
  // Exactly 6 points isn't a drag yet, because the movement has to exceed the threshold.
  const drag = new SimulatedFinger({ isAndroid: true }).down(HOME).slide(HOME + 6)
  expect(drag.changedValues).toEqual([])
  drag.slide(SPACE).up()
  expect([drag.events, drag.values.get('lensX')]).toEqual([['tick 1', 'chooseTab 1'], SPACE])
})

test("the lens on the selected slot doesn't jump to the finger, and releasing it there selects nothing", () => {
  const finger = new SimulatedFinger().down(HOME + 15).wait(200)
  expect(finger.values.get('lensX')).toBe(HOME)
  // The finger started 15 points right of the center and keeps that distance, so at 35 points the
  // lens is at 20.
  finger.slide(HOME + 35, 30, 16)
  expect(finger.values.get('lensX')).toBe(HOME + 20)
  finger.up()
  expect(finger.events).toEqual([])
})

test('a tap on the selected slot opens its own page, also on Android', () => {
  for (const android of [false, true])
    expect(new SimulatedFinger({ isAndroid: android }).down(HOME).wait(60).up().events).toEqual([
      'chooseTab 0',
    ])
})

test('a drag gives haptic feedback once per slot, never leaves the bar, and snaps to a nearby slot when it pauses', () => {
  const finger = new SimulatedFinger({ selected: 2 }).down(COMPUTER).slide(-200)
  expect([finger.events, finger.values.get('lensX')]).toEqual([['tick 1', 'tick 0'], HOME])
  // The lens snaps within 0.15 of the slot spacing, which is 13.2 points here, so a pause 10
  // points from the center is close enough.
  finger.slide(SPACE + 10)
  expect(finger.values.get('lensX')).toBe(SPACE + 10)
  finger.wait(120)
  expect(finger.values.get('lensX')).toBe(SPACE)
  finger.up()
  expect(finger.events.slice(2)).toEqual(['tick 1', 'chooseTab 1'])
})

test('a drag that ends above the bar is cancelled', () => {
  const finger = new SimulatedFinger().down(HOME).slide(SPACE).slide(SPACE, -21).up()
  expect([finger.events, finger.values.get('lensX')]).toEqual([['tick 1'], HOME])
})

test("the lens stretches with the finger's speed and recoils once when the finger stops", () => {
  // 176 points in 120 ms is about 1467 points per second, above the 800 at which the stretch
  // reaches its maximum of 0.15.
  const finger = new SimulatedFinger().down(HOME).slide(COMPUTER, 30, 120)
  expect(finger.values.get('stretch')).toBeCloseTo(0.15)
  // One point in 16 ms is 62.5 points per second, a stretch of about 0.012. That is below 0.35 ×
  // 0.15, so the lens recoils by 0.7 × 0.15 = 0.105.
  finger.slide(COMPUTER + 1, 30, 16)
  expect(finger.values.get('stretch')).toBeCloseTo(-0.105)
  finger.slide(COMPUTER + 2, 30, 16).wait(60)
  expect(finger.values.get('stretch')).toBe(0)
})

test('holding a drag over the last slot opens the menu, and moving up selects a row', () => {
  const finger = new SimulatedFinger().down(HOME).slide(MORE).wait(299)
  expect(finger.events).not.toContain('openMenu')
  finger.wait(1)
  expect(finger.events.at(-1)).toBe('openMenu')
  const last = finger.events.length
  // The menu opened with the finger at y = 30, and rows can be chosen only above y = 20.
  finger.slide(MORE, 21)
  expect(finger.events.length).toBe(last)
  // The lowest row ends 8 points above the bar's bottom, so the finger is already on that row.
  finger
    .slide(MORE, 19)
    .slide(MORE, -100)
    .slide(geo.width + 25)
  // The finger is now 25 points beside the bar, one more than allowed, so no row is hovered.
  // Returning to row 3 ticks again, which is why the events are compared before that.
  expect(finger.events.slice(last)).toEqual(['tick 6', 'tick 5', 'tick 4', 'tick 3'])
  finger.slide(MORE).up()
  expect(finger.events.at(-1)).toBe('choosePlace 3')
})

test.each([
  ['stays open after a tap', (finger: SimulatedFinger) => finger.up(), ['openMenu']],
  [
    'closes when the finger leaves the rows',
    (finger: SimulatedFinger) => finger.slide(MORE, -900).up(),
    'closeMenu',
  ],
  [
    'closes when the system takes over the touch',
    (finger: SimulatedFinger) => finger.lose(),
    ['openMenu', 'closeMenu'],
  ],
])('the menu opens when touched and %s', (_, end, expected) => {
  const finger = end(new SimulatedFinger().down(MORE))
  // Sliding up across the rows adds ticks, so for this case only the last event is compared.
  if (typeof expected === 'string') expect(finger.events.at(-1)).toBe(expected)
  else expect(finger.events).toEqual(expected)
})

test('holding a slot opens its quick-jump panel, and a row can be chosen without lifting the finger', () => {
  const jump = { left: 12, width: 252, height: 265, items: 4 }
  // Moving 5 points stays below the drag threshold, so the long press still fires after 100 + 180
  // = 280 ms.
  const finger = new SimulatedFinger({ quickJump: jump })
    .down(SPACE)
    .slide(SPACE + 5, 30, 100)
    .wait(180)
  expect(finger.events).toEqual(['openQuickJump 1'])
  expect(finger.lift).toBe(0)
  finger.slide(SPACE, 20)
  expect(finger.events.length).toBe(1)
  finger.slide(SPACE, -30).up()
  expect(finger.events.slice(1)).toEqual(['highlight 4', 'tick 4', 'chooseJump 4'])

  expect(new SimulatedFinger({ quickJump: jump }).down(SPACE).wait(280).up().events).toEqual([
    'openQuickJump 1',
  ])
  const fingerBesidePanel = new SimulatedFinger({ quickJump: jump })
    .down(SPACE)
    .wait(280)
    .slide(390, -30)
    .up()
  expect(fingerBesidePanel.events.at(-1)).toBe('closeQuickJump')
})

test.each([
  ["the tab's panel if the tab is selected", 2, ['openQuickJump 2']],
  ["the menu if the tab isn't selected", 0, ['tick 3', 'openMenu']],
])('a finger that slips from a tab to the last slot and stays there opens only %s', (_, selected, events) => {
  // The finger moves only 4 points across the border at 271, too few for a drag. On the selected
  // tab, the lens keeps its distance of 42 points and stays on its slot, so the long press fires
  // first and cancels the hold. Otherwise the lens follows to the last slot, which cancels the
  // long press.
  const edge = (COMPUTER + MORE) / 2
  const finger = new SimulatedFinger({ selected })
    .down(edge - 2)
    .slide(edge + 2, 30, 60)
    .wait(1000)
  expect(finger.events).toEqual(events)
})

test("a touch on the bar closes an open panel and doesn't count as a tap", () => {
  // The touch that closes a panel leaves the gesture idle, so lifting the finger chooses nothing.
  // While the menu is merely closing, the touch ends that animation and still counts as a tap.
  expect(new SimulatedFinger({ openPanel: 'quickJump' }).down(SPACE).wait(60).up().events).toEqual([
    'closeQuickJump',
  ])
  expect(new SimulatedFinger({ isMenuClosing: true }).down(SPACE).up().events).toEqual([
    'endMenu',
    'tick 1',
    'chooseTab 1',
  ])
})

test('a touch that the system takes over changes nothing', () => {
  const finger = new SimulatedFinger().down(HOME).slide(SPACE).lose().wait(1000)
  expect([finger.events, finger.lift, finger.values.get('capsuleX')]).toEqual([['tick 1'], 0, HOME])
})

test.each([
  ['is tapped again', false, (finger: SimulatedFinger) => finger.down(SPACE).wait(60).up()],
  ['is tapped again on Android', true, (finger: SimulatedFinger) => finger.down(SPACE).wait(60).up()],
  ['is held', false, (finger: SimulatedFinger) => finger.down(SPACE).wait(300)],
  ['is held on Android', true, (finger: SimulatedFinger) => finger.down(SPACE).wait(300)],
  ['is dragged to the menu', false, (finger: SimulatedFinger) => finger.down(SPACE).slide(MORE).up()],
])(
  'the highlight moves to the new page if its tab %s before the lens has settled',
  (_, isAndroid, touchAgain) => {
    // 100 ms after the release, the first tap's settle timer is still pending on iOS. The second
    // touch clears it, so the highlight must be moved by the second touch itself.
    const finger = new SimulatedFinger({ isAndroid }).down(SPACE).wait(60).up().wait(100)
    finger.bar.selected = 1
    touchAgain(finger)
    expect([finger.values.get('capsuleX'), finger.values.get('capsuleOn')]).toEqual([SPACE, 1])
  },
)

test('if the app ignores a tap on another tab, the highlight returns to the current one', () => {
  // Covers a rejection before the lens has settled, and one after 220 ms, when the capsule has
  // already moved to the other slot.
  for (const delay of [0, 300]) {
    const finger = new SimulatedFinger().down(SPACE).wait(60).up().wait(delay).reject().wait(1000)
    expect([finger.lift, finger.values.get('lensX'), finger.values.get('capsuleX')]).toEqual([0, HOME, HOME])
  }
})

test.each([
  [320, 4, 76, [42, 112.67, 183.33, 254], 12],
  [390, 4, 94, [51, 139, 227, 315], 12],
  [390, 2, 94, [51, 315], 12],
  [600, 4, 94, [51, 177, 303, 429], 60],
])('with a width of %d points, each of %d slots is %d points wide', (room, slots, width, centers, left) => {
  const bar = barGeometry(room, slots)
  expect([bar.slot, bar.left]).toEqual([width, left])
  // At 320 points the spacing is 212 / 3, so the centers are rounded to two decimals before they
  // are compared.
  expect(bar.centers.map(x => Math.round(x * 100) / 100)).toEqual(centers)
})

test("in a low window, the menu's rows are lower, and a sliding finger still reaches each of them", () => {
  // (300 − 16) / 7 rounds down to 40, which limits the row height. Seven such rows and the padding
  // take 296 points.
  const row = fitMenuRowHeight(7, 300)
  const panel = computeMenuHeight(7, row)
  expect(panel).toBeLessThanOrEqual(300)
  // The target is the middle of row 2, measured from the menu's top edge, which lies above the bar
  // and so has a negative y.
  const finger = new SimulatedFinger({ menuRowHeight: row, menuHeight: panel })
    .down(MORE)
    .slide(MORE, 62 - panel + PAD + 2.5 * row)
    .up()
  expect(finger.events.at(-1)).toBe('choosePlace 2')
  expect(fitMenuRowHeight(7, 800)).toBe(ROW)
})
