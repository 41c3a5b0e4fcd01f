// Simulates an hour in which agents are working everywhere, the connection fails or stalls, and the user stops agents
// and leaves the app. Work that is reported as stopped must have ended, and must not continue.
import { randomUUID } from 'node:crypto'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { afterEach, expect, test } from 'vitest'
import {
  EMERGENCY_STOP_KEY,
  pendingStopRequestsOf,
  SLOW_STOP_WARNING_DELAY_MS,
  stopRequestKey,
} from '@/tarn/adapter/pendingStops'
import { stopEverything } from '@/tarn/stopping/stopEverything'
import type { TestPhone } from '../connection/testing/testPhone'
import { isPlainDesktop, seed, startStorm } from '../sessions/testing/storm'

const EVENTS = 120

let end = async () => {}
afterEach(() => end())

/** Starts an agent on the computer. By default, the agent works until it is stopped. */
const startEndlessTurn = (desktop: DemoDesktop, threadId: string, text = 'Please hang') =>
  desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId,
    message: { messageId: randomUUID(), role: 'user', text, attachments: [] },
  })

test(`the phone confirms a stop only after the work has ended (seed ${seed})`, async () => {
  const { random, below, oneOf, clock, desktop, pairedPhone } = await startStorm({ plain: isPlainDesktop })
  const phone = await pairedPhone()
  end = async () => {
    phone.close()
    await desktop.close()
  }
  await clock.advance(3000)
  const threads = await desktop.threads()
  const tarnbots = phone.now.catalog.tarnbots.map(({ id }) => `tarnbot:${id}`)
  const chats = [...phone.now.catalog.sessions.slice(0, 3).map(({ id }) => id), ...tarnbots.slice(0, 2)]
  // Work that this phone hides must stop as well.
  await phone.now.select(now => ({
    ...now,
    hiddenProjectIds: phone.now.catalog.projects.map(({ id }) => id),
    hiddenTarnbotIds: phone.now.catalog.tarnbots.map(({ id }) => id),
  }))
  const adapter = phone.connection.dependencies.computerAdapters.adapterFor(phone.now.pairing!)
  const stops = pendingStopRequestsOf(adapter)

  const runningTurns = async () =>
    (await desktop.threads())
      .filter(({ session }) => session?.status === 'running' || session?.status === 'starting')
      .map(({ id, latestTurn }) => ({
        id,
        turnId: latestTurn?.turnId,
        begunAt: Date.parse(latestTurn!.requestedAt),
      }))
  const faults: string[] = []
  /** A desktop in "plain" mode reports this much later which agents are working. */
  const reportDelayMs = isPlainDesktop ? 1000 : 0
  /**
   * Once a stop is confirmed, all work must have ended that the phone could know about when the user requested the
   * stop.
   */
  const check = async (what: string, pressedAt: number, confirmed: Promise<unknown>, id?: string) => {
    await confirmed
    const stillRunning = (await runningTurns()).filter(
      each => (!id || each.id === id) && each.begunAt < pressedAt - reportDelayMs,
    )
    if (stillRunning.length > 0) faults.push(`${what} was confirmed while ${stillRunning.length} went on`)
  }

  const events = [
    () => startEndlessTurn(desktop, oneOf(threads).id),
    () => startEndlessTurn(desktop, oneOf(threads).id),
    function stopChat() {
      const id = oneOf(chats)
      const pressed = phone.now.command('session.cancel', { conversationId: id })
      void adapter.threadIdFor(id).then(
        threadId => check(id, clock.now(), pressed, threadId),
        () => {},
      )
      expect(stops.snapshot().has(stopRequestKey('chat', id))).toBe(true)
    },
    function emergency() {
      void check('everything', clock.now(), stopEverything(adapter))
      expect(stops.snapshot().get(EMERGENCY_STOP_KEY)?.state).toBe('stopping')
    },
    () => desktop.dropConnections(),
    function silence() {
      void desktop.stall()
      clock.after(below(40_000), () => void desktop.resume())
    },
    async function away() {
      await desktop.goOffline()
      clock.after(below(60_000), () => void desktop.goOnline())
    },
    function pocket() {
      phone.setAppState('background')
      clock.after(below(20_000), () => phone.setAppState('active'))
    },
  ]
  for (let event = 0; event < EVENTS; event++) {
    await oneOf(events)()
    await clock.advance(below(random() < 0.2 ? 20_000 : 1500))
    for (const [key, { state, pressedAt }] of stops.snapshot())
      if (state === 'stopping' && clock.now() - pressedAt > SLOW_STOP_WARNING_DELAY_MS + 100)
        faults.push(`${key} went untold`)
  }
  await desktop.goOnline().catch(() => {})
  await desktop.clearFaults()
  phone.setAppState('active')
  const last = stopEverything(adapter)
  await clock.advance(180_000)
  await last
  expect([faults, stops.snapshot().size, await runningTurns()]).toEqual([[], 0, []])
}, 120_000)

