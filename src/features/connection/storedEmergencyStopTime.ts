// What was written before an emergency stop goes on waiting for the user also when the app is opened again.
import { browserWindowSync } from '@/platform/otherBrowserWindows'
import type { Stop } from '@/tarn/clock'
import { number } from '@/tarn/shapes/shapes'
import { lastEmergencyStopAt, setLastEmergencyStopAt } from '@/tarn/stopping/lastEmergencyStopAt'
import { computerStores } from './phoneServices'

const NAME = 'emergencyStop'

/** The last one that was read or kept here: only one that was pressed since is news. */
let lastKnownAt = 0

export function saveEmergencyStopTime(computerId: string): void {
  if (lastEmergencyStopAt() === lastKnownAt) return
  lastKnownAt = lastEmergencyStopAt()
  computerStores.of(computerId).write(NAME, lastKnownAt)
}

function restore(pressedAt: number): void {
  lastKnownAt = pressedAt
  setLastEmergencyStopAt(pressedAt)
}

/** Comes before anything that waits can leave. One that is pressed in another window holds here, too. */
export function syncEmergencyStopTime(computerId: string): Stop {
  const readStored = () => computerStores.of(computerId).read(NAME, number) ?? 0
  restore(readStored())
  return browserWindowSync.onStorageChange(() => {
    if (readStored() > lastEmergencyStopAt()) restore(readStored())
  })
}
