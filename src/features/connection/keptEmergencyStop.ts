// What was written before an emergency stop goes on waiting for the user also when the app is opened again.
import { number } from '@/tarn/shapes/shapes'
import { lastEmergencyStop, recallEmergencyStop } from '@/tarn/stopping/stopEverything'
import { computerMemory } from './thisPhone'

const NAME = 'emergencyStop'

export const keepEmergencyStop = (computerId: string): void =>
  computerMemory.of(computerId).keep(NAME, lastEmergencyStop())

/** Comes before anything that waits can leave. */
export const recallKeptEmergencyStop = (computerId: string): void =>
  recallEmergencyStop(computerMemory.of(computerId).read(NAME, number) ?? 0)
