/*
 * Drives RemoteDesktopScreen on a manual clock, with a `command` that answers status requests and
 * a `query` that supplies the screenshots. Each test passes in a small stage that records or
 * stores what the screen reports, such as frames, toasts and staleness. `pauseOrResumeStreaming`
 * starts the requests, and advancing the clock lets answers arrive and timers run. The tests cover
 * where clicks land, how the pace of requests changes, when a picture is too old to click on, and
 * that leaving the screen ends all timers.
 */
import { expect, test } from 'vitest'
import { delay, withTimeout } from '../../clock'
import { timeoutError } from '../../link/requestErrors'
import type { RunCommand } from '../../methods/command'
import { ManualClock } from '../../testing/manualClock'
import { normToRemotePoint } from '../control/remoteScreenGeometry'
import { RemoteDesktopScreen } from './remoteDesktopScreen'
import type { RemoteScreenDependencies } from './remoteScreen'
import { INITIAL_REMOTE_SESSION_STATE } from './remoteScreenViewModel'

/** Status of a computer whose screen can be seen and controlled by phones. */
const status = {
  availability: { kind: 'available' },
  health: { status: 'ready', captureAvailable: true },
  capabilities: { input: true },
  windows: [],
}

test('clicks exactly where the user touched a window that extends to the left of the main display, or not at all', async () => {
  const clicked: unknown[] = []
  const toasts: string[] = []
  // The window spans x from -600 to 200, so its left three quarters have negative coordinates. The
  // screenshot has the same size as the region, so one picture pixel is one screen unit.
  const region = { x: -600, y: 40, width: 800, height: 600 }
  const screenshot = { bytesBase64: 'AA', mimeType: 'image/png', width: 800, height: 600, region }
  const command = (async (name: string, payload: unknown) => {
    if (name === 'computer.input.click') clicked.push(payload)
    return status
  }) as RunCommand
  const stage = {
    state: INITIAL_REMOTE_SESSION_STATE,
    responseMonitor: { waitForResponse: async () => true },
    update: () => {},
    showFrame: () => {},
    showToast: (text: string) => toasts.push(text),
  } as unknown as RemoteScreenDependencies
  const clock = new ManualClock()
  const respond = async () => ({ windows: [], screenshot }) as never
  const surface = new RemoteDesktopScreen(stage, clock, command, () => ({
    query: respond,
    wake() {},
    close() {},
  }))
  surface.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
  // The first screenshot has to arrive before the touches, because its region says where on the
  // computer a touch belongs.
  await clock.advance(1)

  // At 0.25, x is -600 + 0.25 * 800 = -400, left of the main display. At 0.9, it is -600 + 0.9 *
  // 800 = 120. For both, y is 40 + 0.5 * 600 = 340.
  for (const share of [0.25, 0.9]) {
    const point = normToRemotePoint(share, 0.5, region)
    await surface.dispatch({ kind: 'click', point, button: 'left', modifiers: [], sentAtMs: 0 }, () => true)
  }
  // `toMatchObject` also compares the length of arrays, so the touch at -400 must not have sent a
  // click to some other place. It shows the one toast instead.
  expect(clicked).toMatchObject([{ x: 120, y: 340 }])
  expect(toasts).toHaveLength(1)
  surface.disconnectFromScreen()
})

test('if the computer sends no screenshot, the old one becomes stale, and the computer is asked less often until a new one arrives', async () => {
  const facts: object[] = []
  const stage = {
    state: INITIAL_REMOTE_SESSION_STATE,
    update: (fact: object) => facts.push(fact),
    // A new frame counts as fresh, so it is recorded in the same form as the changes passed to
    // `update`. That way `isStale` finds whichever came last.
    showFrame: () => facts.push({ desktopStale: false }),
  } as unknown as RemoteScreenDependencies
  const screenshot = { bytesBase64: 'AA', mimeType: 'image/png', width: 800, height: 600 }
  const answers = [{ screenshot }, {}, {}, {}, { screenshot }]
  let requestCount = 0
  // The answer depends on the number of the request, not on the time. From the fifth request on,
  // the last screenshot is repeated.
  const respond = async () => ({ windows: [], ...answers[Math.min(requestCount++, 4)] }) as never
  const clock = new ManualClock()
  const command = (async () => status) as RunCommand
  const surface = new RemoteDesktopScreen(stage, clock, command, () => ({
    query: respond,
    wake() {},
    close() {},
  }))
  surface.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
  const isStale = () => facts.findLast(fact => 'desktopStale' in fact)
  const results: unknown[] = []
  // The checks happen at 1, 281, 1281, 3781, 8681 and 8781 ms. The fourth request is sent by 3781
  // ms and the fifth not before 8681 ms, so at least 4900 ms pass between them, while the second
  // request came within 280 ms of the first check.
  for (const wait of [1, 280, 1000, 2500, 4900, 100]) {
    await clock.advance(wait)
    results.push([requestCount, isStale()])
  }
  expect(results).toMatchObject([
    [1, { desktopStale: false }],
    [2, { desktopStale: true }],
    [3, { desktopStale: true }],
    [4, { desktopStale: true }],
    [4, { desktopStale: true }],
    [5, { desktopStale: false }],
  ])
  surface.disconnectFromScreen()
})

