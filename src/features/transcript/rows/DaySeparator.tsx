// Shows the date and time at which a turn began, above the turn. Only the first turn, the first turn of
// each day, and the first one after a long pause show it.

import { dayStamp } from '@/tarn/words/formatTimesAndDurations'
import { AppText } from '@/ui/text/AppText'
import { space, tabularNums } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'

export function DaySeparator({ at }: { at: number }) {
  return (
    <AppText
      variant="caption"
      tone="inkHint"
      style={{ textAlign: 'center', paddingVertical: space.md, ...tabularNums }}
    >
      {dayStamp(at, useComputerTime()).join(' ')}
    </AppText>
  )
}
