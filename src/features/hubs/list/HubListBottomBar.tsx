// Floats over the end of the hub list and stays above the keyboard. Contains the search and the button for a new hub.
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { PageBottomDock } from '@/features/shell/frame/PageBottomDock'
import { useT } from '@/i18n'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { haptics } from '@/ui/haptics'
import { SearchField } from '@/ui/search/SearchField'
import { sizes, space, themedStyles } from '@/ui/theme/theme'

const BOTTOM_BAR_HEIGHT = 88

/** Height of the bar. The list needs the same bottom padding, so that the bar doesn't cover its last row. */
export const useHubListBottomBarHeight = () => useSafeAreaInsets().bottom + BOTTOM_BAR_HEIGHT

interface HubListBottomBarProps {
  /** Null while the search is closed. */
  search: string | null
  onSearch: (search: string | null) => void
  onNew: () => void
}

export function HubListBottomBar({ search, onSearch, onNew }: HubListBottomBarProps) {
  const t = useT()
  const styles = useStyles()
  const { bottom } = useSafeAreaInsets()
  const label = t('Search projects (coordinated)')
  return (
    <PageBottomDock
      height={useHubListBottomBarHeight()}
      solid={bottom + sizes.touch}
      bottomPadding={bottom + space.lg}
      background="sheet"
      style={ROW_STYLE}
    >
      {search === null ? (
        <>
          <CircleButton icon="search" label={label} size={sizes.touch} onPress={() => onSearch('')} />
          <PillButton
            tall
            variant="strong"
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
    </PageBottomDock>
  )
}

const ROW_STYLE = { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' } as const

const useStyles = themedStyles(colors => ({
  field: { flex: 1, minHeight: sizes.touch, backgroundColor: colors.surface },
}))
