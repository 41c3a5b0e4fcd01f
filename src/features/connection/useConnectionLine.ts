// Hooks that return what to tell the user about a problem with the connection. Short outages aren't mentioned.
import { useEffect, useState, useSyncExternalStore } from 'react'
import { t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import {
  CONNECTING_AFTER_MS,
  type ConnectionLineState,
  connectionLine,
  NETWORK_OUTAGE_HOLD_MS,
  UNREACHABLE_AFTER_MS,
} from '@/tarn/pairing/connectionStatus'
import { useAppActive } from '@/ui/activity/appActive'
import { useConnectionStore, useIsComputerConnected } from './useConnection'

const TIMER_INTERVAL_MS = 500

export function useConnectionLine(): ConnectionLineState {
  const { subscribe, value } = useConnectionStore()
  const readLostAt = () => (value().connected ? null : value().lostAt)
  const waitingMs = useOutageDuration(useSyncExternalStore(subscribe, readLostAt, readLostAt))
  const read = () => connectionLine({ ...value(), failed: Boolean(value().error), waitingMs })
  return useSyncExternalStore(subscribe, read, read)
}

/** Whether the computer can't be reached. Short outages don't count, nor does a link that is just being opened. */
export function useOffline(): boolean {
  const { subscribe, value } = useConnectionStore()
  // `error` alone isn't enough: if the lists are saved on the phone, an unreachable computer causes no error.
  const line = useConnectionLine()
  const isUnreachable = line === 'unreachable' || line === 'incompatible'
  const read = () => {
    const { pairing, connected, error } = value()
    return pairing !== null && !connected && (isUnreachable || Boolean(error))
  }
  return useSyncExternalStore(subscribe, read, read)
}

/** The computer has been unavailable for more than a moment. Every page says so, and no new data arrives. */
export function isComputerUnavailable(
  line: ConnectionLineState,
): line is Extract<ConnectionLineState, 'removed' | 'incompatible' | 'unreachable'> {
  return line === 'removed' || line === 'incompatible' || line === 'unreachable'
}

/**
 * Returns a message for content that isn't saved on this phone while the computer is unavailable. Null while the
 * content may still arrive.
 */
export function useNotAvailableOfflineMessage(): string | null {
  const line = useConnectionLine()
  if (!isComputerUnavailable(line)) return null
  if (line === 'removed') return t('Pair this phone again to see this.')
  return t('This isn’t available offline yet. It will load when your computer is back online.')
}

/**
 * Returns a message that says why data from the computer is missing or out of date. Null while the data may still
 * arrive, and during an outage if `hasData` is true.
 */
export function useMissingContentReason(hasData: boolean, failure: unknown): string | null {
  const connected = useIsComputerConnected()
  const offlineMessage = useNotAvailableOfflineMessage()
  if (!connected) return hasData ? null : offlineMessage
  return failure === null || failure === undefined ? null : detailedFailure(failure)
}

/** Outage durations at which the message changes, longest first. */
const THRESHOLDS_MS = [UNREACHABLE_AFTER_MS, CONNECTING_AFTER_MS, NETWORK_OUTAGE_HOLD_MS, 0]

/**
 * Time since the link was lost, rounded down to one of `THRESHOLDS_MS`. Not updated while the app is in the background,
 * or once the computer counts as unreachable.
 */
function useOutageDuration(lostAt: number | null): number {
  const isActive = useAppActive()
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (lostAt === null || !isActive) return
    const tick = () => {
      const passed = Date.now() - lostAt
      setNow(lostAt + (THRESHOLDS_MS.find(ms => passed >= ms) ?? 0))
      return passed < UNREACHABLE_AFTER_MS
    }
    if (!tick()) return
    const timer = setInterval(() => {
      if (!tick()) clearInterval(timer)
    }, TIMER_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [lostAt, isActive])
  return lostAt === null ? 0 : Math.max(0, now - lostAt)
}
