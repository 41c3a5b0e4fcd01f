// What another window of the browser did to the pairing holds in this one: who paired there is paired here, and who
// signed out or moved to another computer there keeps nothing of it here. A window that begins anew holds nothing of what
// it showed.
import { browserWindowSync } from '@/platform/otherBrowserWindows'
import type { Stop } from '@/tarn/clock'
import { currentPairingScope, pairingScope } from '@/tarn/pairing/pairingScope'
import type { ComputerConnection } from './connection'

export function syncWithOtherWindows(connection: ComputerConnection, stopConnection: Stop): Stop {
  const { value, subscribe, services } = connection

  const syncPairing = () => {
    const { computer, working, needsSignOutRetry } = value()
    const stored = services.pairingStore.readDesktop()
    if (!computer) {
      // What a sign-out has left is no new pairing.
      if (stored && !working && !needsSignOutRetry) browserWindowSync.resetWindow()
    } else if (stored && pairingScope(stored) === currentPairingScope()) {
      connection.reloadHiddenItems()
    } else {
      stopConnection()
      // What it was about to store is refused from now on.
      if (stored?.fingerprint !== computer.id) services.forgetComputer(computer.id)
      browserWindowSync.resetWindow()
    }
  }

  const stops = [
    services.pairingStore.isPairingPerWindow ? () => {} : browserWindowSync.onStorageChange(syncPairing),
    subscribe(() => {
      const { removed, hasEverOpened } = value()
      if (removed && hasEverOpened) browserWindowSync.resetWindow()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
