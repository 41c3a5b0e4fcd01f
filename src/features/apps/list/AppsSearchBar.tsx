// Search field of the apps list. It floats over the end of the list and above the keyboard.
import { PageBottomDock } from '@/features/shell/frame/PageBottomDock'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import { GLASS_SEARCH_FIELD_HEIGHT, SearchField } from '@/ui/search/SearchField'
import { space } from '@/ui/theme/theme'

const BOTTOM_GAP = 10
const SOLID_HEIGHT = 40
const DOCK_HEIGHT = 84

/** Padding at the end of the list, so that the last row can scroll out from under the search field. */
export const APPS_LIST_BOTTOM_PADDING = BOTTOM_GAP + GLASS_SEARCH_FIELD_HEIGHT + space.xl

interface AppsSearchBarProps {
  value: string
  onChange: (text: string) => void
}

export function AppsSearchBar({ value, onChange }: AppsSearchBarProps) {
  const t = useT()
  const { dockBottom } = useSessionInsets()
  return (
    <PageBottomDock
      height={dockBottom + DOCK_HEIGHT}
      solid={dockBottom + SOLID_HEIGHT}
      bottomPadding={dockBottom + BOTTOM_GAP}
      background="sheet"
    >
      <SearchField glass value={value} onChangeText={onChange} placeholder={t('Search apps and skills')} />
    </PageBottomDock>
  )
}
