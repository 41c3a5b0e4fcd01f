// Browser windows share one pairing. If another window changes it, this window reloads, so that it shows nothing from
// the old computer.
import { currentBrowserWindow } from '@/platform/currentBrowserWindow'
import type { Stop } from '@/tarn/clock'
import { currentPairingScope, pairingScope } from '@/tarn/pairing/pairingStorageScope'
import type { ComputerConnection } from './connection'

export function syncPairingWithOtherWindows(connection: ComputerConnection, stopConnection: Stop): Stop {
  const { value, subscribe, dependencies } = connection

  const syncPairing = () => {
    const { computer, working, needsSignOutRetry } = value()
    const stored = dependencies.pairingStore.readComputerRecord()
    if (!computer) {
      // This window isn't paired, but a pairing is stored: another window has paired. A record that remains from a
      // sign-out doesn't count.
      if (stored && !working && !needsSignOutRetry) currentBrowserWindow.resetWindow()
    } else if (stored && pairingScope(stored) === currentPairingScope()) {
      connection.syncHiddenItemsAcrossWindows()
    } else {
      stopConnection()
      // Delete the data of the old computer, and reject data that this window was still about to store for it.
      // Without a stored pairing, the user has signed out.
      if (stored?.fingerprint !== computer.id) dependencies.forgetComputer(computer.id, stored !== null)
      currentBrowserWindow.resetWindow()
    }
  }

  const stops = [
    dependencies.pairingStore.isPairingStoredPerWindow
      ? () => {}
      : currentBrowserWindow.onStorageChange(syncPairing),
    subscribe(() => {
      // If the computer removes the phone during use, reload the window, so that it keeps nothing in memory. After the
      // reload, `hasEverOpened` is false, so this doesn't repeat.
      const { removed, hasEverOpened } = value()
      if (removed && hasEverOpened) currentBrowserWindow.resetWindow()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
