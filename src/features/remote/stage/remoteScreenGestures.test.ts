/*
 * Drives RemoteScreenGestures with made-up touches and a manual clock, and checks which actions
 * reach the computer and how the view changes. createStage builds a stage whose callbacks write
 * short texts into a log, so a test can compare whole sequences of actions. Touches go directly to
 * the touch handlers, and time passes only when a test advances the clock, which makes limits such
 * as the length of a long press exact. View state such as zoom, pan, cursor and strokes is read
 * from the stage's snapshot.
 */
import { expect, test } from 'vitest'
import { mapPointToRemote, type Point } from '@/tarn/remote/control/remoteScreenGeometry'
import { ManualClock } from '@/tarn/testing/manualClock'
import { type RemoteScreenGestureOptions, RemoteScreenGestures } from './remoteScreenGestures'

/**
 * On this phone, the picture is 390 points wide and about 244 high, so it covers y from about 228
 * to 472. The center of the phone is pixel 640,400 of the computer.
 */
const SCREEN = { width: 1280, height: 800 }
const PHONE = { width: 390, height: 700 }
const CENTER = { x: 195, y: 350 }

/**
 * Overrides become part of the base options, so they also stay in effect after updateOptions.
 */
function createStage(overrides: Partial<RemoteScreenGestureOptions> = {}) {
  const clock = new ManualClock()
  const events: string[] = []
  const record = (what: string) => () => void events.push(what)
  const options: RemoteScreenGestureOptions = {
    isTapIntended: () => true,
    remoteSize: SCREEN,
    mode: 'touch',
    interactive: true,
    annotating: false,
    onBlockedTap: record('blocked'),
    onLongPress: record('hold'),
    onPointerChange: () => {},
    input: {
      onClick: ({ point }) => events.push(`click ${point.x},${point.y}`),
      onDoubleTap: record('double'),
      onRightClick: ({ point }) => events.push(`right ${point.x},${point.y}`),
      onDragEnd: ({ from, to, durationMs }) => events.push(`drag ${from.x}-${to.x} in ${durationMs}`),
      onMove: ({ point }) => events.push(`move ${point.x}`),
      onScroll: ({ deltaX, deltaY }) => events.push(`scroll ${deltaX},${deltaY}`),
    },
    ...overrides,
  }
  const time = {
    now: () => clock.now(),
    after: clock.after.bind(clock),
    // Treats a frame as 16 ms of the manual clock, so work that waits for a frame also runs only
    // when the clock is advanced.
    onNextFrame: (run: () => void) => clock.after(16, run),
  }
  const stage = new RemoteScreenGestures(options, time)
  // Must come before the first touch, because points can't be mapped to the picture without a view
  // size.
  stage.setViewSize(PHONE)
  const { touchHandlers } = stage
  return {
    clock,
    stage,
    watch: touchHandlers,
    // Empties the log as it returns it, so each call gives only what happened since the previous
    // one.
    events: () => events.splice(0),
    // Starts from the options of createStage each time. A change made by an earlier call is undone
    // unless it is passed again.
    updateOptions: (change: Partial<RemoteScreenGestureOptions>) =>
      stage.setOptions({ ...options, ...change }),
    // The default of 40 ms is short enough for a tap. Tests pass 400 or more to hold the finger
    // down.
    async tap(at: Point = CENTER, ms = 40) {
      touchHandlers.onDown([at])
      await clock.advance(ms)
      touchHandlers.onUp()
    },
    /** Moves two fingers in a straight line each, in steps of 16 ms. */
    async moveTwoFingers(from: [Point, Point], to: [Point, Point], steps = 10) {
      // The first finger lands alone and the second joins it, as on a real screen. Both stay down
      // at the end, so the caller decides how they are lifted.
      touchHandlers.onDown([from[0]])
      touchHandlers.onChange(from)
      for (let step = 1; step <= steps; step++) {
        await clock.advance(16)
        touchHandlers.onChange([
          interpolate(from[0], to[0], step / steps),
          interpolate(from[1], to[1], step / steps),
        ])
      }
    },
  }
}

