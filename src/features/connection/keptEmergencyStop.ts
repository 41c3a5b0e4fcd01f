// What was written before an emergency stop goes on waiting for the user also when the app is opened again.
import { otherWindows } from '@/platform/otherWindows'
import type { Stop } from '@/tarn/clock'
import { number } from '@/tarn/shapes/shapes'
import { lastEmergencyStop, recallEmergencyStop } from '@/tarn/stopping/lastStop'
import { computerMemory } from './thisPhone'

const NAME = 'emergencyStop'

/** The last one that was read or kept here: only one that was pressed since is news. */
let known = 0

export function keepEmergencyStop(computerId: string): void {
  if (lastEmergencyStop() === known) return
  known = lastEmergencyStop()
  computerMemory.of(computerId).keep(NAME, known)
}

function recall(pressedAt: number): void {
  known = pressedAt
  recallEmergencyStop(pressedAt)
}

/** Comes before anything that waits can leave. One that is pressed in another window holds here, too. */
export function followKeptEmergencyStop(computerId: string): Stop {
  const kept = () => computerMemory.of(computerId).read(NAME, number) ?? 0
  recall(kept())
  return otherWindows.onStored(() => {
    if (kept() > lastEmergencyStop()) recall(kept())
  })
}