test("an emergency stop isn't confirmed before the computer has reported what is running, even if the connection stalls and recovers", async () => {
  const { clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  end = async () => {
    phone.close()
    await desktop.close()
  }
  const [thread] = await desktop.threads()
  await startEndlessTurn(desktop, thread!.id)
  await desktop.injectFault('orchestration.subscribeShell', { kind: 'late', ms: 60_000 }, 1)
  phone.killAndRelaunch()
  await clock.advance(1000)
  await desktop.stall()
  await clock.advance(40_000)
  const stopped = stopEverything(
    phone.connection.dependencies.computerAdapters.adapterFor(phone.now.pairing!),
  )
  await desktop.resume()
  await clock.advance(25_000)
  await stopped
  expect((await desktop.thread(thread!.id))?.session?.status).not.toBe('running')
})

test.each(['good', 'silent'])(
  'over a %s connection, also stops messages that another phone sends as soon as the chat is idle',
  async link => {
    const { clock, desktop, pairedPhone } = await startStorm()
    const phone = await pairedPhone()
    end = async () => {
      phone.close()
      await desktop.close()
    }
    const { id } = (await desktop.threads())[0]!
    const startTimes: number[] = []
    const sendNext = async () => {
      await desktop.untilIdle(id)
      if (startTimes.push(clock.now()) <= 2)
        clock.after(800, () => void startEndlessTurn(desktop, id).then(sendNext))
    }
    await startEndlessTurn(desktop, id)
    await clock.advance(2000)
    void sendNext()
    const stopped = stopEverything(
      phone.connection.dependencies.computerAdapters.adapterFor(phone.now.pairing!),
    )
    await clock.advance(50)
    if (link === 'silent') {
      await desktop.stall()
      await clock.advance(20_000)
      await desktop.resume()
    }
    await clock.advance(40_000)
    await stopped
    expect([startTimes.length, (await desktop.thread(id))?.session?.status]).toEqual([3, 'interrupted'])
  },
)

test.each([
  [0, 'a task', ({ now }: TestPhone) => now.command('automations.runNow', { id: 'task-papers' })],
  [
    1,
    'a new chat',
    ({ now }: TestPhone) =>
      now.command('session.start', {
        ...{ threadId: randomUUID(), messageId: randomUUID(), text: 'Please delegate' },
        chosenNow: () => ({}),
      }),
  ],
  [
    2.5,
    'a group chat',
    ({ now }: TestPhone) =>
      now.command('tarnbot.room.send', { roomId: 'room-watch', text: 'Please discuss it' }),
  ],
  [
    4,
    'a coordinated project',
    ({ now }: TestPhone) =>
      now.command('conversation.send', { conversationId: 'thread-hub-season', text: 'Please delegate' }),
  ],
])(
  "raises no alarm if an agent needs %s s to stop, and doesn't stop %s that is started 2 s after the emergency stop",
  async (seconds, _, begin) => {
    const { clock, desktop, pairedPhone } = await startStorm({ speed: 1 })
    const phone = await pairedPhone()
    end = async () => {
      phone.close()
      await desktop.close()
    }
    await startEndlessTurn(desktop, (await desktop.threads())[0]!.id, `Please rest after ${seconds} s`)
    await clock.advance(2000)
    const adapter = phone.connection.dependencies.computerAdapters.adapterFor(phone.now.pairing!)
    const reportedStates = new Set<string | undefined>()
    pendingStopRequestsOf(adapter).subscribe(() =>
      reportedStates.add(pendingStopRequestsOf(adapter).snapshot().get(EMERGENCY_STOP_KEY)?.state),
    )
    const pressedAt = clock.now()
    const took = stopEverything(adapter).then(() => clock.now() - pressedAt)
    await clock.advance(2000)
    const started = begin(phone)
    await clock.advance(12_000)
    await started
    expect([...reportedStates]).toEqual(['stopping', undefined])
    expect((await took) - seconds * 1000).toBeLessThanOrEqual(1000)
    const since = (await desktop.threads()).flatMap(({ latestTurn }) =>
      latestTurn && Date.parse(latestTurn.requestedAt) > pressedAt ? latestTurn.state : [],
    )
    expect(since).not.toEqual([])
    expect(since).not.toContain('interrupted')
  },
)
