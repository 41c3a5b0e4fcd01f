// When a browser's window has to forget: another one signed out or moved to another computer, or the computer removed
// this device. A window that begins anew holds nothing of what it showed.
import { otherWindows } from '@/platform/otherWindows'
import type { Stop } from '@/tarn/clock'
import type { Connection } from './connection'

export function forgetInTime({ value, subscribe, phone }: Connection, letGo: Stop): Stop {
  const stops = [
    otherWindows.onStored(() => {
      const { computer } = value()
      if (!computer || phone.stored.readDesktop()?.fingerprint === computer.id) return
      letGo()
      // What it was about to store is refused from now on.
      phone.forgetComputer(computer.id)
      otherWindows.startAnew()
    }),
    subscribe(() => {
      const { removed, hasEverOpened } = value()
      if (removed && hasEverOpened) otherWindows.startAnew()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}
