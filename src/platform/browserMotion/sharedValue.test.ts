// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { type Animation, withDelay, withRepeat, withSpring, withTiming } from './animations'
import { Easing } from './easing'
import { SharedValue, watchSharedValues } from './sharedValue'

// Only frames and the clock are faked, so `performance.now()` in `set` agrees with the time that
// each frame gets. Microtasks stay real, and watchers run in them.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'performance'] })
})

const FRAME = 16
/**
 * The async form lets microtasks run between frames, so `pass(0)` gives waiting watchers their
 * turn.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/**
 * Ten frames long, so each frame covers a tenth of the way.
 */
const LINEAR = { duration: 10 * FRAME, easing: Easing.linear }

test('an animated value reaches its exact target in time, calls its callback once, and then requests no more frames', async () => {
  const value = new SharedValue(0)
  const ended = vi.fn()
  value.set(withTiming(0.7, LINEAR, ended))
  await pass(5 * FRAME)
  expect(value.get()).toBeCloseTo(0.35)
  await pass(5 * FRAME)
  expect(value.get()).toBe(0.7)
  await pass(FRAME)
  expect(ended.mock.calls).toEqual([[true]])
  expect(vi.getTimerCount()).toBe(0)
})

test('a new animation starts at the current value, and one with the same target continues the running one', async () => {
  const value = new SharedValue(0)
  const ended = vi.fn()
  value.set(withTiming(100, LINEAR, ended))
  await pass(5 * FRAME)
  value.set(withTiming(100, LINEAR))
  expect(ended.mock.calls).toEqual([[false]])
  await pass(FRAME)
  // Six of the ten frames have passed in total. A restart from 50 would only be at 55 here.
  expect(value.get()).toBeCloseTo(60)
  value.set(withTiming(0, LINEAR))
  await pass(5 * FRAME)
  expect(value.get()).toBeCloseTo(30)
  value.set(7)
  await pass(20 * FRAME)
  expect(value.get()).toBe(7)
})

// Damping is critical at 2 * sqrt(stiffness * mass). That is about 35.8 for the first spring, so
// 26 lets it oscillate, and exactly 120 for the second.
test.each([
  ['oscillates', { stiffness: 320, damping: 26, mass: 1 }, 300],
  ['is critically damped', { stiffness: 900, damping: 120, mass: 4 }, -500],
])('a spring that %s moves as physics predicts', async (_, spring, velocity) => {
  const value = new SharedValue(80)
  value.set(withSpring(-20, { ...spring, velocity: -Math.abs(velocity) }))
  let [at, speed] = [80, -Math.abs(velocity)]
  for (let frame = 0; frame < 12; frame++) {
    await pass(FRAME)
    // Integrates the motion in 1600 steps of 0.00001 s, which make up one frame of 16 ms. `at +
    // 20` is the distance from the target -20.
    for (let t = 0; t < FRAME * 100; t++) {
      speed += ((-spring.stiffness * (at + 20) - spring.damping * speed) / spring.mass) * 1e-5
      at += speed * 1e-5
    }
    expect(value.get()).toBeCloseTo(at, 1)
  }
  await pass(5000)
  expect([value.get(), vi.getTimerCount()]).toEqual([-20, 0])
})

test('a spring passes its velocity on to the next one, and stops at its target if overshooting is clamped', async () => {
  const spring = { stiffness: 320, damping: 4, mass: 1 }
  const thrown = new SharedValue(0)
  thrown.set(withSpring(100, spring))
  await pass(4 * FRAME)
  const before = thrown.get()
  // Starts at the same place but without speed, so a difference in distance can come only from the
  // velocity that `thrown` takes over.
  const resting = new SharedValue(before)
  thrown.set(withSpring(200, spring))
  resting.set(withSpring(200, spring))
  await pass(2 * FRAME)
  expect(thrown.get() - before).toBeGreaterThan(2 * (resting.get() - before))

  const reportOvershoot = vi.fn()
  watchSharedValues(
    () => thrown.get(),
    now => reportOvershoot(now > 200),
  )
  thrown.set(withSpring(200, { ...spring, overshootClamping: true }))
  await pass(5000)
  expect(thrown.get()).toBe(200)
  expect(reportOvershoot).not.toHaveBeenCalledWith(true)
})

