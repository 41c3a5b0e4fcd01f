// Stands over the end of the list of hubs, and above the keyboard: the search, and the way to a new one.
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { PageDock } from '@/features/shell/frame/PageDock'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { haptics } from '@/ui/haptics'
import { SearchField } from '@/ui/search/SearchField'
import { sizes, space, themedStyles } from '@/ui/theme/theme'

const ROOM = 88

/** What the last row needs below it to stand clear of the dock. */
export const useDockRoom = () => useSafeAreaInsets().bottom + ROOM

interface HubsDockProps {
  /** Null while the search is closed. */
  search: string | null
  onSearch: (search: string | null) => void
  onNew: () => void
}

export function HubsDock({ search, onSearch, onNew }: HubsDockProps) {
  const t = useT()
  const styles = useStyles()
  const { bottom } = useSafeAreaInsets()
  const label = t('Search projects (coordinated)')
  return (
    <PageDock
      height={useDockRoom()}
      solid={bottom + sizes.touch}
      below={bottom + space.lg}
      ground="sheet"
      style={LINE}
    >
      {search === null ? (
        <>
          <CircleButton icon="search" label={label} size={sizes.touch} onPress={() => onSearch('')} />
          <PillButton
            tall
            look="strong"
            icon="add"
            label={t('New project (coordinated)')}
            onPress={() => {
              haptics.selection()
              onNew()
            }}
          />
        </>
      ) : (
        <SearchField
          value={search}
          onChangeText={onSearch}
          onClose={() => onSearch(null)}
          placeholder={label}
          autoFocus
          style={styles.field}
        />
      )}
    </PageDock>
  )
}

const LINE = { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' } as const

const useStyles = themedStyles(colors => ({
  field: { flex: 1, minHeight: sizes.touch, backgroundColor: colors.surface },
}))
