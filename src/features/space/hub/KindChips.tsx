// Which kind of thing the list shows.
import { useRef } from 'react'
import type { ScrollViewInstance } from 'react-native'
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
  return (
    <SideScroll
      ref={strip}
      scrollEventThrottle={16}
      onScroll={({ nativeEvent: { contentOffset } }) => {
        scrolledTo = contentOffset.x
      }}
      onContentSizeChange={() => strip.current?.scrollTo({ x: scrolledTo, animated: false })}
      showsHorizontalScrollIndicator={false}
      style={{ flexGrow: 0, marginHorizontal: -sizes.screenPadding }}
      contentContainerStyle={{ gap: space.md, paddingHorizontal: sizes.screenPadding }}
    >
      {CHIPS.map(([kind, label]) => (
        <Chip key={kind} label={t(label)} chosen={kind === chosen} onPress={() => onChoose(kind)} />
      ))}
    </SideScroll>
  )
}
