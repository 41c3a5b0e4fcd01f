// Stands over the end of the list of hubs, and above the keyboard: the search, and the way to a new one.
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeyboardLift, useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import Animated from '@/platform/motion'
import { PillButton } from '@/ui/forms/PillButton'
import { CircleButton } from '@/ui/glass/CircleButton'
import { haptics } from '@/ui/haptics'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { SearchField } from '@/ui/search/SearchField'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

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
  const { sheet } = useColors()
  const { bottom } = useSafeAreaInsets()
  const lift = useKeyboardLift(useSessionInsets().keyboardOffset)
  const room = useDockRoom()
  const label = t('Search projects (coordinated)')
  return (
    <Animated.View style={[styles.dock, { height: room }, lift]}>
      <GradualFade edge="bottom" height={room} solid={bottom + sizes.touch} color={sheet} />
      <View style={[PAGE_COLUMN, styles.line, { paddingBottom: bottom + space.lg }]}>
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
            label={label}
            autoFocus
            style={styles.field}
          />
        )}
      </View>
    </Animated.View>
  )
}

const useStyles = themedStyles(colors => ({
  dock: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    left: 0,
    justifyContent: 'flex-end',
    pointerEvents: 'box-none',
  },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    pointerEvents: 'box-none',
  },
  field: { flex: 1, minHeight: sizes.touch, backgroundColor: colors.surface },
}))
