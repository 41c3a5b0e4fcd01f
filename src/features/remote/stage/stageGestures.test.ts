/*
 * Drives the gesture code with made-up finger positions and a clock that moves only when a test
 * advances it, so time limits can be hit to the millisecond. Each test builds its own stage with
 * `newStage`, whose callbacks write short words into one shared log, and then compares that log or
 * the stage's snapshot with what the fingers should have caused. Reading the log empties it, so an
 * expectation covers only what happened since the previous reading.
 */
import { expect, test } from 'vitest'
import { mapPointToRemote, type Point } from '@/tarn/remote/control/geometry'
import { ManualClock } from '@/tarn/testing/manualClock'
import { type StageFacts, StageGestures } from './stageGestures'

const SCREEN = { width: 1280, height: 800 }
/**
 * Fitted into this size, the picture is 390 by 243.75 points and covers y from about 228 to 472.
 * One point is about 3.28 remote pixels, so x 260 becomes 853.
 */
const PHONE = { width: 390, height: 700 }
/** In the middle of the picture. */
const MIDDLE = { x: 195, y: 350 }

function newStage(given: Partial<StageFacts> = {}) {
  const clock = new ManualClock()
  const told: string[] = []
  const tell = (what: string) => () => void told.push(what)
  const facts: StageFacts = {
    isMeant: () => true,
    remoteSize: SCREEN,
    mode: 'touch',
    interactive: true,
    annotating: false,
    onBlockedTap: tell('blocked'),
    onHold: tell('hold'),
    onPointerChange: () => {},
    input: {
      onClick: ({ point }) => told.push(`click ${point.x},${point.y}`),
      onDoubleTap: tell('double'),
      onRightClick: ({ point }) => told.push(`right ${point.x},${point.y}`),
      onDragEnd: ({ from, to, durationMs }) => told.push(`drag ${from.x}-${to.x} in ${durationMs}`),
      onMove: ({ point }) => told.push(`move ${point.x}`),
      onScroll: ({ deltaX, deltaY }) => told.push(`scroll ${deltaX},${deltaY}`),
    },
    ...given,
  }
  const time = {
    now: () => clock.now(),
    after: clock.after.bind(clock),
    // Stands in for the display with a frame every 16 ms, so animations advance with the same
    // clock as the timers.
    frame: (run: () => void) => clock.after(16, run),
  }
  const stage = new StageGestures(facts, time)
  // The view starts with a size of zero, on which no touch could be mapped to the remote screen.
  stage.setLayout(PHONE)
  const { watch } = stage
  return {
    clock,
    stage,
    watch,
    told: () => told.splice(0),
    // The change is laid over the facts the stage was created with, so an earlier `become` doesn't
    // carry over.
    become: (change: Partial<StageFacts>) => stage.update({ ...facts, ...change }),
    async tap(at: Point = MIDDLE, ms = 40) {
      watch.onDown([at])
      await clock.advance(ms)
      watch.onUp()
    },
    /** Two fingers, each with its way, in so many steps of 16 ms. */
    async two(from: [Point, Point], to: [Point, Point], steps = 10) {
      // The second finger joins in a separate change, which is what starts the pair. The fingers
      // stay down at the end, so a test that needs them lifted calls `onUp` itself.
      watch.onDown([from[0]])
      watch.onChange(from)
      for (let step = 1; step <= steps; step++) {
        await clock.advance(16)
        watch.onChange([between(from[0], to[0], step / steps), between(from[1], to[1], step / steps)])
      }
    },
  }
}

const between = (a: Point, b: Point, part: number) => ({
  x: a.x + (b.x - a.x) * part,
  y: a.y + (b.y - a.y) * part,
})
const at = (x: number, y: number) => ({ x, y })

test('a tap clicks where it lands, two are a double click, and beside the picture it is nothing', async () => {
  const { clock, tap, told, stage } = newStage()
  await tap()
  expect(stage.snapshot().ripple).toEqual(MIDDLE)
  await clock.advance(239)
  // This finger lifts 279 ms after the first one did, just within the 280 ms for a double tap. The
  // double tap clears the remembered tap, so the third tap counts as a single click again.
  await tap()
  await tap()
  expect(told()).toEqual(['click 640,400', 'double', 'click 640,400'])
  await clock.advance(241)
  expect(stage.snapshot().ripple).toBeNull()
  await tap(at(200, 30))
  // Held for 500 ms, but outside the picture the hold never arms, and the release is then dropped
  // as a tap beside the picture.
  await tap(at(200, 30), 500)
  expect(told()).toEqual([])
})

test('a hold is a right click, and a drag once it moves', async () => {
  const { clock, watch, tap, told } = newStage()
  await tap(MIDDLE, 400)
  expect(told()).toEqual(['hold', 'right 640,400'])
  watch.onDown([MIDDLE])
  await clock.advance(400)
  // Exactly 10 points from the start is still within the slop. The drag begins with the next
  // change, so its duration is 100 ms and leaves out the hold.
  watch.onChange([at(205, 350)])
  watch.onChange([at(260, 350)])
  await clock.advance(100)
  watch.onUp()
  expect(told()).toEqual(['hold', 'drag 640-853 in 100'])
})

