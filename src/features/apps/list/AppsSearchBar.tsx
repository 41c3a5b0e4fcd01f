// The search of the apps' list, over its end and above the keyboard.
import { PageDock } from '@/features/shell/frame/PageDock'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import { GLASS_SEARCH, SearchField } from '@/ui/search/SearchField'
import { space } from '@/ui/theme/theme'

const BELOW = 10
const SOLID = 40
const FADED = 84

/** The last row must be able to scroll clear of it. */
export const SEARCH_REACH = BELOW + GLASS_SEARCH + space.xl

interface AppsSearchBarProps {
  value: string
  onChange: (text: string) => void
}

export function AppsSearchBar({ value, onChange }: AppsSearchBarProps) {
  const t = useT()
  const { dockBottom } = useSessionInsets()
  return (
    <PageDock
      height={dockBottom + FADED}
      solid={dockBottom + SOLID}
      below={dockBottom + BELOW}
      ground="sheet"
    >
      <SearchField glass value={value} onChangeText={onChange} placeholder={t('Search apps and skills')} />
    </PageDock>
  )
}
