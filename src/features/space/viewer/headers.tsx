// What stands above an item: the screen's own header, or the row of a sheet that pages through several.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { CircleButton } from '@/ui/glass/CircleButton'
import { haptics } from '@/ui/haptics'
import { HeaderButton } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { AppText } from '@/ui/text/AppText'
import { named } from '@/ui/text/Text'
import { space, tabularNums, themedStyles } from '@/ui/theme/theme'
import type { ItemContent } from '../itemContent'

/** The sheet of a hub around the viewer. */
export interface Embedding {
  onClose: () => void
  /**
   * Zero-based: the header row shows index + 1, and compares index with 0 and count - 1 to find
   * the ends.
   */
  index: number
  count: number
  /**
   * Gets the index to go to, not a step. Whoever embeds the viewer holds the index and must pass
   * the new one back, as the header keeps none itself.
   */
  onIndex: (index: number) => void
  /** A page is being made of the shown library file. */
  saving: boolean
  onSave: (content: ItemContent) => void
}

/** Where the content begins. */
export function useHeaderEnd(isEmbedded: boolean): number {
  // Undefined where no navigator header surrounds the viewer, which the fallback below covers.
  const header = use(HeaderHeightContext)
  const { top } = useSafeAreaInsets()
  // The embedded row takes up its own space in the layout, so nothing has to be added there. With
  // || a header height of 0 also falls back to the inset: height 0 and an inset of 47 give 47,
  // where ?? would give 0.
  return isEmbedded ? 0 : header || top
}

/**
 * Draws nothing in place: it only hands options to the navigator, which renders the title and both
 * buttons in its own header.
 */
export function ScreenHeader({ title, onMenu }: { title: string; onMenu: () => void }) {
  const t = useT()
  return (
    <Stack.Screen
      options={{
        title: named(title),
        headerTitleAlign: 'center',
        headerLeft: () => <LeaveButton back onPress={leaveScreen} />,
        headerRight: () => <HeaderButton icon="more" label={t('More options')} onPress={onMenu} />,
      }}
    />
  )
}

/**
 * Accepts the whole Embedding so that callers can spread it, but reads neither saving nor onSave.
 */
export function EmbeddedHeader({ title, onClose, index, count, onIndex }: Embedding & { title: string }) {
  const t = useT()
  const styles = useStyles()
  // Builds the press handler for a fixed target. It doesn't clamp: only the disabled buttons at
  // both ends keep -1 and count from reaching onIndex.
  const go = (next: number) => () => {
    haptics.selection()
    onIndex(next)
  }
  return (
    <View style={styles.row}>
      <LeaveButton onPress={onClose} />
      <AppText variant="heading" tone="ink" numberOfLines={1} style={styles.title}>
        {title}
      </AppText>
      <CircleButton
        icon="back"
        label={t('Previous artifact')}
        disabled={index === 0}
        style={index === 0 && DIMMED}
        onPress={go(index - 1)}
      />
      <AppText variant="secondary" tone="inkSecondary" style={tabularNums}>
        {`${index + 1}/${count}`}
      </AppText>
      <CircleButton
        icon="chevronRight"
        label={t('Next artifact')}
        disabled={index === count - 1}
        style={index === count - 1 && DIMMED}
        onPress={go(index + 1)}
      />
    </View>
  )
}

/** At the end of the list. */
const DIMMED = { opacity: 0.35 }

/**
 * The title takes the width that the buttons leave. Without minWidth: 0 a long title could refuse
 * to shrink, and push the pager out of the row instead of being cut off.
 */
const useStyles = themedStyles(colors => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  title: { flex: 1, minWidth: 0 },
}))
