// The header of all settings-style screens that are opened from another screen, with a back button and a title. Despite
// the name, all platforms have this header.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { AppText } from '@/ui/text/AppText'
import { centeredColumnStyle, maxContentWidths, space, themedStyles } from '@/ui/theme/theme'

/**
 * Returns header options for a stack screen. With `showsClose`, the back button becomes a close button. Forms pass
 * `onLeave` to ask the user before they close.
 */
export function androidBackHeader(
  title: ReactNode,
  trailing?: ReactNode,
  showsClose = false,
  onLeave: () => void = leaveScreen,
) {
  return {
    headerBackVisible: false,
    headerLeft: () => null,
    // Remove the space that browsers reserve for the missing button.
    headerLeftContainerStyle: { paddingStart: 0 },
    // The title takes up the complete header, so that it's aligned with the column of the page.
    headerTitleContainerStyle: { flexGrow: 1 },
    headerRightContainerStyle: { display: 'none' },
    headerTitle: () => (
      <BackHeaderTitle title={title} trailing={trailing} showsClose={showsClose} onLeave={onLeave} />
    ),
  }
}

/** The same header for a page in the tab bar, which needs no back button. */
export function tabPageHeaderOptions(title: string, trailingContent?: ReactNode) {
  return {
    ...androidBackHeader(title),
    headerTitle: () => <BackHeaderTitle title={title} trailing={trailingContent} isTab />,
  }
}

interface BackHeaderTitleProps {
  title: ReactNode
  trailing?: ReactNode
  showsClose?: boolean
  onLeave?: () => void
  isTab?: boolean
}

function BackHeaderTitle({
  title,
  trailing,
  showsClose = false,
  onLeave = leaveScreen,
  isTab = false,
}: BackHeaderTitleProps) {
  const styles = useStyles()
  return (
    <View style={styles.header}>
      <View style={styles.column}>
        {!isTab && <BackOrCloseButton back={!showsClose} onPress={onLeave} />}
        {typeof title === 'string' ? (
          <AppText
            variant="title"
            role={title ? 'heading' : undefined}
            numberOfLines={1}
            style={styles.title}
          >
            {title}
          </AppText>
        ) : (
          title
        )}
        {trailing}
      </View>
    </View>
  )
}

const useStyles = themedStyles(() => ({
  header: { flex: 1, justifyContent: 'center' },
  // Aligned with the column of the page.
  column: {
    ...centeredColumnStyle(maxContentWidths.page),
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
  },
  title: { flex: 1, minWidth: 0 },
}))
