// Which kind of thing the list shows.
import { useRef } from 'react'
import { type LayoutRectangle, type ScrollViewInstance, View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import { SideScroll } from '@/platform/sideScroll'
import type { SpaceKindFilter } from '@/tarn/space/items'
import { Chip } from '@/ui/choices/Chip'
import { sizes, space } from '@/ui/theme/theme'

const CHIPS: readonly (readonly [SpaceKindFilter, TextKey])[] = [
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

interface KindChipsProps {
  chosen: SpaceKindFilter
  onChoose: (kind: SpaceKindFilter) => void
}

/** Each kind has a list of its own below the chips, which stand where the thumb has left them. */
let scrolledTo = 0

export function KindChips({ chosen, onChoose }: KindChipsProps) {
  const t = useT()
  const strip = useRef<ScrollViewInstance>(null)
  const stripWidth = useRef(0)
  const chips = useRef(new Map<SpaceKindFilter, LayoutRectangle>())
  const choose = (kind: SpaceKindFilter) => {
    const chip = chips.current.get(kind)
    if (chip) {
      // A chip that is cut off at one side moves into view, as far from the edge as the first chip.
      const least = chip.x + chip.width + sizes.screenPadding - stripWidth.current
      const most = chip.x - sizes.screenPadding
      scrolledTo = Math.min(Math.max(scrolledTo, least), most)
      strip.current?.scrollTo({ x: scrolledTo, animated: true })
    }
    onChoose(kind)
  }
  return (
    <SideScroll
      ref={strip}
      scrollEventThrottle={16}
      onScroll={({ nativeEvent: { contentOffset } }) => {
        scrolledTo = contentOffset.x
      }}
      onLayout={({ nativeEvent: { layout } }) => {
        stripWidth.current = layout.width
        strip.current?.scrollTo({ x: scrolledTo, animated: false })
      }}
      showsHorizontalScrollIndicator={false}
      style={{ flexGrow: 0, marginHorizontal: -sizes.screenPadding }}
      contentContainerStyle={{ gap: space.md, paddingHorizontal: sizes.screenPadding }}
    >
      {CHIPS.map(([kind, label]) => (
        <View key={kind} onLayout={({ nativeEvent: { layout } }) => chips.current.set(kind, layout)}>
          <Chip label={t(label)} chosen={kind === chosen} onPress={() => choose(kind)} />
        </View>
      ))}
    </SideScroll>
  )
}
