// Headers of the item viewer: one for its own screen, and one for a sheet that pages through several items.
import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { CircleButton } from '@/ui/glass/CircleButton'
import { haptics } from '@/ui/haptics'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { HeaderButton } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { AppText } from '@/ui/text/AppText'
import { truncateAndMarkInvisibleCharacters } from '@/ui/text/Text'
import { space, tabularNums, themedStyles } from '@/ui/theme/theme'
import type { SpaceItemContent } from '../itemContent'

/** Connects the item viewer to the hub's sheet around it. */
export interface SpaceItemSheetProps {
  onClose: () => void
  index: number
  count: number
  onIndexChange: (index: number) => void
  /** True while a page is being created from the library file that is shown. */
  saving: boolean
  onSave: (content: SpaceItemContent) => void
}

/** Returns the distance between the top of the screen and the content. */
export function useSpaceItemHeaderHeight(isInSheet: boolean): number {
  const header = use(HeaderHeightContext)
  const { top } = useSafeAreaInsets()
  return isInSheet ? 0 : header || top
}

export function SpaceItemScreenHeader({ title, onMenu }: { title: string; onMenu: () => void }) {
  const t = useT()
  return (
    <Stack.Screen
      options={{
        title: truncateAndMarkInvisibleCharacters(title),
        headerTitleAlign: 'center',
        headerLeft: () => <BackOrCloseButton back onPress={leaveScreen} />,
        headerRight: () => <HeaderButton icon="more" label={t('More options')} onPress={onMenu} />,
      }}
    />
  )
}

export function SpaceItemSheetHeader({
  title,
  onClose,
  index,
  count,
  onIndexChange,
}: SpaceItemSheetProps & { title: string }) {
  const t = useT()
  const styles = useStyles()
  const goTo = (next: number) => () => {
    haptics.selection()
    onIndexChange(next)
  }
  return (
    <View style={styles.row}>
      <BackOrCloseButton onPress={onClose} />
      <AppText variant="heading" tone="ink" numberOfLines={1} style={styles.title}>
        {title}
      </AppText>
      <CircleButton
        icon="back"
        label={t('Previous artifact')}
        disabled={index === 0}
        style={index === 0 && DISABLED_STYLE}
        onPress={goTo(index - 1)}
      />
      <AppText variant="secondary" tone="inkSecondary" style={tabularNums}>
        {`${index + 1}/${count}`}
      </AppText>
      <CircleButton
        icon="chevronRight"
        label={t('Next artifact')}
        disabled={index === count - 1}
        style={index === count - 1 && DISABLED_STYLE}
        onPress={goTo(index + 1)}
      />
    </View>
  )
}

/** Style of an arrow button that is disabled because the first or last item is shown. */
const DISABLED_STYLE = { opacity: 0.35 }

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
