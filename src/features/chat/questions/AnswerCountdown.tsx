// Shown with a question that the agent stops waiting for after some time. Counts down the last minute, and until then
// says only that the question is optional.
import { useEffect, useState } from 'react'
import { useT } from '@/i18n'
import { AppText } from '@/ui/text/AppText'
import { tabularNums } from '@/ui/theme/theme'
import { estimateComputerTime } from '@/ui/time/computerClock'

const COUNTDOWN_MS = 60_000

/** `until` is a time of the computer's clock, in milliseconds. */
export function AnswerCountdown({ until }: { until: number }) {
  const t = useT()
  const remainingMs = until - useComputerTimeUntil(until)
  return (
    <AppText variant="caption" tone="inkSecondary" style={tabularNums}>
      {remainingMs > COUNTDOWN_MS
        ? t('Optional question')
        : t('Continues without an answer in {seconds}s', {
            seconds: Math.max(0, Math.ceil(remainingMs / 1000)),
          })}
    </AppText>
  )
}

/** Returns the computer's current time, updated every second until `end`. */
function useComputerTimeUntil(end: number): number {
  const [now, setNow] = useState(() => estimateComputerTime())
  useEffect(() => {
    if (estimateComputerTime() >= end) return
    const timer = setInterval(() => {
      const time = estimateComputerTime()
      setNow(time)
      if (time >= end) clearInterval(timer)
    }, 1000)
    return () => clearInterval(timer)
  }, [end])
  return now
}
