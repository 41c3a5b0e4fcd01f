// Compares the phone's live state with the desktop's own records, over a real link that breaks in between.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { systemClock } from '../clock'
import { TarnLink } from '../link/TarnLink'
import { parsePairingLink } from '../pairing/pairingLink'
import { redeemPairingLink } from '../pairing/redeemPairingLink'
import { structuralEqual } from '../structuralEqual'
import { nodeNetwork } from '../testing/nodeNetwork'
import { TarnLive } from './liveDesktopState'

let desktop: DemoDesktop
let link: TarnLink
let live: TarnLive

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  const network = nodeNetwork(systemClock)
  const code = parsePairingLink(await desktop.newPairingLink())
  link = new TarnLink(network, await redeemPairingLink(network, code, 'Test'))
  live = new TarnLive(link)
  // The tests take the first entry of `live.threads` without checking that there is one, so the
  // lists have to be there before any test starts.
  await live.whenShellReady()
})

afterAll(async () => {
  // Takes things down in the reverse order of `beforeAll`, so nothing outlives what it was built
  // on.
  live.dispose()
  link.dispose()
  await desktop.close()
})

/** Checks the condition after every change instead of polling. */
function until(subscribe: (onChange: () => void) => () => void, condition: () => boolean): Promise<void> {
  return new Promise(resolve => {
    const check = () => {
      if (!condition()) return
      stop()
      resolve()
    }
    // Subscribing comes before the first check, so no change can slip between the two. `subscribe`
    // must not call back at once while the condition holds, because `stop` has no value until it
    // returns.
    const stop = subscribe(check)
    check()
  })
}

test.each([
  ['run the tests', 'holds'],
  ['run the tests', 'breaks'],
  ['everything', 'holds'],
  ['long run', 'breaks'],
])(
  'a turn started with %j is the same on the phone and on the desktop if the link %s',
  async (prompt, fate) => {
    const { id } = [...live.threads.values()][0]!
    await live.thread(id)
    // Each `until` drops its own listener when it is done. This one stays, so the thread is
    // watched throughout the turn.
    const stop = live.watch(id, () => {})
    const { modelSelection } = live.threads.get(id)!
    await link.request('orchestration.dispatchCommand', {
      type: 'thread.turn.start',
      commandId: crypto.randomUUID(),
      createdAt: new Date().toISOString(),
      threadId: id,
      message: { messageId: crypto.randomUUID(), role: 'user', text: prompt, attachments: [] },
      modelSelection,
      runtimeMode: 'full-access',
      interactionMode: 'default',
    })
    // Counted once the command is answered. With 3 activities here, the wait below ends at the
    // 4th, so a link that breaks does so after part of the turn has arrived.
    const grown = live.cached(id)?.activities?.length ?? 0
    await until(
      onChange => live.watch(id, onChange),
      () => (live.cached(id)?.activities?.length ?? 0) > grown,
    )
    if (fate === 'breaks') await desktop.dropConnections()
    await desktop.untilIdle(id)
    // The round trip through JSON drops fields that are undefined, which a copy received over the
    // link can't contain either.
    const desktopThread = JSON.parse(JSON.stringify(await desktop.thread(id)))
    await until(
      onChange => live.watch(id, onChange),
      () => structuralEqual(live.cached(id), desktopThread),
    )
    expect(live.cached(id)).toEqual(desktopThread)
    stop()
  },
)

test('shows changes that were made on another device', async () => {
  const { id } = [...live.threads.values()][0]!
  await live.pinThread(id, true, crypto.randomUUID())
  // Checked without `until`: the pin has to show as soon as `pinThread` resolves.
  expect(live.pinnedThreadIds.has(id)).toBe(true)
  // Goes to the desktop directly instead of through `link`, so the phone gets no response to learn
  // the title from.
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.meta.update',
    commandId: crypto.randomUUID(),
    createdAt: new Date().toISOString(),
    threadId: id,
    title: 'Renamed elsewhere',
  })
  await until(
    onChange => live.onShell(onChange),
    () => live.threads.get(id)?.title === 'Renamed elsewhere',
  )
})
