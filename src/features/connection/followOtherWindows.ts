// What another window of the browser did to the pairing holds in this one: who paired there is paired here, and who
// signed out or moved to another computer there keeps nothing of it here. A window that begins anew holds nothing of what
// it showed.
import { otherWindows } from '@/platform/otherWindows'
import type { Stop } from '@/tarn/clock'
import { currentPairingScope, pairingScope } from '@/tarn/pairing/pairingScope'
import type { Connection } from './connection'

export function followOtherWindows(connection: Connection, letGo: Stop): Stop {
  const { value, subscribe, phone } = connection

  const follow = () => {
    const { computer, working, needsSignOutRetry } = value()
    const stored = phone.stored.readDesktop()
    if (!computer) {
      // What a sign-out has left is no new pairing.
      if (stored && !working && !needsSignOutRetry) otherWindows.startAnew()
    } else if (stored && pairingScope(stored) === currentPairingScope()) {
      connection.followSelection()
    } else {
      letGo()
      // What it was about to store is refused from now on.
      if (stored?.fingerprint !== computer.id) phone.forgetComputer(computer.id)
      otherWindows.startAnew()
    }
  }

  const stops = [
    phone.stored.isPerWindow ? () => {} : otherWindows.onStored(follow),
    subscribe(() => {
      const { removed, hasEverOpened } = value()
      if (removed && hasEverOpened) otherWindows.startAnew()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