const interpolate = (a: Point, b: Point, part: number) => ({
  x: a.x + (b.x - a.x) * part,
  y: a.y + (b.y - a.y) * part,
})
const pointAt = (x: number, y: number) => ({ x, y })

test('a tap clicks, a double tap double-clicks, and a tap next to the picture does nothing', async () => {
  const { clock, tap, events, stage } = createStage()
  await tap()
  expect(stage.snapshot().ripple).toEqual(CENTER)
  // A second tap 239 ms after the first still makes a double tap. The third tap follows at once
  // but is a new click, because the double tap has used up the first two.
  await clock.advance(239)
  await tap()
  await tap()
  expect(events()).toEqual(['click 640,400', 'double', 'click 640,400'])
  await clock.advance(241)
  expect(stage.snapshot().ripple).toBeNull()
  // y = 30 is above the picture, which starts at about 228. Holding the finger there for 500 ms
  // must not cause a long press either.
  await tap(pointAt(200, 30))
  await tap(pointAt(200, 30), 500)
  expect(events()).toEqual([])
})

test('a long press right-clicks, or drags if the finger moves', async () => {
  const { clock, watch, tap, events } = createStage()
  await tap(CENTER, 400)
  expect(events()).toEqual(['hold', 'right 640,400'])
  // The drag starts where the finger went down, at 640. It ends at x = 260, which is 260 / 390 ×
  // 1280 = 853. Its duration is 100 ms, without the 400 ms of holding before it.
  watch.onDown([CENTER])
  await clock.advance(400)
  watch.onChange([pointAt(205, 350)])
  watch.onChange([pointAt(260, 350)])
  await clock.advance(100)
  watch.onUp()
  expect(events()).toEqual(['hold', 'drag 640-853 in 100'])
})

test('a drag that the system interrupts ends at its last position', async () => {
  const { clock, watch, events } = createStage()
  watch.onDown([CENTER])
  await clock.advance(400)
  watch.onChange([pointAt(260, 350)])
  // Canceling must still end the drag, at the last known point. The duration is 0 because the
  // clock didn't advance after the hold.
  watch.onCancel()
  // This touch is canceled before it becomes a long press. The second that passes afterwards would
  // reveal a timer that was left running, as a second "hold".
  watch.onDown([CENTER])
  watch.onCancel()
  await clock.advance(1000)
  expect(events()).toEqual(['hold', 'drag 640-853 in 0'])
  expect(clock.pendingTimers).toBe(0)
})

test('without control, a tap is reported as blocked, but two fingers still zoom and move the picture', async () => {
  const { tap, moveTwoFingers, events, stage, watch } = createStage({ interactive: false })
  await tap()
  // The distance between the fingers grows from 100 to 300 points, so the zoom is 3.
  await moveTwoFingers([pointAt(150, 350), pointAt(250, 350)], [pointAt(50, 350), pointAt(350, 350)])
  watch.onUp()
  expect(stage.snapshot().zoom).toBeCloseTo(3)
  const before = stage.snapshot().pan.x
  // Both fingers move 40 points to the right at the same distance. The picture is already zoomed,
  // so it has room to move.
  await moveTwoFingers([pointAt(150, 300), pointAt(250, 300)], [pointAt(190, 300), pointAt(290, 300)])
  // The first 12 points only decide that this isn't a pinch.
  expect(stage.snapshot().pan.x - before).toBeCloseTo(28)
  // Only the tap is reported. The two gestures with two fingers must not count as blocked taps.
  expect(events()).toEqual(['blocked'])
})

