// The link against a desktop that drops, stalls, delays, cuts, repeats and restarts, over ways that die without a word
// and over slow ones. Time is driven, so that hours of bad network take seconds. The seed in a failing test's name plays it again: SEED=… vitest run faultRun
import { randomUUID } from 'node:crypto'
import { randomFrom, startDemoDesktop } from '@tarn/demo-desktop'
import { expect, test } from 'vitest'
import type { Clock, Stop } from '../clock'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeem'
import { ManualClock } from '../testing/manualClock'
import { nodeNetwork } from '../testing/nodeNetwork'
import { deliveryAfter } from './failures'
import type { LinkNetwork } from './network'
import { TarnLink } from './TarnLink'

const STORMS = 10
const ROUNDS = 150
const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
/** Every other run meets a desktop without the habits of the demo. */
const plain = process.env.DESKTOP === 'plain' || seed % 2 === 1
/** So late a desktop may tell its lists. */
const TOLD_MS = 1000

test(`hundreds of faults later nothing hangs, nothing ran twice, everything is live (seed ${seed})`, async () => {
  const random = randomFrom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const clock: ManualClock = new ManualClock(Date.now(), () => weather.calm())
  const weather = new Weather(clock)
  const desktop = await startDemoDesktop({ clock, plain })
  const phoneClock = new CountingClock(clock)
  const network = weather.over(nodeNetwork(phoneClock))
  const code = parsePairingLink(await desktop.newPairingLink())
  const link = new TarnLink(network, await redeemPairingLink(network, code, 'Test phone'))

  const [thread] = await desktop.threads()
  if (!thread) throw new Error('The desktop has no thread')
  const longThreadId = await desktop.addHistory(100)
  const { length: longChat } = JSON.stringify(await desktop.thread(longThreadId))
  const heard = Array.from({ length: 6 }, () => new Set<string>())
  const follow = (tag: string, payload: object, into?: Set<string>) =>
    link.stream(tag, payload, values => into?.add(JSON.stringify(values.at(-1))))
  heard.forEach((into, index) => {
    if (index % 2) follow('orchestration.subscribeThread', { threadId: thread.id }, into)
    else follow('orchestration.subscribeShell', {}, into)
  })

  const open = new Set<string>()
  const commands = new Map<string, 'done' | 'not sent' | 'unsure' | 'refused'>()
  const actions: string[] = []
  const settle = (id: string, outcome: 'done' | 'not sent' | 'unsure' | 'refused') => {
    open.delete(id)
    commands.set(id, outcome)
  }

  const steps = [
    function command() {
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
          failure => settle(commandId, deliveryAfter(failure)),
        )
    },
    function action() {
      const actionId = randomUUID()
      actions.push(actionId)
      open.add(actionId)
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
      const stop = follow('orchestration.subscribeThread', { threadId: thread.id })
      clock.after(below(5000), stop)
    },
    () => link.wake(random() < 0.5 ? 'short' : 'long'),
    function anotherNetwork() {
      weather.changeNetwork()
      if (random() < 0.7) clock.after(below(5000), () => link.wake(random() < 0.5 ? 'short' : 'long'))
    },
    () => desktop.dropEveryLink(),
    function slowNetwork() {
      weather.slowDown(below(100_000) / longChat)
      clock.after(below(120_000), () => weather.slowDown(0))
      const stop = follow('orchestration.subscribeThread', { threadId: longThreadId })
      clock.after(below(60_000), stop)
    },
    function longSilence() {
      void desktop.stall()
      clock.after(below(60_000), () => void desktop.resume())
    },
  ]

  async function everythingIsLive(title: string) {
    for (const into of heard) into.clear()
    const change = { type: 'thread.meta.update', commandId: randomUUID(), threadId: thread!.id, title }
    await desktop.ask('orchestration.dispatchCommand', change)
    await clock.advance(TOLD_MS)
    expect(
      heard.map(values => [...values].join().includes(title)),
      title,
    ).toEqual(heard.map(() => true))
  }

  for (let storm = 0; storm < STORMS; storm++) {
    await desktop.startFaults({ seed: below(1e9), oneIn: 5, upToMs: 4000 })
    for (let round = 0; round < ROUNDS; round++) {
      await steps[below(random() < 0.7 ? 3 : steps.length)]?.()
      await clock.advance(below(random() < 0.1 ? 30_000 : 1500))
    }
    await desktop.behave()
    weather.slowDown(0)
    await clock.advance(240_000)

    expect(open).toEqual(new Set())
    expect(link.currentState).toBe('open')
    await everythingIsLive(`After storm ${storm}`)

    // No way that died without a word is taken for a living one for long, however soon after the last.
    for (let death = 0; death < 3; death++) {
      await clock.advance(below(40_000))
      if (random() < 0.5) steps[below(3)]?.()
      await clock.advance(below(100))
      weather.changeNetwork()
      if (random() < 0.5) steps[below(3)]?.()
      await clock.advance(35_000)
      await everythingIsLive(`After death ${death} of storm ${storm}`)
    }

    // And no slow one for a dead one.
    const chat = new Set<string>()
    const states: string[] = []
    const stopStates = link.onState(state => states.push(state))
    const secondsForChat = 10 + below(200)
    weather.slowDown((secondsForChat * 1000) / longChat)
    const stopChat = follow('orchestration.subscribeThread', { threadId: longThreadId }, chat)
    await clock.advance(secondsForChat * 1000 + 5000)
    expect([chat.size > 0, states]).toEqual([true, []])
    stopChat()
    stopStates()
    weather.slowDown(0)
    await clock.advance(240_000)
  }

  expect(weather.links).toBeGreaterThan(150)
  const renamings = await desktop.received('thread.meta.update')
  for (const [id, outcome] of commands) {
    const arrived = renamings.filter(
      ({ payload, outcome }) => payload.title === `Named by ${id}` && outcome !== 'refused',
    )
    const times = { done: [1], 'not sent': [0], refused: [0], unsure: [0, 1] }[outcome]
    expect(times, `${id} ended as "${outcome}"`).toContain(arrived.length)
  }
  const runs = (await desktop.received('git.runStackedAction')).map(({ payload }) => payload.actionId)
  expect(runs.length).toBeGreaterThan(50)
  expect(new Set(runs).size).toBe(runs.length)

  await desktop.goAway()
  await clock.advance(700)
  for (let call = 0; call < 40; call++) steps[call % 3]?.()
  await clock.advance(700)
  link.dispose()
  await clock.advance(0)
  expect(open).toEqual(new Set())
  expect([phoneClock.waiting, weather.openSockets]).toEqual([0, 0])
  await desktop.close()
}, 120_000)

