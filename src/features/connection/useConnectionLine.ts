// Whether there is something to say about the link, and what. A short loss heals before anyone hears of it.
import { useEffect, useState, useSyncExternalStore } from 'react'
import { t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import {
  CONNECTING_AFTER_MS,
  type ConnectionLineState,
  connectionLine,
  NETWORK_OUTAGE_HOLD_MS,
  UNREACHABLE_AFTER_MS,
} from '@/tarn/pairing/connectionLine'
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

/** The computer can't be reached. A short loss, or a link that is only being opened, does not count. */
export function useOffline(): boolean {
  const { subscribe, value } = useConnectionStore()
  // With its lists kept on the phone, a computer that went away causes no error.
  const line = useConnectionLine()
  const isUnreachable = line === 'unreachable' || line === 'incompatible'
  const read = () => {
    const { pairing, connected, error } = value()
    return pairing !== null && !connected && (isUnreachable || Boolean(error))
  }
  return useSyncExternalStore(subscribe, read, read)
}

/** The computer is out of reach for longer than a moment: each page says so, and nothing comes any more. */
export function isComputerUnavailable(
  line: ConnectionLineState,
): line is Extract<ConnectionLineState, 'removed' | 'incompatible' | 'unreachable'> {
  return line === 'removed' || line === 'incompatible' || line === 'unreachable'
}

/**
 * For what has nothing saved to show while the computer is out of reach, in place of its content. Null while something
 * may still come. Why it is out of reach stands under the header of every page.
 */
export function useNotSavedOnPhoneReason(): string | null {
  const line = useConnectionLine()
  if (!isComputerUnavailable(line)) return null
  if (line === 'removed') return t('Pair this phone again to see this.')
  return t('This isn’t available offline yet. It will load when your computer is back online.')
}

/**
 * Why something of the computer isn't shown, or isn't fresh: what the reading failed with, in the user's words. Whatever
 * is `hasData` stays as it is while the computer is away, and what isn't is never shown as empty. Null while it may come.
 */
export function useMissingContentReason(hasData: boolean, failure: unknown): string | null {
  const connected = useIsComputerConnected()
  const notSavedReason = useNotSavedOnPhoneReason()
  if (!connected) return hasData ? null : notSavedReason
  return failure === null || failure === undefined ? null : detailedFailure(failure)
}

/** Nothing depends on the moments in between. */
const THRESHOLDS_MS = [UNREACHABLE_AFTER_MS, CONNECTING_AFTER_MS, NETWORK_OUTAGE_HOLD_MS, 0]

/** Stands still behind another app, and once nothing depends on it any more. */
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
