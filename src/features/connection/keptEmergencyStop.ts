// What was written before an emergency stop goes on waiting for the user also when the app is opened again.
import { otherWindows } from '@/platform/otherWindows'
import type { Stop } from '@/tarn/clock'
import { number } from '@/tarn/shapes/shapes'
import { lastEmergencyStop, recallEmergencyStop } from '@/tarn/stopping/lastStop'
import { computerMemory } from './thisPhone'

const NAME = 'emergencyStop'

export const keepEmergencyStop = (computerId: string): void =>
  computerMemory.of(computerId).keep(NAME, lastEmergencyStop())

/** Comes before anything that waits can leave. One that is pressed in another window holds here, too. */
export function followKeptEmergencyStop(computerId: string): Stop {
  const kept = () => computerMemory.of(computerId).read(NAME, number) ?? 0
  recallEmergencyStop(kept())
  return otherWindows.onStored(() => recallEmergencyStop(Math.max(kept(), lastEmergencyStop())))
}
