// Stores the time of the last emergency stop. Messages written before it wait for the user, even after a restart.
import { currentBrowserWindow } from '@/platform/currentBrowserWindow'
import type { Stop } from '@/tarn/clock'
import { UNCONFIRMED_CHOICES } from '@/tarn/perComputerStorage'
import { number } from '@/tarn/shapes/shapes'
import { lastEmergencyStopAt, setLastEmergencyStopAt } from '@/tarn/stopping/lastEmergencyStopAt'
import { computerStores } from './connectionDependencies'

const STORE_KEY = UNCONFIRMED_CHOICES.emergencyStopTime

/** The time of the last emergency stop that the store already contains. Only a later stop has to be stored. */
let lastStoredAt = 0

export function saveEmergencyStopTime(computerId: string): void {
  if (lastEmergencyStopAt() === lastStoredAt) return
  lastStoredAt = lastEmergencyStopAt()
  computerStores.of(computerId).write(STORE_KEY, lastStoredAt)
}

function restore(pressedAt: number): void {
  lastStoredAt = pressedAt
  setLastEmergencyStopAt(pressedAt)
}

/** Call this before queued messages can be sent. A stop that is pressed in another window applies here, too. */
export function syncStoredEmergencyStopTime(computerId: string): Stop {
  const readStored = () => computerStores.of(computerId).read(STORE_KEY, number) ?? 0
  restore(readStored())
  return currentBrowserWindow.onStorageChange(() => {
    if (readStored() > lastEmergencyStopAt()) restore(readStored())
  })
}
