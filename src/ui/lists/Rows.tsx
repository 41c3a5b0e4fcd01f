// Rows of a page that scrolls as a whole. Those that were in sight are drawn, and the next ones before their turn comes.
import { Children, type ComponentRef, type ReactNode, useEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { whenNearSight } from '@/platform/nearSight'
import { PillButton } from '../forms/PillButton'

/** Some screens of them, and more than nearly every list has. */
const AT_ONCE = 80
/** A chat that stays at its end brings the next rows into sight by itself: so many times, each so soon after the last. */
const MOST_UNASKED = 5
const SOON_MS = 3000

export function Rows({ children }: { children: ReactNode }): ReactNode {
  return useRowsInSight(children)
}

/** For what draws something around each row. */
export function useRowsInSight(children: ReactNode): ReactNode[] {
  const [most, setMost] = useState(AT_ONCE)
  const [waits, setWaits] = useState(false)
  const unasked = useRef({ count: 0, at: 0 })
  const rows = Children.toArray(children)
  if (rows.length <= most) return rows
  const comesNear = () => {
    const { count, at } = unasked.current
    const now = Date.now()
    unasked.current = { count: now - at < SOON_MS ? count + 1 : 1, at: now }
    if (unasked.current.count > MOST_UNASKED) setWaits(true)
    else setMost(most + AT_ONCE)
  }
  const goOn = () => {
    unasked.current.count = 0
    setWaits(false)
    setMost(most + AT_ONCE)
  }
  const end = waits ? (
    <MoreRows key="more" onPress={goOn} />
  ) : (
    <End key={`after ${most}`} onNear={comesNear} />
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