test('a drag that the system takes away ends where it was', async () => {
  const { clock, watch, told } = newStage()
  watch.onDown([MIDDLE])
  await clock.advance(400)
  watch.onChange([at(260, 350)])
  watch.onLost()
  watch.onDown([MIDDLE])
  // Losing the touch must also stop the hold timer, or a second "hold" would appear during the
  // next 1000 ms.
  watch.onLost()
  await clock.advance(1000)
  expect(told()).toEqual(['hold', 'drag 640-853 in 0'])
  expect(clock.waiting).toBe(0)
})

test('without control a touch only says so, and two fingers still move the zoomed picture', async () => {
  const { tap, two, told, stage, watch } = newStage({ interactive: false })
  await tap()
  await two([at(150, 350), at(250, 350)], [at(50, 350), at(350, 350)])
  watch.onUp()
  expect(stage.snapshot().zoom).toBeCloseTo(3)
  const before = stage.snapshot().pan.x
  // Each step moves 4 points. The first three only serve to decide the intent, since after 48 ms
  // the travel is 12 and must exceed 12. The remaining seven pan by 4 each, which gives 28.
  await two([at(150, 300), at(250, 300)], [at(190, 300), at(290, 300)])
  // It takes some way to tell it from a pinch.
  expect(stage.snapshot().pan.x - before).toBeCloseTo(28)
  expect(told()).toEqual(['blocked'])
})

test('what is pinched stays under the fingers within a point, however they turn', async () => {
  const { clock, stage, watch } = newStage()
  const [one, other] = [at(140, 330), at(230, 380)]
  const under = mapPointToRemote(185, 355, PHONE, SCREEN)
  watch.onDown([one])
  watch.onChange([one, other])
  for (let step = 1; step <= 40; step++) {
    await clock.advance(8)
    const reach = 50 + step * 2
    const turn = step / 20
    const middle = at(185 + step / 2, 355 - step / 4)
    const [dx, dy] = [Math.cos(turn) * reach, Math.sin(turn) * reach]
    watch.onChange([at(middle.x - dx, middle.y - dy), at(middle.x + dx, middle.y + dy)])
    const { zoom, pan } = stage.snapshot()
    // Until 40 ms have passed the pinch isn't recognised and the picture hasn't followed the
    // fingers yet, so there is nothing to compare.
    if (zoom === 1) continue
    const now = mapPointToRemote(middle.x, middle.y, PHONE, SCREEN, { zoom, panX: pan.x, panY: pan.y })
    // Turns the error from remote pixels into points on the phone, where one pixel covers about
    // 0.3 points at zoom 1.
    const pointsPerPixel = (PHONE.width / SCREEN.width) * zoom
    expect(Math.hypot(now.x - under.x, now.y - under.y) * pointsPerPixel).toBeLessThan(1)
  }
  expect(stage.snapshot().zoom).toBeGreaterThan(2)
})

test('two fingers scroll the computer in whole steps', async () => {
  const { clock, watch, two, told } = newStage()
  await two([at(150, 300), at(250, 300)], [at(150, 340), at(250, 340)])
  const steps = told().map(each => Number(each.split(',')[1]))
  expect(steps.every(Number.isInteger)).toBe(true)
  watch.onChange([at(150, 340.3), at(250, 340.3)])
  // Each of these moves is worth 0.75 units, too little to report alone. Together they make 1.5,
  // of which one whole step is sent.
  watch.onChange([at(150, 340.6), at(250, 340.6)])
  expect(told()).toEqual(['scroll 0,-1'])
  watch.onUp()
  await clock.advance(200)
  expect(clock.waiting).toBe(0)
})

test('a finger that rested before the other one came to pinch with it clicks nothing', async () => {
  const { clock, watch, stage, told } = newStage()
  const [one, other] = [at(150, 350), at(250, 350)]
  watch.onDown([one])
  await clock.advance(400)
  watch.onChange([one, other])
  await clock.advance(50)
  // The spread doubles from 100 to 200, which decides for a pinch and disarms the completed hold.
  // Otherwise lifting would right-click.
  watch.onChange([one, at(350, 350)])
  watch.onChange([one])
  watch.onUp()
  expect(stage.snapshot().zoom).toBeCloseTo(2)
  expect(told()).toEqual(['hold'])
})

test('a slip of two fingers leaves no zoom behind', async () => {
  const { clock, two, stage, watch } = newStage()
  await two([at(150, 350), at(250, 350)], [at(140, 350), at(260, 350)])
  // The fingers close again to a spread of 106, a zoom of 1.06, which is still low enough to be
  // reset.
  watch.onChange([at(147, 350), at(253, 350)])
  watch.onUp()
  expect(stage.snapshot().zoom).toBeGreaterThan(1)
  await clock.advance(160)
  expect(stage.snapshot()).toMatchObject({ zoom: 1, pan: { x: 0, y: 0 } })
})

