// Somebody operates the computer and an agent's browser while the link breaks, crawls and falls silent. Nothing that he
// does is carried out later than two seconds, unless the phone has said so.
import { randomUUID } from 'node:crypto'
import { afterEach, expect, test } from 'vitest'
import { canSendSocketHeaders, openSocket } from '@/platform/socket'
import { INPUT_FRESHNESS_MAX_MS } from '@/tarn/remote/control/inputEvents'
import type { RemoteMode } from '@/tarn/remote/session/remoteView'
import { plain, seed, startStorm } from '../../sessions/testing/storm'
import { newRemoteSession } from './newRemoteSession'

const EVENTS = 300

let end = async () => {}
afterEach(() => end())

test.each<RemoteMode>(['desktop', 'browser'])(
  `no tap on the %s is done late unsaid (seed ${seed})`,
  async mode => {
    const { random, below, oneOf, clock, desktop, pairedPhone } = await startStorm({ plain })
    const phone = await pairedPhone()
    end = async () => {
      phone.close()
      await desktop.close()
    }
    const [sample] = await desktop.threads()
    const threadId = randomUUID()
    const command = (type: string, fields: object) =>
      desktop.ask('orchestration.dispatchCommand', { type, commandId: randomUUID(), threadId, ...fields })
    const { projectId, modelSelection } = sample!
    await command('thread.create', { projectId, title: 'Ferries', modelSelection })
    const message = { messageId: randomUUID(), role: 'user', text: 'Look for ferries', attachments: [] }
    await command('thread.turn.start', { message })
    await clock.advance(3000)

    const { http, app, adapters } = phone.connection.phone
    const session = newRemoteSession(phone.connection, phone.now.pairing, mode, threadId, {
      network: {
        clock,
        http,
        openSocket: phone.run.openSocket(openSocket),
        canSendSocketHeaders,
        clientBuild: '1',
      },
      app,
      adapterFor: pairing => adapters.adapterFor(pairing),
      clipboard: { canRead: () => false, readText: async () => '', writeText: async () => {} },
    })
    const leave = session.start()
    /** When each place was touched, and when the phone said that something may come late. */
    const touched = new Map<number, number>()
    const warnings: number[] = []
    session.subscribe(() => {
      if (session.snapshot().mayComeLate) warnings.push(clock.now())
    })
    await clock.advance(2000)

    const tap = () => {
      const { remoteSize, canInteract } = session.snapshot()
      const x = 20 + touched.size
      const y = 20
      const point = { x, y, normX: x / remoteSize.width, normY: y / remoteSize.height, inside: true }
      if (canInteract) touched.set(x, clock.now())
      session.canvasHandlers.onClick({ point, button: 'left', sentAtMs: clock.now() })
    }
    const events = [
      ...Array<() => void>(16).fill(tap),
      ...Array<() => void>(9).fill(() => void session.takeOver()),
      () => session.handBack(),
      () => desktop.dropEveryLink(),
      function silence() {
        void desktop.stall()
        clock.after(below(6000), () => void desktop.resume())
      },
      function crawl() {
        const ms = below(4000)
        void desktop.misbehave(null, { kind: 'late', ms }, 5)
      },
      function pocket() {
        phone.show('background')
        clock.after(below(5000), () => phone.show('active'))
      },
    ]
    for (let event = 0; event < EVENTS; event++) {
      await oneOf(events)()
      await clock.advance(below(random() < 0.1 ? 5000 : 500))
    }
    await desktop.behave()
    await clock.advance(60_000)
    leave()

    const received =
      mode === 'desktop'
        ? await desktop.received('computer.input.click')
        : (await desktop.received('serverBrowser.mouse')).filter(({ payload }) => payload.action === 'down')
    const done = received.filter(({ outcome }) => outcome === 'answered')
    const unsaid = done.filter(({ payload, at }) => {
      const touchedAt = touched.get(Number(payload.x)) ?? Number.NaN
      const isLate = !(at - touchedAt <= INPUT_FRESHNESS_MAX_MS)
      return isLate && !warnings.some(time => time >= touchedAt && time <= at)
    })
    expect(unsaid).toEqual([])
    expect(done.length).toBeGreaterThan(5)
  },
  120_000,
)
