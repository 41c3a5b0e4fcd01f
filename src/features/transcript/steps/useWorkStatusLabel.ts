// What a turn says of its work. Only the row that asks is drawn again each second, never the turn.
import { use, useEffect, useState } from 'react'
import { useIsComputerReachable } from '@/features/connection/useConnection'
import type { TurnHeaderItem, WorkLogItem } from '@/tarn/conversation/types'
import { foldLabel } from '@/tarn/words/collapsedWorkTexts'
import { formatLiveStatusLine } from '@/tarn/words/liveStatus'
import { AnimationsPaused } from '@/ui/activity/animationFrameToggle'
import { useAppActive } from '@/ui/activity/appActive'
import { computerNow } from '@/ui/time/computerClock'

const TICK_MS = 1000

export function useWorkStatusLabel(item: TurnHeaderItem | WorkLogItem): string {
  const isReachable = useIsComputerReachable()
  const header = item.type === 'header' && item.live ? item : null
  // Nothing counts while the user is asked something, nor what the computer no longer tells of.
  const isCounting = header !== null && !header.waitingFor && isReachable
  const now = useTickingTime(isCounting, header && !isReachable ? header.lastEventAt : computerNow)
  if (header) return formatLiveStatusLine(header, now)
  return item.type === 'header'
    ? foldLabel({ ...item, live: false })
    : foldLabel({ live: item.live, entries: item.phases })
}

/** The time, once a second while it runs and can be seen; at once when it runs again. */
function useTickingTime(isRunning: boolean, start: number | (() => number)): number {
  const isActive = useAppActive()
  const isHidden = use(AnimationsPaused)
  const ticks = isRunning && isActive && !isHidden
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
