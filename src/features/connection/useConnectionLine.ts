// Whether there is something to say about the link, and what. A short loss heals before anyone hears of it.
import { useEffect, useState } from 'react'
import { removed, unreachable } from '@/i18n/failures/sentences'
import { type ConnectionLineState, connectionLine, UNREACHABLE_AFTER_MS } from '@/tarn/pairing/connectionLine'
import { useAppActive } from '@/ui/activity/appActive'
import { useConnection } from './useConnection'

const TICK_MS = 500

export function useConnectionLine(): ConnectionLineState {
  const { computer, connected, lostAt, hasEverOpened, error, removed, incompatible } = useConnection()
  const waitingMs = useTimeSince(connected ? null : lostAt)
  return connectionLine({
    computer,
    connected,
    failed: Boolean(error),
    removed,
    incompatible,
    hasEverOpened,
    waitingMs,
  })
}

/** For pages that wait for the computer: why nothing comes. Null while something still may. */
export function useWhyAway(): string | null {
  const line = useConnectionLine()
  if (line === 'removed') return removed()
  return line === 'unreachable' ? unreachable() : null
}

/** Stands still behind another app, and once nothing depends on it any more. */
function useTimeSince(lostAt: number | null): number {
  const isActive = useAppActive()
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (lostAt === null || !isActive) return
    const tick = () => {
      const time = Date.now()
      setNow(time)
      return time - lostAt < UNREACHABLE_AFTER_MS
    }
    if (!tick()) return
    const timer = setInterval(() => {
      if (!tick()) clearInterval(timer)
    }, TICK_MS)
    return () => clearInterval(timer)
  }, [lostAt, isActive])
  return lostAt === null ? 0 : Math.max(0, now - lostAt)
}