test('the pinched spot stays under the fingers within one point, even if they rotate', async () => {
  const { clock, stage, watch } = createStage()
  const [one, other] = [pointAt(140, 330), pointAt(230, 380)]
  // The computer's pixel between the two fingers at the start. It must remain between them during
  // the whole gesture.
  const under = mapPointToRemote(185, 355, PHONE, SCREEN)
  watch.onDown([one])
  watch.onChange([one, other])
  for (let step = 1; step <= 40; step++) {
    await clock.advance(8)
    // Half the distance between the fingers. It grows from about 51 to 130 points, while the
    // fingers turn by up to 2 radians and their middle drifts.
    const reach = 50 + step * 2
    const turn = step / 20
    const middle = pointAt(185 + step / 2, 355 - step / 4)
    const [dx, dy] = [Math.cos(turn) * reach, Math.sin(turn) * reach]
    watch.onChange([pointAt(middle.x - dx, middle.y - dy), pointAt(middle.x + dx, middle.y + dy)])
    const { zoom, pan } = stage.snapshot()
    // As long as the zoom is exactly 1, the pinch hasn't taken effect, so there is nothing to
    // compare.
    if (zoom === 1) continue
    const now = mapPointToRemote(middle.x, middle.y, PHONE, SCREEN, { zoom, panX: pan.x, panY: pan.y })
    // Converts the error from computer pixels to points on the phone, because the limit of one
    // point is about what the user sees.
    const pointsPerPixel = (PHONE.width / SCREEN.width) * zoom
    expect(Math.hypot(now.x - under.x, now.y - under.y) * pointsPerPixel).toBeLessThan(1)
  }
  // Also makes sure that the loop didn't skip its check at every step.
  expect(stage.snapshot().zoom).toBeGreaterThan(2)
})

test('two fingers scroll the computer in whole steps', async () => {
  const { clock, watch, moveTwoFingers, events } = createStage()
  await moveTwoFingers([pointAt(150, 300), pointAt(250, 300)], [pointAt(150, 340), pointAt(250, 340)])
  // Takes the vertical part of each entry, so "scroll 0,-4" becomes -4.
  const steps = events().map(each => Number(each.split(',')[1]))
  expect(steps.every(Number.isInteger)).toBe(true)
  // Each of these two moves is only 0.3 points. Together they must give one whole step, so the
  // fraction of the first may not be lost.
  watch.onChange([pointAt(150, 340.3), pointAt(250, 340.3)])
  watch.onChange([pointAt(150, 340.6), pointAt(250, 340.6)])
  expect(events()).toEqual(['scroll 0,-1'])
  watch.onUp()
  await clock.advance(200)
  expect(clock.pendingTimers).toBe(0)
})

test('a long press doesn’t click if a second finger joins for a pinch', async () => {
  const { clock, watch, stage, events } = createStage()
  const [one, other] = [pointAt(150, 350), pointAt(250, 350)]
  watch.onDown([one])
  await clock.advance(400)
  // The hold was already reported when the second finger joins. The right click would follow on
  // release, and the pinch must prevent it.
  watch.onChange([one, other])
  await clock.advance(50)
  watch.onChange([one, pointAt(350, 350)])
  watch.onChange([one])
  watch.onUp()
  // The distance grew from 100 to 200 points.
  expect(stage.snapshot().zoom).toBeCloseTo(2)
  expect(events()).toEqual(['hold'])
})

test('an accidental tiny pinch is reset', async () => {
  const { clock, moveTwoFingers, stage, watch } = createStage()
  await moveTwoFingers([pointAt(150, 350), pointAt(250, 350)], [pointAt(140, 350), pointAt(260, 350)])
  // The fingers end 106 points apart after starting at 100, so only a slight zoom remains when
  // they are lifted.
  watch.onChange([pointAt(147, 350), pointAt(253, 350)])
  watch.onUp()
  // The zoom is still there right after lifting. The reset needs time, and must be complete 160 ms
  // later.
  expect(stage.snapshot().zoom).toBeGreaterThan(1)
  await clock.advance(160)
  expect(stage.snapshot()).toMatchObject({ zoom: 1, pan: { x: 0, y: 0 } })
})

