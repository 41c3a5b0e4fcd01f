// What a working turn says of itself. Only the row that asks is drawn again each second, never the turn.
import { use, useEffect, useState } from 'react'
import { useWithinReach } from '@/features/connection/useConnection'
import { computerNow } from '@/features/sessions/computerClock'
import type { LiveHeaderItem, WorkItem } from '@/tarn/conversation/types'
import { formatLiveStatusLine } from '@/tarn/words/liveStatus'
import { foldLabel } from '@/tarn/words/workFold'
import { useAppActive } from '@/ui/activity/appActive'
import { AnimationsPaused } from '@/ui/activity/frameToggle'

const TICK_MS = 1000

export function useStatusLabel(item: LiveHeaderItem | WorkItem): string {
  const isHeard = useWithinReach()
  // Nothing counts while the user is asked something, nor what the computer no longer tells of.
  const counts = item.type === 'header' && !item.waitingFor && isHeard
  const now = useSeconds(counts, item.type === 'header' && !isHeard ? item.lastEventAt : computerNow)
  if (item.type === 'header') return formatLiveStatusLine(item, now)
  return foldLabel({ live: true, entries: item.phases })
}

/** The time, once a second while it runs and can be seen; at once when it runs again. */
function useSeconds(runs: boolean, start: number | (() => number)): number {
  const isActive = useAppActive()
  const isHidden = use(AnimationsPaused)
  const ticks = runs && isActive && !isHidden
  const [now, setNow] = useState(start)
  useEffect(() => {
    if (!ticks) return
    const tick = () => setNow(computerNow())
    tick()
    const timer = setInterval(tick, TICK_MS)
    return () => clearInterval(timer)
  }, [ticks])
  return now
}