test.each([
  [8000, { desktopStale: false }],
  [20_000, { desktopStale: true }],
])(
  'shows a screenshot that takes %i ms to arrive, but doesn’t allow clicks on a very old one',
  async (duration, expected) => {
    const clock = new ManualClock()
    let state = INITIAL_REMOTE_SESSION_STATE
    const stage = {
      get state() {
        return state
      },
      update: (change: object) => {
        state = { ...state, ...change }
      },
      // The frame is stored even if it took too long. The second argument then marks it as stale,
      // which is how a picture can be visible but closed to clicks.
      showFrame: (_uri: string, isTooSlow: boolean) => {
        state = { ...state, hasFrame: true, desktopStale: isTooSlow }
      },
    } as unknown as RemoteScreenDependencies
    const screenshot = { bytesBase64: 'AA', mimeType: 'image/png', width: 800, height: 600 }
    const surface = new RemoteDesktopScreen(stage, clock, (async () => status) as RunCommand, () => ({
      // Applies the time limit that the screen passes, or 30 seconds if it passes none. With a
      // limit below 20 seconds, the slow screenshot would be rejected and `hasFrame` would stay
      // false.
      query: (_tag, _payload, _shape, { timeoutMs = 30_000 } = {}) => {
        const response = delay(clock, duration).then(() => ({ windows: [], screenshot }) as never)
        return withTimeout(clock, timeoutMs, response, timeoutError)
      },
      wake() {},
      close() {},
    }))
    surface.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
    await clock.advance(duration + 100)
    expect(state).toMatchObject({ hasFrame: true, ...expected })
    surface.disconnectFromScreen()
  },
)

test.each(['after losing the connection', 'while connected'])(
  'sends no more requests if the user leaves the screen %s',
  async when => {
    const viewOnly = { ...status, capabilities: { input: false } }
    let respond = async () => viewOnly
    const stage = {
      state: INITIAL_REMOTE_SESSION_STATE,
      lease: { snapshot: () => ({ canSendInput: false }) },
      update() {},
      markFrameOutdated() {},
    } as unknown as RemoteScreenDependencies
    const clock = new ManualClock()
    // `command` calls `respond` through a closure, so assigning another function to `respond`
    // later also changes what the running screen gets.
    const surface = new RemoteDesktopScreen(stage, clock, (() => respond()) as RunCommand, () => ({
      query: () => Promise.reject(new Error('Busy')),
      wake() {},
      close() {},
    }))
    surface.pauseOrResumeStreaming({ connected: true, isAppVisible: true })
    await clock.advance(1)
    // From now on a status request takes 500 ms and then fails, so one can still be under way when
    // the user leaves.
    respond = () => delay(clock, 500).then(() => Promise.reject(new Error('Connection lost')))
    await clock.advance(3000)
    surface.pauseOrResumeStreaming({ connected: when === 'while connected', isAppVisible: true })
    surface.disconnectFromScreen()
    // This is longer than the 500 ms of a pending request, so its failure arrives after the screen
    // was left. The failure must not schedule another attempt, and the timer of `delay` itself has
    // run out by then.
    await clock.advance(1000)
    expect(clock.pendingTimers).toBe(0)

    // The computer rejects a click that was sent before, so the session requests the status.
    respond = async () => viewOnly
    // This request succeeds after the screen was left. Its answer must not start the regular
    // requests again, so there is still no timer.
    await surface.requestComputerStatus()
    expect(clock.pendingTimers).toBe(0)
  },
)
