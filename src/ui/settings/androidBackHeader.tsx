// The header of every pushed settings-style screen: its own way back and a title.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { AppText } from '@/ui/text/AppText'
import { centeredColumnStyle, space, themedStyles, widths } from '@/ui/theme/theme'

/**
 * Options to merge into a stack screen's own. `trailing` stands at the other end of the line. The first page of a place
 * that lies over the others `showsClose`, and a form asks before it is left.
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
    // A browser would keep room for the missing button.
    headerLeftContainerStyle: { paddingStart: 0 },
    // All of the line is the title's, so that it stands right over the page's own column.
    headerTitleContainerStyle: { flexGrow: 1 },
    headerRightContainerStyle: { display: 'none' },
    headerTitle: () => (
      <BackHeaderTitle title={title} trailing={trailing} showsClose={showsClose} onLeave={onLeave} />
    ),
  }
}

/** The same for a page that is a tab: the tab bar leads away from it. */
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
  // Over the page's own column.
  column: { ...centeredColumnStyle(widths.page), flexDirection: 'row', alignItems: 'center', gap: space.lg },
  title: { flex: 1, minWidth: 0 },
}))
