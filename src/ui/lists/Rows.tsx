// Rows of a page that scrolls as a whole. Those that were in sight are drawn, and the next ones before their turn comes.
import { Children, type ComponentRef, type ReactNode, use, useEffect, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { whenNearSight } from '@/platform/nearSight'
import { StaysAtEnd } from '@/platform/staysAtEnd'
import { PillButton } from '../forms/PillButton'

/** Some screens of them, and more than nearly every list has. */
const AT_ONCE = 80
/** In a page that stays at its end, where they would all come by themselves. */
const MOST_UNASKED = 6 * AT_ONCE

export function Rows({ children }: { children: ReactNode }): ReactNode {
  return useRowsInSight(children)
}

/** For what draws something around each row. */
export function useRowsInSight(children: ReactNode): ReactNode[] {
  const [most, setMost] = useState(AT_ONCE)
  const [waits, setWaits] = useState(false)
  const staysAtEnd = use(StaysAtEnd)
  const rows = useMemo(() => Children.toArray(children), [children])
  if (rows.length <= most) return rows
  const goOn = () => {
    setWaits(false)
    setMost(most + AT_ONCE)
  }
  const end = waits ? (
    <MoreRows key="more" onPress={goOn} />
  ) : (
    <End
      key={`after ${most}`}
      onNear={() => (most >= MOST_UNASKED && staysAtEnd() ? setWaits(true) : goOn())}
    />
  )
  return [...rows.slice(0, most), end]
}

function MoreRows({ onPress }: { onPress: () => void }) {
  const t = useT()
  return <PillButton look="link" label={t('Show more')} onPress={onPress} />
}

function End({ onNear }: { onNear: () => void }) {
  const place = useRef<ComponentRef<typeof View>>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another end is another place
  useEffect(() => (place.current ? whenNearSight(place.current, onNear) : undefined), [])
  return <View ref={place} style={{ minWidth: 1, minHeight: 1 }} />
}
