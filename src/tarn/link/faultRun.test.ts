// Stress test of the link: a desktop that drops, stalls, delays, cuts, repeats and restarts connections, over networks
// that are slow or die silently. Time is simulated, so that hours of bad network take seconds.
// To replay a failed run, use the seed from its title: SEED=… vitest run faultRun
import { randomUUID } from 'node:crypto'
import { seededRandom, startDemoDesktop } from '@tarn/demo-desktop'
import { expect, test } from 'vitest'
import type { Clock, Stop } from '../clock'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeemPairingLink'
import { ManualClock } from '../testing/manualClock'
import { nodeNetwork } from '../testing/nodeNetwork'
import type { HttpAndSocketClient } from './platformNetwork'
import { deliveryStatus } from './requestErrors'
import { TarnLink } from './TarnLink'

const STORMS = 10
const ROUNDS = 150
/**
 * An unset, zero or unreadable SEED gives a random seed. The seed also decides which kind of
 * desktop runs, unless DESKTOP is "plain".
 */
const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
/**
 * Every other run uses a plain desktop, which does only what phones may rely on and lacks the demo's other behavior.
 */
const isPlainDesktop = process.env.DESKTOP === 'plain' || seed % 2 === 1
/** How long a desktop may take to report changed lists. */
const MAX_UPDATE_DELAY_MS = 1000

