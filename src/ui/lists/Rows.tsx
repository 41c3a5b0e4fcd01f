// Rows of a page that scrolls as a whole. Those that were in sight are drawn, and the next ones before their turn comes.
import { Children, type ComponentRef, type ReactNode, use, useEffect, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { whenNearViewport } from '@/platform/nearViewport'
import { IsPagePinnedToEndContext } from '@/platform/pageStaysAtEnd'
import { PillButton } from '../forms/PillButton'

/** Some screens of them, and more than nearly every list has. */
const ROWS_PER_STEP = 80
/** In a page that stays at its end, where they would all come by themselves. */
const MAX_AUTOMATIC_ROWS = 6 * ROWS_PER_STEP

export function Rows({ children }: { children: ReactNode }): ReactNode {
  return useVisibleRows(children)
}

/** For what draws something around each row. */
export function useVisibleRows(children: ReactNode): ReactNode[] {
  const [rowLimit, setRowLimit] = useState(ROWS_PER_STEP)
  const [needsPress, setNeedsPress] = useState(false)
  const staysAtEnd = use(IsPagePinnedToEndContext)
  const rows = useMemo(() => Children.toArray(children), [children])
  if (rows.length <= rowLimit) return rows
  const showMore = () => {
    setNeedsPress(false)
    setRowLimit(rowLimit + ROWS_PER_STEP)
  }
  const end = needsPress ? (
    <MoreRows key="more" onPress={showMore} />
  ) : (
    <EndMarker
      key={`after ${rowLimit}`}
      onNear={() => (rowLimit >= MAX_AUTOMATIC_ROWS && staysAtEnd() ? setNeedsPress(true) : showMore())}
    />
  )
  return [...rows.slice(0, rowLimit), end]
}

function MoreRows({ onPress }: { onPress: () => void }) {
  const t = useT()
  return <PillButton variant="link" label={t('Show more')} onPress={onPress} />
}

function EndMarker({ onNear }: { onNear: () => void }) {
  const marker = useRef<ComponentRef<typeof View>>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another end is another place
  useEffect(() => (marker.current ? whenNearViewport(marker.current, onNear) : undefined), [])
  return <View ref={marker} style={{ minWidth: 1, minHeight: 1 }} />
}
