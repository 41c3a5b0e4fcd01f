// Whether there is something to say about the link, and what. A short loss heals before anyone hears of it.
import { useEffect, useState, useSyncExternalStore } from 'react'
import { outdated, removed, unreachable } from '@/i18n/failures/sentences'
import {
  CONNECTING_AFTER_MS,
  type ConnectionLineState,
  connectionLine,
  NETWORK_OUTAGE_HOLD_MS,
  UNREACHABLE_AFTER_MS,
} from '@/tarn/pairing/connectionLine'
import { useAppActive } from '@/ui/activity/appActive'
import { useConnectionSource } from './useConnection'

const TICK_MS = 500

export function useConnectionLine(): ConnectionLineState {
  const { subscribe, value } = useConnectionSource()
  const readLoss = () => (value().connected ? null : value().lostAt)
  const waitingMs = useTimeSince(useSyncExternalStore(subscribe, readLoss, readLoss))
  const read = () => connectionLine({ ...value(), failed: Boolean(value().error), waitingMs })
  return useSyncExternalStore(subscribe, read, read)
}

/** The computer can't be reached. A short loss, or a link that is only being opened, does not count. */
export function useOffline(): boolean {
  const { subscribe, value } = useConnectionSource()
  // With its lists kept on the phone, a computer that went away causes no error.
  const line = useConnectionLine()
  const isUnreachable = line === 'unreachable' || line === 'incompatible'
  const read = () => {
    const { pairing, connected, error } = value()
    return pairing !== null && !connected && (isUnreachable || Boolean(error))
  }
  return useSyncExternalStore(subscribe, read, read)
}

/** For pages that wait for the computer: why nothing comes. Null while something still may. */
export function useWhyAway(): string | null {
  const line = useConnectionLine()
  if (line === 'removed') return removed()
  if (line === 'incompatible') return outdated()
  return line === 'unreachable' ? unreachable() : null
}

/** Nothing depends on the moments in between. */
const MOMENTS = [UNREACHABLE_AFTER_MS, CONNECTING_AFTER_MS, NETWORK_OUTAGE_HOLD_MS, 0]

/** Stands still behind another app, and once nothing depends on it any more. */
function useTimeSince(lostAt: number | null): number {
  const isActive = useAppActive()
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (lostAt === null || !isActive) return
    const tick = () => {
      const passed = Date.now() - lostAt
      setNow(lostAt + (MOMENTS.find(ms => passed >= ms) ?? 0))
      return passed < UNREACHABLE_AFTER_MS
    }
    if (!tick()) return
    const timer = setInterval(() => {
      if (!tick()) clearInterval(timer)
    }, TICK_MS)
    return () => clearInterval(timer)
  }, [lostAt, isActive])
  return lostAt === null ? 0 : Math.max(0, now - lostAt)
}