test(`after hundreds of faults nothing hangs, nothing ran twice and every stream is live (seed ${seed})`, async () => {
  const random = seededRandom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  // Clock and simulator need each other. The callback reads `networkSimulator` only when it is
  // called, so no time may be advanced before the next line has run.
  const clock: ManualClock = new ManualClock(Date.now(), () => networkSimulator.untilIdle())
  const networkSimulator = new NetworkSimulator(clock)
  const desktop = await startDemoDesktop({ clock, plain: isPlainDesktop })
  // Only the phone gets the counting clock. Desktop, simulator and test use `clock` itself, so
  // their timers can't disturb the final check for leftover ones.
  const phoneClock = new CountingClock(clock)
  const network = networkSimulator.wrap(nodeNetwork(phoneClock))
  const code = parsePairingLink(await desktop.newPairingLink())
  const link = new TarnLink(network, await redeemPairingLink(network, code, 'Test phone'))

  const [thread] = await desktop.threads()
  if (!thread) throw new Error('The desktop has no thread')
  const longThreadId = await desktop.addLongChat(100)
  // The length in characters turns a wanted duration into a speed: 60 s for a chat of 200,000
  // characters is 60,000 / 200,000 = 0.3 ms per character.
  const { length: longChat } = JSON.stringify(await desktop.thread(longThreadId))
  const receivedValues = Array.from({ length: 6 }, () => new Set<string>())
  // Only the newest value of each batch is kept, as JSON, so that a title can be searched for in
  // it. Without `into`, values are dropped.
  const follow = (tag: string, payload: object, into?: Set<string>) =>
    link.stream(tag, payload, values => into?.add(JSON.stringify(values.at(-1))))
  receivedValues.forEach((into, index) => {
    if (index % 2) follow('orchestration.subscribeThread', { threadId: thread.id }, into)
    else follow('orchestration.subscribeShell', {}, into)
  })

  // Ids of commands and actions that have not ended yet. Whatever is still in here after a long
  // calm is hanging.
  const open = new Set<string>()
  const commands = new Map<string, 'done' | 'not sent' | 'unsure' | 'refused'>()
  const actions: string[] = []
  const settle = (id: string, outcome: 'done' | 'not sent' | 'unsure' | 'refused') => {
    open.delete(id)
    commands.set(id, outcome)
  }

  // The order matters: other code picks from the first three by index, expecting those that send
  // requests or open streams. The other five disturb the connection or wake the link.
  const steps = [
    function command() {
      // The id is also part of the title, which is how the final check finds the command among the
      // requests that reached the desktop.
      const commandId = randomUUID()
      open.add(commandId)
      link
        .request('orchestration.dispatchCommand', {
          type: 'thread.meta.update',
          commandId,
          threadId: thread.id,
          title: `Named by ${commandId}`,
        })
        .then(
          () => settle(commandId, 'done'),
          failure => settle(commandId, deliveryStatus(failure)),
        )
    },
    function action() {
      const actionId = randomUUID()
      actions.push(actionId)
      open.add(actionId)
      // The first value or the end of the stream settles the action, whichever comes first.
      // Deleting the id a second time does nothing.
      const stop = link.stream(
        'git.runStackedAction',
        { action: 'look', actionId, cwd: '/home/demo' },
        () => {
          open.delete(actionId)
          stop()
        },
        { onEnd: () => open.delete(actionId) },
      )
    },
    function passingScreen() {
      // Follows a thread that lasting streams follow too, so stopping this one must not silence
      // those.
      const stop = follow('orchestration.subscribeThread', { threadId: thread.id })
      clock.after(below(5000), stop)
    },
    () => link.wake(random() < 0.5 ? 'short' : 'long'),
    function anotherNetwork() {
      networkSimulator.changeNetwork()
      // In about 30% of cases nothing wakes the link, and it has to find out by itself that its
      // connection is dead.
      if (random() < 0.7) clock.after(below(5000), () => link.wake(random() < 0.5 ? 'short' : 'long'))
    },
    () => desktop.dropConnections(),
    function slowNetwork() {
      // At the slowest, the long chat takes almost 100 s. The stream may be stopped while the chat
      // is still on its way.
      networkSimulator.slowDown(below(100_000) / longChat)
      clock.after(below(120_000), () => networkSimulator.slowDown(0))
      const stop = follow('orchestration.subscribeThread', { threadId: longThreadId })
      clock.after(below(60_000), stop)
    },
    function longSilence() {
      void desktop.stall()
      clock.after(below(60_000), () => void desktop.resume())
    },
  ]

  async function expectAllStreamsLive(title: string) {
    // Clearing first means that only values received after this change count. The change goes to
    // the desktop directly, so the check doesn't depend on the link being able to send.
    for (const into of receivedValues) into.clear()
    const change = { type: 'thread.meta.update', commandId: randomUUID(), threadId: thread!.id, title }
    await desktop.request('orchestration.dispatchCommand', change)
    await clock.advance(MAX_UPDATE_DELAY_MS)
    expect(
      receivedValues.map(values => [...values].join().includes(title)),
      title,
    ).toEqual(receivedValues.map(() => true))
  }

  for (let storm = 0; storm < STORMS; storm++) {
    // The seed for the faults is drawn from the run's own random numbers, so that the one seed in
    // the title determines them too.
    await desktop.startRandomFaults({ seed: below(1e9), oneIn: 5, upToMs: 4000 })
    for (let round = 0; round < ROUNDS; round++) {
      // Each of the first three steps has a chance of 0.7 / 3 + 0.3 / 8, about 27%. Each of the
      // other five has 0.3 / 8, about 4%.
      await steps[below(random() < 0.7 ? 3 : steps.length)]?.()
      // A round lasts 0.1 × 15 s + 0.9 × 0.75 s, about 2.2 s on average, so a storm takes between
      // five and six simulated minutes.
      await clock.advance(below(random() < 0.1 ? 30_000 : 1500))
    }
    await desktop.clearFaults()
    networkSimulator.slowDown(0)
    // Outlasts every timer the steps have set, the longest being just under 120 s. A leftover one
    // would otherwise change the network speed during the checks below.
    await clock.advance(240_000)

    expect(open).toEqual(new Set())
    expect(link.currentState).toBe('open')
    await expectAllStreamsLive(`After storm ${storm}`)

    // The link must soon notice a connection that died silently, even if the one before it has only just died.
    for (let death = 0; death < 3; death++) {
      // The random wait lets the death fall at any point between two pings. The steps around it
      // put requests just before or just after it.
      await clock.advance(below(40_000))
      if (random() < 0.5) steps[below(3)]?.()
      await clock.advance(below(100))
      networkSimulator.changeNetwork()
      if (random() < 0.5) steps[below(3)]?.()
      await clock.advance(35_000)
      await expectAllStreamsLive(`After death ${death} of storm ${storm}`)
    }

    // A slow connection must not pass for a dead one.
    const chat = new Set<string>()
    // Collects changes only, so an empty list at the end means that the link stayed open
    // throughout.
    const states: string[] = []
    const stopStates = link.onState(state => states.push(state))
    const secondsForChat = 10 + below(200)
    networkSimulator.slowDown((secondsForChat * 1000) / longChat)
    const stopChat = follow('orchestration.subscribeThread', { threadId: longThreadId }, chat)
    // The chat needs about `secondsForChat`, from 10 to 209 s. The other 5 s are leeway for the
    // request and the rest of the message.
    await clock.advance(secondsForChat * 1000 + 5000)
    expect([chat.size > 0, states]).toEqual([true, []])
    stopChat()
    stopStates()
    networkSimulator.slowDown(0)
    await clock.advance(240_000)
  }

  // Guards against a run that passes because hardly anything went wrong.
  expect(networkSimulator.connectionCount).toBeGreaterThan(150)
  const renamings = await desktop.receivedRequests('thread.meta.update')
  for (const [id, outcome] of commands) {
    // The inner `outcome` is what the desktop did with the request, and hides the one the phone
    // was told.
    const arrived = renamings.filter(
      ({ payload, outcome }) => payload.title === `Named by ${id}` && outcome !== 'refused',
    )
    // How often a command may have arrived, given what the phone was told. Only "unsure" leaves
    // two possibilities, and no outcome permits a second arrival.
    const times = { done: [1], 'not sent': [0], refused: [0], unsure: [0, 1] }[outcome]
    expect(times, `${id} ended as "${outcome}"`).toContain(arrived.length)
  }
  const runs = (await desktop.receivedRequests('git.runStackedAction')).map(({ payload }) => payload.actionId)
  expect(runs.length).toBeGreaterThan(50)
  expect(new Set(runs).size).toBe(runs.length)

  await desktop.goOffline()
  await clock.advance(700)
  // Disposes of the link while up to 40 fresh calls are waiting for an unreachable desktop. Each
  // must still end, and no phone timer or socket may be left.
  for (let call = 0; call < 40; call++) steps[call % 3]?.()
  await clock.advance(700)
  link.dispose()
  await clock.advance(0)
  expect(open).toEqual(new Set())
  expect([phoneClock.pendingTimers, networkSimulator.openSockets]).toEqual([0, 0])
  await desktop.close()
}, 120_000)

