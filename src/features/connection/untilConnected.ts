// For what can only be settled with the computer, and is worth a moment of waiting for it.
import { systemClock } from '@/tarn/clock'
import type { ConnectionSource } from './useConnection'

const PATIENCE_MS = 60_000

/** Resolves once the link is open, or when that takes too long. */
export function untilConnected({ subscribe, value }: ConnectionSource, clock = systemClock): Promise<void> {
  return new Promise(resolve => {
    const end = () => {
      for (const stop of stops) stop()
      resolve()
    }
    const look = () => value().connected && end()
    const stops = [subscribe(look), clock.after(PATIENCE_MS, end)]
    look()
  })
}