test('the replaced animation continues during a delay, and a reversing repeat runs back and forth', async () => {
  const value = new SharedValue(0)
  value.set(withTiming(100, LINEAR))
  await pass(2 * FRAME)
  // The first animation is at 20 here and goes on during the delay. Three frames later it has run
  // five of its ten, which gives 50.
  value.set(withDelay(4 * FRAME, withTiming(0, LINEAR)))
  await pass(3 * FRAME)
  expect(value.get()).toBeCloseTo(50)
  await pass(20 * FRAME)
  expect(value.get()).toBe(0)

  value.set(withRepeat(withTiming(10, LINEAR), -1, true))
  const values: number[] = []
  for (let half = 0; half < 8; half++) {
    await pass(5 * FRAME)
    values.push(Math.round(value.get()))
  }
  expect(values).toEqual([5, 10, 5, 0, 5, 10, 5, 0])
  // This repeat has no end of its own. The frame that is already requested still runs, but finds
  // no animated value and requests no other, so one frame must pass before the count is 0.
  value.stopAnimation()
  await pass(FRAME)
  expect(vi.getTimerCount()).toBe(0)
})

test('with reduced motion, animations end immediately, and one that runs back and forth keeps the initial value', () => {
  const reduceMotion = 'always' as const
  const ended = vi.fn()
  const cases: [animation: Animation, end: number][] = [
    [withTiming(5, { reduceMotion }, ended), 5],
    [withSpring(5, { reduceMotion }, ended), 5],
    [withRepeat(withTiming(5, { reduceMotion }), -1), 5],
    [withRepeat(withTiming(5, { reduceMotion }), -1, true), 1],
  ]
  // Nothing is awaited, because `set` takes the first step itself, and a finished animation ends
  // in that step.
  for (const [animation, end] of cases) {
    const value = new SharedValue(1)
    value.set(animation)
    expect(value.get()).toBe(end)
  }
  expect(ended.mock.calls).toEqual([[true], [true]])
  expect(vi.getTimerCount()).toBe(0)
})

test('a watcher runs once for simultaneous changes of the values that it has read, until it is stopped', async () => {
  const [first, second, unread] = [new SharedValue(1), new SharedValue(2), new SharedValue(3)]
  const sum = new SharedValue(0)
  const sums: number[] = []
  const stops = [
    watchSharedValues(
      () => sum.get(),
      now => sums.push(now),
    ),
    watchSharedValues(
      () => first.get() + second.get(),
      now => {
        // This runs in `onChange`, when no watcher is active any more, so it doesn't subscribe the
        // watcher to `unread`.
        unread.get()
        sum.set(now)
      },
    ),
  ]
  await pass(0)
  // These changes share one microtask, so the sum goes from 3 straight to 30. A separate run for
  // each change would also report 12.
  first.set(10)
  second.set(20)
  unread.set(30)
  await pass(0)
  expect(sums).toEqual([0, 3, 30])
  for (const stop of stops) stop()
  first.set(100)
  await pass(0)
  expect(sum.get()).toBe(30)
})

test('a Bézier curve has the same points as in CSS', () => {
  // The points of the two curves at t = 0.25, 0.5 and 0.75.
  const curves = [
    [Easing.bezier(0.4, 0, 0.2, 1), [0.2125, 0.15625], [0.35, 0.5], [0.5625, 0.84375]],
    [Easing.bezier(0.32, 0.72, 0, 1), [0.150625, 0.46], [0.245, 0.77], [0.466875, 0.945]],
  ] as const
  // The curve gets only x and must return the matching y. For the first curve at t = 0.5, x is
  // 0.15 + 0.075 + 0.125 = 0.35.
  for (const [curve, ...points] of curves) for (const [x, y] of points) expect(curve(x)).toBeCloseTo(y, 4)
})
