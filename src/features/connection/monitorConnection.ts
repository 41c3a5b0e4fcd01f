// Keeps the connection's state up to date while the phone is paired with a computer.
import type { Stop } from '@/tarn/clock'
import type { LinkState } from '@/tarn/link/desktopRpcLink'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { createAppStateWakeupTracker } from './appStateWakeupTracker'
import type { ComputerConnection } from './connection'

const POLL_WHILE_OPEN_MS = 30_000
const POLL_WHILE_OFFLINE_MS = 5000
/**
 * Delay between a change and the refresh of the lists, so that a burst of changes causes a single refresh. Not used in
 * the background, where Android stops timers.
 */
const REFRESH_DELAY_MS = 150
/** Lists that were refreshed within this time aren't refreshed again when the app returns to the foreground. */
const STALE_AFTER_MS = 2000

export function monitorConnection(connection: ComputerConnection, pairing: Pairing): Stop {
  const { computerAdapters, clock, app, onNetworkChange } = connection.dependencies
  const { catalogLoader } = connection
  const { link, live, listListeners } = computerAdapters.adapterFor(pairing)
  let stopped = false

  const onLinkState = (state: LinkState) => {
    connection.updateConnectionStatus({ kind: 'link', state })
    connection.updateState({ incompatible: link.isDesktopAppOutdated })
    if (state === 'unauthorized') {
      // Wait until the link has notified its other listeners, because `clearRemovedPairingData` disposes the link.
      queueMicrotask(() => stopped || connection.clearRemovedPairingData(pairing))
    }
    if (state !== 'open') return
    connection.updateState({ removed: false, error: null })
    catalogLoader.refresh()
  }

  let cancelDelayedRefresh: Stop | null = null
  const refreshNow = () => {
    cancelDelayedRefresh?.()
    cancelDelayedRefresh = null
    catalogLoader.refreshAfterChange()
  }
  const refreshSoon = () => {
    if (app.state() === 'active') cancelDelayedRefresh ??= clock.after(REFRESH_DELAY_MS, refreshNow)
    else refreshNow()
  }

  let cancelNextPoll: Stop | null = null
  const poll = async () => {
    if (app.state() === 'active' && !connection.value().removed) await catalogLoader.refresh()
    if (stopped) return
    cancelNextPoll = clock.after(
      link.currentState === 'open' ? POLL_WHILE_OPEN_MS : POLL_WHILE_OFFLINE_MS,
      poll,
    )
  }

  const wakeupTracker = createAppStateWakeupTracker({
    initialState: app.state(),
    onWakeup: kind => link.wake(kind),
    now: () => clock.now(),
  })
  const onAppState = (state: string) => {
    wakeupTracker.handleAppStateChange(state)
    if (state !== 'active') {
      if (cancelDelayedRefresh) refreshNow()
      return
    }
    const isStale = clock.now() - catalogLoader.lastSuccessAt >= STALE_AFTER_MS
    if (!connection.value().removed && (isStale || link.currentState !== 'open')) catalogLoader.refresh()
  }

  const stops = [
    link.onState(onLinkState),
    live.onShell(refreshSoon),
    listListeners.add(refreshSoon),
    app.onChange(onAppState),
    // Reconnect at once after a network change, because running requests still use the old network. Don't do this
    // before the first connection, because some phones report such a change right after the start.
    onNetworkChange(() => link.wake(link.hasEverOpened ? 'long' : 'short')),
  ]
  onLinkState(link.currentState)
  poll()
  return () => {
    stopped = true
    for (const stop of stops) stop()
    cancelDelayedRefresh?.()
    cancelNextPoll?.()
  }
}