test('the finger that stays after two doesn’t throw the picture or the cursor', async () => {
  const { clock, two, stage, watch, become } = newStage()
  await two([at(150, 350), at(250, 350)], [at(50, 350), at(350, 350)])
  const before = stage.snapshot().pan
  watch.onChange([at(350, 350)])
  watch.onChange([at(351, 350)])
  expect(stage.snapshot().pan.x).toBeCloseTo(before.x + 1)
  become({ mode: 'trackpad' })
  // No time has passed since the pinch, so this jump of 51 points falls into the 200 ms in which
  // the cursor rests.
  watch.onChange([at(300, 350)])
  expect(stage.snapshot().cursor.x).toBe(0.5)
  await clock.advance(200)
  watch.onChange([at(290, 350)])
  expect(stage.snapshot().cursor.x).toBeLessThan(0.5)
})

test('a trackpad moves a cursor, clicks where it is, and keeps it in sight', async () => {
  const { clock, stage, watch, two, tap, told } = newStage({ mode: 'trackpad' })
  watch.onDown([at(20, 600)])
  for (let x = 20; x <= 120; x += 2) {
    await clock.advance(4)
    watch.onChange([at(x, 600)])
  }
  watch.onUp()
  const moves = told()
  // Moves are at least 33 ms apart, so about 200 ms of sliding reports far fewer than the 51
  // changes.
  expect(moves.length).toBeLessThanOrEqual(7)
  await tap(at(10, 10))
  // The first 10 points are used up by the slop, so only 90 of the 100 move the cursor.
  const reached = Math.round((0.5 + (90 * 1.35) / 390) * 1280)
  expect(told()).toEqual([expect.stringMatching(/^click/)])
  expect(Math.abs(stage.snapshot().cursor.x * 1280 - reached)).toBeLessThan(40)

  await two([at(150, 350), at(250, 350)], [at(50, 350), at(350, 350)])
  watch.onUp()
  await clock.advance(400)
  watch.onDown([at(20, 600)])
  for (let x = 20; x <= 380; x += 10) watch.onChange([at(x, 600)])
  const { cursor, pan, zoom } = stage.snapshot()
  expect(cursor.x).toBe(1)
  // The cursor's margin would ask for more, but the pan stops where the picture's right edge meets
  // the stage's.
  expect(pan.x).toBe((-390 * (zoom - 1)) / 2)
})

test('while annotating, fingers draw, and the computer hears nothing', async () => {
  const { watch, stage, become, told, tap } = newStage()
  become({ annotating: true })
  watch.onDown([MIDDLE])
  watch.onChange([at(200, 350)])
  watch.onUp()
  await tap(at(10, 10), 500)
  expect(stage.snapshot().strokes.map(({ points }) => points.length)).toEqual([2, 1])
  expect(told()).toEqual([])
  become({ annotating: false })
  expect(stage.snapshot().strokes).toEqual([])
})

test('a mark is sent as from the larger picture, whether it was drawn above a keyboard or before that came', () => {
  const { stage, watch } = newStage({ annotating: true })
  const above = { width: 390, height: 80 }
  watch.onDown([MIDDLE])
  stage.setLayout(above)
  expect(stage.atItsLargest().layout).toEqual(PHONE)
  // Drawing makes the small layout the last touched one, so after the next resize the current view
  // is the larger.
  watch.onDown([at(195, 40)])
  stage.setLayout(PHONE)
  const { layout, strokes } = stage.atItsLargest()
  expect(layout).toEqual(PHONE)
  expect(strokes.map(({ points }) => points)).toEqual([[MIDDLE], [MIDDLE]])
})

test('on a turned phone a mark lies on what was marked', async () => {
  const { stage, watch, become, two } = newStage()
  await two([at(180, 350), at(210, 350)], [at(120, 320), at(330, 420)])
  watch.onUp()
  become({ annotating: true })
  watch.onDown([at(150, 330)])
  watch.onChange([at(250, 380)])
  const marked = () => {
    const { layout, zoom, pan, strokes } = stage.snapshot()
    const view = { zoom, panX: pan.x, panY: pan.y }
    return strokes[0]!.points.map(({ x, y }) => mapPointToRemote(x, y, layout, SCREEN, view))
  }
  const before = marked()
  for (const turned of [{ width: 844, height: 390 }, PHONE, { width: 390, height: 400 }]) {
    // A browser's keyboard may leave it no height meanwhile.
    stage.setLayout({ width: 390, height: 0 })
    // Positions are worked out from the layout last touched, not from the one without height,
    // where the scale would be lost.
    stage.setLayout(turned)
    for (const [place, point] of marked().entries()) {
      expect(Math.abs(point.x - before[place]!.x)).toBeLessThanOrEqual(1)
      expect(Math.abs(point.y - before[place]!.y)).toBeLessThanOrEqual(1)
    }
  }
})
