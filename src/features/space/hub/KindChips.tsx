// Which kind of thing the list shows.
import { ScrollView } from 'react-native'
import { type TextKey, useT } from '@/i18n'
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

export function KindChips({ chosen, onChoose }: KindChipsProps) {
  const t = useT()
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={{ flexGrow: 0, marginHorizontal: -sizes.screenPadding }}
      contentContainerStyle={{ gap: space.md, paddingHorizontal: sizes.screenPadding }}
    >
      {CHIPS.map(([kind, label]) => (
        <Chip key={kind} label={t(label)} chosen={kind === chosen} onPress={() => onChoose(kind)} />
      ))}
    </ScrollView>
  )
}
