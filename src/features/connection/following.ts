// Follows one paired computer for as long as it is the phone's: its link, what changes on it, and the app's
// coming and going.
import type { Stop } from '@/tarn/clock'
import type { LinkState } from '@/tarn/link/desktopLink'
import type { Pairing } from '@/tarn/pairing/records'
import { createAppStateWakeupTracker } from './appStateWakeup'
import type { Connection } from './connection'

const LOOK_WHILE_OPEN_MS = 30_000
const LOOK_WHILE_AWAY_MS = 5000
/** Lets a burst of changes cost one reading of the lists. */
const AFTER_CHANGE_MS = 150
/** A reading this young needs no repetition when the app comes back. */
const FRESH_MS = 2000

export function followComputer(connection: Connection, pairing: Pairing): Stop {
  const { adapters, clock, app, onNetworkChange } = connection.phone
  const { reads } = connection
  const { link, live, listNews } = adapters.adapterFor(pairing)
  let stopped = false

  const onLink = (state: LinkState) => {
    connection.report({ kind: 'link', state })
    connection.update({ incompatible: link.isOutdated })
    if (state === 'unauthorized') {
      // The link is still telling others.
      queueMicrotask(() => stopped || connection.forgetRemoved(pairing))
    }
    if (state !== 'open') return
    connection.update({ removed: false })
    reads.refresh()
  }

  let stopReadSoon: Stop | null = null
  const readSoon = () => {
    stopReadSoon ??= clock.after(AFTER_CHANGE_MS, () => {
      stopReadSoon = null
      reads.readAnew()
    })
  }

  let stopLook: Stop | null = null
  const look = async () => {
    if (app.state() === 'active' && !connection.value().removed) await reads.refresh()
    if (stopped) return
    stopLook = clock.after(link.currentState === 'open' ? LOOK_WHILE_OPEN_MS : LOOK_WHILE_AWAY_MS, look)
  }

  const absence = createAppStateWakeupTracker({
    initialState: app.state(),
    onWakeup: kind => link.wake(kind),
    now: () => clock.now(),
  })
  const onApp = (state: string) => {
    absence.handleAppStateChange(state)
    if (state !== 'active') return
    const old = clock.now() - reads.lastGoodAt >= FRESH_MS
    if (!connection.value().removed && (old || link.currentState !== 'open')) reads.refresh()
  }

  const stops = [
    link.onState(onLink),
    live.onShell(readSoon),
    listNews.add(readSoon),
    app.onChange(onApp),
    // What is under way goes over the old network, except at the start: some phones then tell the one they have.
    onNetworkChange(() => link.wake(link.hasEverOpened ? 'long' : 'short')),
  ]
  onLink(link.currentState)
  look()
  return () => {
    stopped = true
    for (const stop of stops) stop()
    stopReadSoon?.()
    stopLook?.()
  }
}
