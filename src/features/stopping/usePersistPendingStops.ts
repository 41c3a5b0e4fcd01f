// A stop outlives the app: one that the computer hasn't confirmed is pressed again at the next start. It ends the work
// that was meant, and none that began since.
import { useEffect, useRef } from 'react'
import { EMERGENCY_STOP_KEY, type StopRequestStatus } from '@/tarn/adapter/pendingStops'
import { flag, list, number, or, record, text } from '@/tarn/shapes/shapes'
import { stopEverything } from '@/tarn/stopping/stopEverything'
import { adapterFor, computerStores } from '../connection/phoneServices'
import { saveEmergencyStopTime } from '../connection/storedEmergencyStopTime'
import { useConnection } from '../connection/useConnection'

const storedStopsShape = list(record({ key: text, pressedAt: number, isAnswered: or(flag, false) }))
const STORE_NAME = 'stops'
/** Nobody waits for an older one. */
const MAX_AGE_MS = 12 * 3_600_000

export function usePersistPendingStopRequests(stopRequests: ReadonlyMap<string, StopRequestStatus>): void {
  const { pairing, command } = useConnection()
  /** The keys of those that this window keeps. Null until the app has looked what an earlier run left. */
  const ownKeys = useRef<ReadonlySet<string> | null>(null)
  useEffect(() => {
    if (!pairing) return
    const computerStore = computerStores.of(pairing.desktop.fingerprint)
    const stored = (computerStore.read(STORE_NAME, storedStopsShape) ?? []).filter(
      ({ pressedAt }) => Math.abs(Date.now() - pressedAt) <= MAX_AGE_MS,
    )
    if (!ownKeys.current) {
      ownKeys.current = new Set(stored.map(({ key }) => key))
      for (const { key, pressedAt, isAnswered } of stored) {
        const [, kind, id = ''] = /^(\w+):(.*)$/.exec(key) ?? []
        if (stopRequests.has(key)) continue
        if (key === EMERGENCY_STOP_KEY) void stopEverything(adapterFor(pairing), { pressedAt, isAnswered })
        else if (kind === 'chat') void command('session.cancel', { conversationId: id, pressedAt })
        else if (kind === 'room') void command('tarnbot.room.cancel', { roomId: id, pressedAt })
        else if (kind === 'run') void command('automations.cancelRun', { runId: id })
      }
      return
    }
    // Also one that is confirmed.
    saveEmergencyStopTime(pairing.desktop.fingerprint)
    const before = ownKeys.current
    ownKeys.current = new Set(stopRequests.keys())
    const stopsOfOtherWindows = stored.filter(({ key }) => !before.has(key) && !stopRequests.has(key))
    const ownStops = [...stopRequests].map(([key, { pressedAt, left }]) => ({
      key,
      pressedAt,
      isAnswered: left?.control === false,
    }))
    computerStore.write(STORE_NAME, [...stopsOfOtherWindows, ...ownStops])
  }, [stopRequests, pairing, command])
}