test('the picture and the cursor don’t jump when one of two fingers is lifted', async () => {
  const { clock, moveTwoFingers, stage, watch, updateOptions } = createStage()
  await moveTwoFingers([pointAt(150, 350), pointAt(250, 350)], [pointAt(50, 350), pointAt(350, 350)])
  const before = stage.snapshot().pan
  // Lifts the first finger. The remaining one is now first in the list, 300 points from where the
  // first finger was, and this must not count as movement. Only the next move, by 1 point, may
  // change the pan.
  watch.onChange([pointAt(350, 350)])
  watch.onChange([pointAt(351, 350)])
  expect(stage.snapshot().pan.x).toBeCloseTo(before.x + 1)
  updateOptions({ mode: 'trackpad' })
  // Comes right after a finger was lifted, so the 50 points must not move the cursor. After
  // another 200 ms, the same finger controls it again.
  watch.onChange([pointAt(300, 350)])
  expect(stage.snapshot().cursor.x).toBe(0.5)
  await clock.advance(200)
  watch.onChange([pointAt(290, 350)])
  expect(stage.snapshot().cursor.x).toBeLessThan(0.5)
})

test('the picture doesn’t jump, and nothing scrolls, when a finger is lifted and put back somewhere else', async () => {
  const { clock, moveTwoFingers, stage, watch, events } = createStage()
  const [first, second] = [pointAt(100, 350), pointAt(300, 350)]
  await moveTwoFingers([pointAt(150, 350), pointAt(250, 350)], [first, second])
  expect(stage.snapshot().zoom).toBeCloseTo(2)
  watch.onChange([first])
  await clock.advance(300)
  // The second finger returns 100 points from the first instead of 200. Compared with the old
  // distance, this would halve the zoom, so the new distance must become the starting point.
  watch.onChange([first, pointAt(200, 350)])
  await clock.advance(50)
  watch.onChange([first, pointAt(201, 350)])
  expect(stage.snapshot().zoom).toBeCloseTo(2)
  watch.onChange([first, second])
  // The distance doubles from 100 to 200 since the finger came back, so the zoom goes from 2 to 4.
  expect(stage.snapshot().zoom).toBeCloseTo(4)
  watch.onUp()

  await moveTwoFingers([first, second], [pointAt(100, 400), pointAt(300, 400)])
  // Discards the scrolling that the movement above caused, so that the last check sees only what
  // follows.
  events()
  watch.onChange([pointAt(100, 400)])
  await clock.advance(300)
  // The finger comes back 200 points higher, which moves the middle of both fingers by 100 points.
  // That jump must not scroll.
  watch.onChange([pointAt(100, 400), pointAt(300, 200)])
  expect(events()).toEqual([])
})

test('the trackpad mode moves a cursor, clicks at its position, and keeps it visible', async () => {
  const { clock, stage, watch, moveTwoFingers, tap, events } = createStage({ mode: 'trackpad' })
  // This point is below the picture. In trackpad mode, the finger can move the cursor from
  // anywhere on the stage.
  watch.onDown([pointAt(20, 600)])
  for (let x = 20; x <= 120; x += 2) {
    await clock.advance(4)
    watch.onChange([pointAt(x, 600)])
  }
  watch.onUp()
  // The computer's cursor must end where the phone shows it, so the last movement is reported, too.
  expect(events().at(-1)).toBe(`move ${Math.round(stage.snapshot().cursor.x * 1280)}`)
  // Taps far from the cursor and outside the picture, and still expects exactly one click.
  await tap(pointAt(10, 10))
  // The cursor starts at 0.5, the middle. The formula gives 0.5 + 121.5 / 390 = 0.81, or about
  // pixel 1039. The check allows 40 pixels of difference.
  const reached = Math.round((0.5 + (90 * 1.35) / 390) * 1280)
  expect(events()).toEqual([expect.stringMatching(/^click/)])
  expect(Math.abs(stage.snapshot().cursor.x * 1280 - reached)).toBeLessThan(40)

  await moveTwoFingers([pointAt(150, 350), pointAt(250, 350)], [pointAt(50, 350), pointAt(350, 350)])
  watch.onUp()
  await clock.advance(400)
  watch.onDown([pointAt(20, 600)])
  // The finger moves much further than the cursor can go, so the cursor must stop at 1, the right
  // edge.
  for (let x = 20; x <= 380; x += 10) watch.onChange([pointAt(x, 600)])
  const { cursor, pan, zoom } = stage.snapshot()
  expect(cursor.x).toBe(1)
  // The picture has moved as far as it can without showing an empty area at its right edge. At
  // zoom 3, that is -390 × 2 / 2 = -390 points.
  expect(pan.x).toBe((-390 * (zoom - 1)) / 2)
})

