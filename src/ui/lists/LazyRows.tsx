// Renders the rows of a long page step by step. More rows are added shortly before they scroll into view, and they stay
// rendered.
import { Children, type ComponentRef, type ReactNode, use, useEffect, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { IsScrollPinnedToEndContext } from '@/platform/isScrollPinnedToEndContext'
import { whenNearViewport } from '@/platform/nearViewport'
import { PillButton } from '../forms/PillButton'

/**
 * Number of rows that are rendered at first, and added each time. They fill several screens, and almost every list has
 * fewer.
 */
const ROWS_PER_STEP = 80
/**
 * Maximum number of rows that are added automatically on a page that stays scrolled to its end, such as a chat. After
 * that, the user has to press a button. Otherwise, such a page would never stop adding rows.
 */
const MAX_AUTOMATIC_ROWS = 6 * ROWS_PER_STEP

export function LazyRows({ children }: { children: ReactNode }): ReactNode {
  return useVisibleRows(children)
}

/** Returns the rows to render now, for components that wrap each row in another component. */
export function useVisibleRows(children: ReactNode): ReactNode[] {
  const [rowLimit, setRowLimit] = useState(ROWS_PER_STEP)
  const [needsPress, setNeedsPress] = useState(false)
  const isPinnedToEnd = use(IsScrollPinnedToEndContext)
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
      onNear={() => (rowLimit >= MAX_AUTOMATIC_ROWS && isPinnedToEnd() ? setNeedsPress(true) : showMore())}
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
  // biome-ignore lint/correctness/useExhaustiveDependencies: each marker is a new component with its own callback
  useEffect(() => (marker.current ? whenNearViewport(marker.current, onNear) : undefined), [])
  return <View ref={marker} style={{ minWidth: 1, minHeight: 1 }} />
}
