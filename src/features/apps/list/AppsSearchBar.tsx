// The search of the apps' list, over its end and above the keyboard.
import { PageBottomDock } from '@/features/shell/frame/PageBottomDock'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import { GLASS_SEARCH_FIELD_HEIGHT, SearchField } from '@/ui/search/SearchField'
import { space } from '@/ui/theme/theme'

const BOTTOM_GAP = 10
const SOLID_HEIGHT = 40
const FADE_HEIGHT = 84

/** The last row must be able to scroll clear of it. */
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
      height={dockBottom + FADE_HEIGHT}
      solid={dockBottom + SOLID_HEIGHT}
      bottomPadding={dockBottom + BOTTOM_GAP}
      background="sheet"
    >
      <SearchField glass value={value} onChangeText={onChange} placeholder={t('Search apps and skills')} />
    </PageBottomDock>
  )
}