/** Watches the phone's network, to tell when everything that was under way has arrived. */
class Weather {
  links = 0
  openSockets = 0
  private network = 0
  private stirred = true
  private msPerCharacter = 0
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  /** As from home to the street: what was open is dead, and neither end is told. */
  changeNetwork(): void {
    this.network++
  }

  /** What is on its way keeps its pace. */
  slowDown(msPerCharacter: number): void {
    this.msPerCharacter = msPerCharacter
  }

  over(network: LinkNetwork): LinkNetwork {
    const stir = () => {
      this.stirred = true
    }
    const slowness = async () => {
      if (this.msPerCharacter > 0) await new Promise<void>(resolve => this.clock.after(2000, resolve))
    }
    return {
      ...network,
      http: {
        ...network.http,
        async fetchWithKeepAliveEviction(...request) {
          stir()
          await slowness()
          return network.http.fetchWithKeepAliveEviction(...request).finally(stir)
        },
      },
      openSocket: (url, headers, events) => {
        stir()
        this.openSockets++
        let isCounted = true
        const openedOver = this.network
        const isDead = () => this.network !== openedOver
        let quietAt = 0
        const leave = () => {
          if (isCounted) this.openSockets--
          isCounted = false
        }
        const socket = network.openSocket(url, headers, {
          opened: () => {
            if (isDead()) return
            stir()
            this.links++
            events.opened()
          },
          received: text => {
            const arrive = () => {
              if (isDead() || !isCounted) return
              stir()
              events.received(text)
            }
            const now = this.clock.now()
            quietAt = Math.max(quietAt, now) + text.length * this.msPerCharacter
            if (quietAt > now) this.clock.after(quietAt - now, arrive)
            else arrive()
          },
          closed: code => {
            if (isDead()) return
            stir()
            leave()
            events.closed(code)
          },
        })
        return {
          get isOpen() {
            return isDead() || socket.isOpen
          },
          send(text) {
            if (isDead()) return
            stir()
            socket.send(text)
          },
          close() {
            stir()
            leave()
            socket.close()
          },
        }
      },
    }
  }

  /** A message between two ends on one machine takes a few turns of the event loop. */
  async calm(): Promise<void> {
    for (let quietTurns = 0; quietTurns < 12; quietTurns++) {
      if (this.stirred) quietTurns = 0
      this.stirred = false
      await new Promise(resolve => setImmediate(resolve))
    }
  }
}

/** Only the phone's own timers. */
class CountingClock implements Clock {
  waiting = 0
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
  }

  now(): number {
    return this.clock.now()
  }

  after(ms: number, run: () => void): Stop {
    const leave = this.enter()
    const stop = this.clock.after(ms, () => {
      leave()
      run()
    })
    return () => {
      leave()
      stop()
    }
  }

  every(ms: number, run: () => void): Stop {
    const leave = this.enter()
    const stop = this.clock.every(ms, run)
    return () => {
      leave()
      stop()
    }
  }

  private enter(): Stop {
    let waits = true
    this.waiting++
    return () => {
      if (waits) this.waiting--
      waits = false
    }
  }
}
