// Rows of a page that scrolls as a whole. Those that were in sight are drawn, and the next ones before their turn comes.
import { Children, type ComponentRef, type ReactNode, useEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { whenNearSight } from '@/platform/nearSight'

/** Some screens of them, and more than nearly every list has. */
const AT_ONCE = 80

export function Rows({ children }: { children: ReactNode }): ReactNode {
  return useRowsInSight(children)
}

/** For what draws something around each row. */
export function useRowsInSight(children: ReactNode): ReactNode[] {
  const [most, setMost] = useState(AT_ONCE)
  const rows = Children.toArray(children)
  if (rows.length <= most) return rows
  return [...rows.slice(0, most), <End key={`after ${most}`} onNear={() => setMost(most + AT_ONCE)} />]
}

function End({ onNear }: { onNear: () => void }) {
  const place = useRef<ComponentRef<typeof View>>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another end is another place
  useEffect(() => (place.current ? whenNearSight(place.current, onNear) : undefined), [])
  return <View ref={place} style={{ minWidth: 1, minHeight: 1 }} />
}