test('while the user annotates, fingers draw and nothing is sent to the computer', async () => {
  const { watch, stage, updateOptions, events, tap } = createStage()
  updateOptions({ annotating: true })
  watch.onDown([CENTER])
  watch.onChange([pointAt(200, 350)])
  watch.onUp()
  // Holding for 500 ms would be a long press in normal use. Here it only leaves a stroke with a
  // single point.
  await tap(pointAt(10, 10), 500)
  expect(stage.snapshot().strokes.map(({ points }) => points.length)).toEqual([2, 1])
  expect(events()).toEqual([])
  updateOptions({ annotating: false })
  // Strokes belong to one round of annotating, so the next one starts with an empty drawing.
  expect(stage.snapshot().strokes).toEqual([])
})

test('a drawing is exported at the larger size of the picture, whether it began before or after the keyboard opened', () => {
  const { stage, watch } = createStage({ annotating: true })
  // With a height of 80, the picture is scaled by 0.1 instead of about 0.3. Its center is then at
  // 195,40.
  const above = { width: 390, height: 80 }
  watch.onDown([CENTER])
  stage.setViewSize(above)
  expect(stage.stateAtLargestSize().layout).toEqual(PHONE)
  watch.onDown([pointAt(195, 40)])
  stage.setViewSize(PHONE)
  const { layout, strokes } = stage.stateAtLargestSize()
  expect(layout).toEqual(PHONE)
  // Both strokes mark the center of the picture, one drawn at each size. At the larger size, they
  // must therefore have the same coordinates.
  expect(strokes.map(({ points }) => points)).toEqual([[CENTER], [CENTER]])
})

test('a drawing stays on the marked content when the phone is rotated', async () => {
  const { stage, watch, updateOptions, moveTwoFingers } = createStage()
  // Zooms in away from the center, so the strokes are converted with a real zoom and pan instead
  // of the initial view.
  await moveTwoFingers([pointAt(180, 350), pointAt(210, 350)], [pointAt(120, 320), pointAt(330, 420)])
  watch.onUp()
  updateOptions({ annotating: true })
  watch.onDown([pointAt(150, 330)])
  watch.onChange([pointAt(250, 380)])
  // Converts the stroke back to computer pixels with the current view. These must stay the same
  // even though the points on the phone change.
  const marked = () => {
    const { layout, zoom, pan, strokes } = stage.snapshot()
    const view = { zoom, panX: pan.x, panY: pan.y }
    return strokes[0]!.points.map(({ x, y }) => mapPointToRemote(x, y, layout, SCREEN, view))
  }
  const before = marked()
  for (const turned of [{ width: 844, height: 390 }, PHONE, { width: 390, height: 400 }]) {
    // In the web version, the phone's keyboard can reduce the height to zero for a moment.
    stage.setViewSize({ width: 390, height: 0 })
    // Restoring the strokes after the zero height only works if they weren't converted to a view
    // without any area.
    stage.setViewSize(turned)
    for (const [index, point] of marked().entries()) {
      // Compares with the positions before the first rotation, so rounding errors may not add up
      // over the three changes of size.
      expect(Math.abs(point.x - before[index]!.x)).toBeLessThanOrEqual(1)
      expect(Math.abs(point.y - before[index]!.y)).toBeLessThanOrEqual(1)
    }
  }
})
