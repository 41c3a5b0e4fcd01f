// Filters the list by the kind of item.
import { useRef } from 'react'
import { type LayoutRectangle, type ScrollViewInstance, View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import { HorizontalScroll } from '@/platform/horizontalScroll'
import type { SpaceKindFilter } from '@/tarn/space/spaceItems'
import { Chip } from '@/ui/choices/Chip'
import { sizes, space } from '@/ui/theme/theme'

/**
 * Draws one chip for each pair, in this order, in a strip that scrolls sideways. Layout events
 * record the strip's width and the place of each chip, and a press uses both to bring the chosen
 * chip fully into view before it reports the kind. The scroll position is shared by all instances,
 * so a newly mounted strip continues where the last one stood.
 */
const KIND_FILTERS: readonly (readonly [SpaceKindFilter, TextKey])[] = [
  ['all', 'All'],
  ['page', 'Docs'],
  ['slides', 'Slides'],
  ['sheet', 'Sheets'],
  ['board', 'Boards'],
  ['design', 'Designs'],
  ['app', 'App page'],
  ['image', 'Images'],
  ['file', 'Files'],
]

interface SpaceKindFilterChipsProps {
  selectedKind: SpaceKindFilter
  onSelect: (kind: SpaceKindFilter) => void
}

/**
 * Scroll position of the chips. Stored outside the component, because selecting a kind can replace the list and mount
 * the chips again.
 */
let lastScrollX = 0

export function SpaceKindFilterChips({ selectedKind, onSelect }: SpaceKindFilterChipsProps) {
  const t = useT()
  const scrollRef = useRef<ScrollViewInstance>(null)
  const stripWidth = useRef(0)
  const chips = useRef(new Map<SpaceKindFilter, LayoutRectangle>())
  const choose = (kind: SpaceKindFilter) => {
    const chip = chips.current.get(kind)
    // A chip that hasn't been measured yet is still selected, only without scrolling.
    if (chip) {
      // If the chip is partly outside the visible area, scroll it into view.
      const minScrollX = chip.x + chip.width + sizes.screenPadding - stripWidth.current
      const maxScrollX = chip.x - sizes.screenPadding
      // Moves no further than needed. With a padding of 16, a strip of 360 and a chip of width 80
      // at 400, the position must lie between 136 and 384, so 0 becomes 136 and 200 stays. The
      // upper limit is applied last, so a chip wider than the strip shows its start.
      lastScrollX = Math.min(Math.max(lastScrollX, minScrollX), maxScrollX)
      scrollRef.current?.scrollTo({ x: lastScrollX, animated: true })
    }
    // Comes after the position is stored, because a strip mounted as a result reads it.
    onSelect(kind)
  }
  return (
    <HorizontalScroll
      ref={scrollRef}
      scrollEventThrottle={16}
      onScroll={({ nativeEvent: { contentOffset } }) => {
        lastScrollX = contentOffset.x
      }}
      onLayout={({ nativeEvent: { layout } }) => {
        stripWidth.current = layout.width
        // Not animated, so that a new strip doesn't visibly slide into place.
        scrollRef.current?.scrollTo({ x: lastScrollX, animated: false })
      }}
      showsHorizontalScrollIndicator={false}
      style={{ flexGrow: 0, marginHorizontal: -sizes.screenPadding }}
      contentContainerStyle={{ gap: space.md, paddingHorizontal: sizes.screenPadding }}
    >
      {KIND_FILTERS.map(([kind, label]) => (
        <View key={kind} onLayout={({ nativeEvent: { layout } }) => chips.current.set(kind, layout)}>
          <Chip label={t(label)} selected={kind === selectedKind} onPress={() => choose(kind)} />
        </View>
      ))}
    </HorizontalScroll>
  )
}
