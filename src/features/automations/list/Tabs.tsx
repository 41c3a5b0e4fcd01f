// The user's own tasks, or templates for new ones.
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles } from '@/ui/theme/theme'

/**
 * Draws a two-part switch between the user's tasks and the templates. The parent owns the
 * selection: it passes the shown tab in and gets the pressed one back through a callback, so
 * nothing changes here until it passes a new value.
 */
export type ListTab = 'yours' | 'templates'

export interface TabsProps {
  shown: ListTab
  /** How many tasks there are. */
  count: number
  onChoose: (tab: ListTab) => void
}

export function Tabs({ shown, count, onChoose }: TabsProps) {
  const t = useT()
  const styles = useStyles()
  // Built once for both the visible text and the accessible name. A count of 3 gives "Yours 3",
  // and 0 leaves out the number.
  const labels = { yours: count > 0 ? `${t('Yours')} ${count}` : t('Yours'), templates: t('Templates') }
  return (
    <View role="tablist" style={styles.track}>
      {(['yours', 'templates'] as const).map(tab => (
        <Pressable
          key={tab}
          role="tab"
          aria-selected={tab === shown}
          aria-label={labels[tab]}
          onPress={() => {
            // Also runs for the tab that is already shown, so `onChoose` must accept the current
            // value.
            haptics.selection()
            onChoose(tab)
          }}
          style={({ pressed }) => [styles.tab, tab === shown && styles.shown, pressed && PRESSED]}
        >
          <AppText
            variant={tab === shown ? 'uiMedium' : 'ui'}
            tone={tab === shown ? 'ink' : 'inkSecondary'}
            numberOfLines={1}
          >
            {labels[tab]}
          </AppText>
        </Pressable>
      ))}
    </View>
  )
}

/**
 * The track's padding of 3 above and below makes up for the 6 subtracted from `minHeight`, so the
 * whole control is at least `sizes.touch` high. Change both together.
 */
const useStyles = themedStyles(colors => ({
  track: {
    flexDirection: 'row',
    padding: 3,
    marginBottom: space.xl,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  tab: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: sizes.touch - 6,
    borderRadius: radii.pill,
  },
  shown: { backgroundColor: colors.popoverSolid },
}))
