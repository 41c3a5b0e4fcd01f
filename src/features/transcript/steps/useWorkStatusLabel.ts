// Returns the text that describes the work of a turn. The text changes every second, so only the row that shows it
// should call this hook, not the complete turn.
import { use, useEffect, useState } from 'react'
import { useIsComputerConnectedOrUnknown } from '@/features/connection/useConnection'
import type { TurnHeaderItem, WorkLogItem } from '@/tarn/conversation/conversationTypes'
import { foldLabel } from '@/tarn/words/collapsedWorkTexts'
import { formatLiveStatusLine } from '@/tarn/words/liveStatus'
import { useAppActive } from '@/ui/activity/appActive'
import { AnimationsPaused } from '@/ui/activity/twoFrameAnimation'
import { estimateComputerTime } from '@/ui/time/computerClock'

const TICK_MS = 1000

export function useWorkStatusLabel(item: TurnHeaderItem | WorkLogItem): string {
  const isReachable = useIsComputerConnectedOrUnknown()
  const header = item.type === 'header' && item.live ? item : null
  // The time stops while the agent waits for the user, and while the computer is unreachable.
  const isCounting = header !== null && !header.waitingFor && isReachable
  const now = useTickingTime(isCounting, header && !isReachable ? header.lastEventAt : estimateComputerTime)
  if (header) return formatLiveStatusLine(header, now)
  return item.type === 'header'
    ? foldLabel({ ...item, live: false })
    : foldLabel({ live: item.live, entries: item.phases })
}

/** Returns the current time, updated every second. It stops while `isRunning` is false or the row isn't visible. */
function useTickingTime(isRunning: boolean, start: number | (() => number)): number {
  const isActive = useAppActive()
  const isHidden = use(AnimationsPaused)
  const isTicking = isRunning && isActive && !isHidden
  const [now, setNow] = useState(start)
  useEffect(() => {
    if (!isTicking) return
    const tick = () => setNow(estimateComputerTime())
    tick()
    const timer = setInterval(tick, TICK_MS)
    return () => clearInterval(timer)
  }, [isTicking])
  return now
}