/** Simulates slow and changing networks. Also tracks activity, to find out when everything in transit has arrived. */
class NetworkSimulator {
  connectionCount = 0
  openSockets = 0
  /**
   * Goes up with each change. A socket remembers the number it was opened under and is dead for
   * good once the two differ.
   */
  private currentNetwork = 0
  private hadActivity = true
  private msPerCharacter = 0
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  /** Simulates leaving the Wi-Fi at home: open connections are dead, and neither end is notified. */
  changeNetwork(): void {
    this.currentNetwork++
  }

  /** Messages that are already in transit keep their speed. */
  slowDown(msPerCharacter: number): void {
    this.msPerCharacter = msPerCharacter
  }

  wrap(network: HttpAndSocketClient): HttpAndSocketClient {
    const markActivity = () => {
      this.hadActivity = true
    }
    const delayIfSlow = async () => {
      // A flat delay, whatever the speed. It comes before the actual request, so the timeouts
      // passed with that request don't run during it.
      if (this.msPerCharacter > 0) await new Promise<void>(resolve => this.clock.after(2000, resolve))
    }
    return {
      ...network,
      http: {
        ...network.http,
        async fetchWithKeepAliveEviction(...request) {
          markActivity()
          await delayIfSlow()
          return network.http.fetchWithKeepAliveEviction(...request).finally(markActivity)
        },
      },
      openSocket: (url, headers, events) => {
        markActivity()
        this.openSockets++
        // Both `close` and `closed` may happen to one socket, which must be subtracted once.
        // Afterwards, messages still in transit are discarded.
        let isCounted = true
        const ownNetwork = this.currentNetwork
        const isDead = () => this.currentNetwork !== ownNetwork
        // When the last message will have arrived. The next one queues behind it: at 0.5 ms per
        // character, 1000 characters sent at 0 arrive at 500, and 200 sent at 100 arrive at 600,
        // not 200.
        let deliveredAt = 0
        const uncount = () => {
          if (isCounted) this.openSockets--
          isCounted = false
        }
        const socket = network.openSocket(url, headers, {
          opened: () => {
            if (isDead()) return
            markActivity()
            this.connectionCount++
            events.opened()
          },
          received: text => {
            const deliver = () => {
              // Checked on arrival, because the network may have changed or the socket closed
              // while the message was in transit.
              if (isDead() || !isCounted) return
              markActivity()
              events.received(text)
            }
            const now = this.clock.now()
            deliveredAt = Math.max(deliveredAt, now) + text.length * this.msPerCharacter
            if (deliveredAt > now) this.clock.after(deliveredAt - now, deliver)
            else deliver()
          },
          closed: code => {
            // The phone isn't told, so a dead socket stays counted until the phone closes it
            // itself.
            if (isDead()) return
            markActivity()
            uncount()
            events.closed(code)
          },
        })
        return {
          get isOpen() {
            // A dead socket still claims to be open, and `send` drops its text silently. Only the
            // missing responses give it away.
            return isDead() || socket.isOpen
          },
          send(text) {
            if (isDead()) return
            markActivity()
            socket.send(text)
          },
          close() {
            markActivity()
            uncount()
            socket.close()
          },
        }
      },
    }
  }

  /**
   * Resolves when nothing is in transit. A message between two ends on one machine takes a few turns of the event loop.
   */
  async untilIdle(): Promise<void> {
    // Activity restarts the count, so 11 quiet turns must follow the last active one.
    // `setImmediate` is real, not simulated, and lets actual socket traffic through.
    for (let quietTurns = 0; quietTurns < 12; quietTurns++) {
      if (this.hadActivity) quietTurns = 0
      this.hadActivity = false
      await new Promise(resolve => setImmediate(resolve))
    }
  }
}

/** Counts the pending timers of the phone, without those of the desktop. */
class CountingClock implements Clock {
  pendingTimers = 0
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  now(): number {
    return this.clock.now()
  }

  after(ms: number, run: () => void): Stop {
    const uncount = this.countTimer()
    // Uncounts before running, so that a timer that has fired is no longer pending when `run`
    // starts another. Stopping it later changes nothing.
    const stop = this.clock.after(ms, () => {
      uncount()
      run()
    })
    return () => {
      uncount()
      stop()
    }
  }

  every(ms: number, run: () => void): Stop {
    const uncount = this.countTimer()
    // A repeating timer counts as one until it is stopped, however often it fires.
    const stop = this.clock.every(ms, run)
    return () => {
      uncount()
      stop()
    }
  }

  private countTimer(): Stop {
    let isPending = true
    this.pendingTimers++
    return () => {
      if (isPending) this.pendingTimers--
      isPending = false
    }
  }
}
