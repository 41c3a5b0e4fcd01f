// Simulates a user who operates the computer and an agent's browser while the connection is lost, slow or silent. No
// input may take effect more than two seconds later, unless the phone has warned the user.
import { randomUUID } from 'node:crypto'
import { afterEach, expect, test } from 'vitest'
import { canSendSocketHeaders, openSocket } from '@/platform/socket'
import { INPUT_FRESHNESS_MAX_MS } from '@/tarn/remote/control/inputEvents'
import type { RemoteScreenMode } from '@/tarn/remote/session/remoteScreenViewModel'
import { isPlainDesktop, seed, startStorm } from '../../sessions/testing/storm'
import { createRemoteSession } from './createRemoteSession'

/**
 * Number of random events per test case. A pause follows each one: below 5 seconds in about one
 * case of ten, otherwise below half a second, so that some input comes in bursts and some after a
 * long gap.
 */
const EVENTS = 300

/**
 * Does nothing until a test has its phone, so that `afterEach` can also run after a setup that
 * failed early.
 */
let cleanUp = async () => {}
afterEach(() => cleanUp())

test.each<RemoteScreenMode>(['desktop', 'browser'])(
  `no tap on the %s takes effect late without a warning (seed ${seed})`,
  async mode => {
    const { random, below, oneOf, clock, desktop, pairedPhone } = await startStorm({ plain: isPlainDesktop })
    const phone = await pairedPhone()
    // Set before the remaining setup, so that a failure further down still closes the phone and
    // the desktop.
    cleanUp = async () => {
      phone.close()
      await desktop.close()
    }
    const [sample] = await desktop.threads()
    const threadId = randomUUID()
    const command = (type: string, fields: object) =>
      desktop.request('orchestration.dispatchCommand', { type, commandId: randomUUID(), threadId, ...fields })
    const { projectId, modelSelection } = sample!
    await command('thread.create', { projectId, title: 'Ferries', modelSelection })
    const message = { messageId: randomUUID(), role: 'user', text: 'Look for ferries', attachments: [] }
    await command('thread.turn.start', { message })
    await clock.advance(3000)

    const { http, app, computerAdapters } = phone.connection.dependencies
    const session = createRemoteSession(phone.connection, phone.now.pairing, mode, threadId, {
      network: {
        clock,
        http,
        openSocket: phone.run.openSocket(openSocket),
        canSendSocketHeaders,
        clientBuild: '1',
      },
      app,
      adapterFor: pairing => computerAdapters.adapterFor(pairing),
      hasSmartPunctuation: () => false,
      clipboard: { canRead: () => false, readText: async () => '', writeText: async () => {} },
    })
    const stopSession = session.start()
    /** Time of each tap, by its x coordinate, and the times at which the phone warned about late input. */
    const tapTimes = new Map<number, number>()
    const warningTimes: number[] = []
    session.subscribe(() => {
      if (session.snapshot().mayInputRunLate) warningTimes.push(clock.now())
    })
    await clock.advance(2000)

    // Gives each accepted tap its own x coordinate, by which the desktop's log is matched later:
    // the first gets 20, the next 21. A tap made while `canInteract` is false isn't recorded but
    // still goes to the session.
    const tap = () => {
      const { remoteSize, canInteract } = session.snapshot()
      const x = 20 + tapTimes.size
      const y = 20
      const point = { x, y, normX: x / remoteSize.width, normY: y / remoteSize.height, inside: true }
      if (canInteract) tapTimes.set(x, clock.now())
      session.canvasHandlers.onClick({ point, button: 'left', sentAtMs: clock.now() })
    }
    // Repeated entries act as weights. Of 30 entries, 16 are taps, 9 take control and 5 occur
    // once, so control is usually regained soon after a disturbance.
    const events = [
      ...Array<() => void>(16).fill(tap),
      ...Array<() => void>(9).fill(() => void session.takeOver()),
      () => session.handBack(),
      () => desktop.dropConnections(),
      function silence() {
        void desktop.stall()
        clock.after(below(6000), () => void desktop.resume())
      },
      function crawl() {
        const ms = below(4000)
        void desktop.injectFault(null, { kind: 'late', ms }, 5)
      },
      function pocket() {
        phone.setAppState('background')
        clock.after(below(5000), () => phone.setAppState('active'))
      },
    ]
    for (let event = 0; event < EVENTS; event++) {
      await oneOf(events)()
      await clock.advance(below(random() < 0.1 ? 5000 : 500))
    }
    // Everything still queued must reach the desktop before the results are counted, so faults end
    // first and a minute passes before the session stops.
    await desktop.clearFaults()
    await clock.advance(60_000)
    stopSession()

    const received =
      mode === 'desktop'
        ? await desktop.receivedRequests('computer.input.click')
        : (await desktop.receivedRequests('serverBrowser.mouse')).filter(
            ({ payload }) => payload.action === 'down',
          )
    // Refused or unanswered requests don't count as executed.
    const executed = received.filter(({ outcome }) => outcome === 'answered')
    const lateWithoutWarning = executed.filter(({ payload, at }) => {
      const touchedAt = tapTimes.get(Number(payload.x)) ?? Number.NaN
      // An unknown coordinate yields NaN, and comparisons with NaN are false. The negated `<=`
      // therefore counts such a tap as late, whereas `>` would let it pass.
      const isLate = !(at - touchedAt <= INPUT_FRESHNESS_MAX_MS)
      // A warning counts only if it was noted between the touch and its execution.
      return isLate && !warningTimes.some(time => time >= touchedAt && time <= at)
    })
    expect(lateWithoutWarning).toEqual([])
    // Without this, the test would also pass if no tap had got through at all.
    expect(executed.length).toBeGreaterThan(5)
  },
  120_000,
)
