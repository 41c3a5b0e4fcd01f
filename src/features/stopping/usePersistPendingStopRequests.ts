// Stores the user's requests to stop agents until the computer has confirmed them, and sends them again when the app is
// next opened or paired again. Work that was requested more than a minute after the stop continues. If the computer had
// already responded to an emergency stop, newer work continues, too.
import { useEffect, useRef } from 'react'
import { EMERGENCY_STOP_KEY, type StopRequestStatus } from '@/tarn/adapter/pendingStops'
import { UNCONFIRMED_CHOICES } from '@/tarn/perComputerStorage'
import { flag, list, number, or, record, text } from '@/tarn/shapes/shapes'
import { stopEverything } from '@/tarn/stopping/stopEverything'
import { adapterFor, computerStores } from '../connection/connectionDependencies'
import { saveEmergencyStopTime } from '../connection/storedEmergencyStopTime'
import { useConnection } from '../connection/useConnection'

const storedStopsShape = list(record({ key: text, pressedAt: number, isAnswered: or(flag, false) }))
const STORE_NAME = UNCONFIRMED_CHOICES.stopRequests
/** Older stops are dropped, because nobody is waiting for them any more. */
const MAX_AGE_MS = 12 * 3_600_000

export function usePersistPendingStopRequests(stopRequests: ReadonlyMap<string, StopRequestStatus>): void {
  const { pairing, command } = useConnection()
  /** Keys of the stops that this window has stored. Null until the stops from the previous run have been read. */
  const ownKeys = useRef<ReadonlySet<string> | null>(null)
  useEffect(() => {
    if (!pairing) return
    const computerStore = computerStores.of(pairing.desktop.fingerprint)
    const stored = (computerStore.read(STORE_NAME, storedStopsShape) ?? []).filter(
      ({ pressedAt }) => Math.abs(Date.now() - pressedAt) <= MAX_AGE_MS,
    )
    // Store the time of an emergency stop even if the stop is already confirmed.
    saveEmergencyStopTime(pairing.desktop.fingerprint)
    /** Stops from the previous run or from other windows. */
    const otherStops = stored.filter(({ key }) => !ownKeys.current?.has(key) && !stopRequests.has(key))
    const ownStops = [...stopRequests].map(([key, { pressedAt, left }]) => ({
      key,
      pressedAt,
      // After the computer has responded to an emergency stop, agents no longer control its screen. Without a
      // connection, only the stored value tells whether it had responded before the restart.
      isAnswered: left
        ? !left.control
        : stored.some(each => each.key === key && each.pressedAt === pressedAt && each.isAnswered),
    }))
    computerStore.write(STORE_NAME, [...otherStops, ...ownStops])
    const stopsToSendAgain = ownKeys.current ? [] : otherStops
    ownKeys.current = new Set([...stopRequests.keys(), ...stopsToSendAgain.map(({ key }) => key)])
    for (const { key, pressedAt, isAnswered } of stopsToSendAgain) {
      const [, kind, id = ''] = /^(\w+):(.*)$/.exec(key) ?? []
      if (key === EMERGENCY_STOP_KEY) void stopEverything(adapterFor(pairing), { pressedAt, isAnswered })
      else if (kind === 'chat') void command('session.cancel', { conversationId: id, pressedAt })
      else if (kind === 'room') void command('tarnbot.room.cancel', { roomId: id, pressedAt })
      else if (kind === 'run') void command('automations.cancelRun', { runId: id })
    }
  }, [stopRequests, pairing, command])
}
