// Layout of the workspace. On wide windows, the drawer has its own column next to the content.
import { usePathname } from 'expo-router'
import { type ReactNode, useMemo, useState } from 'react'
import { Platform, View } from 'react-native'
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context'
import { ContentPane, WindowInsetsContext } from '@/features/shell/drawer/contentPane'
import { isFullWindowRoute } from '@/features/shell/frame/routePresentation'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { themedStyles } from '@/ui/theme/theme'
import { useResetTabOfRemovedChat } from './tabs/removedChats'
import { WorkspaceDrawer } from './WorkspaceDrawer'

/** Minimum window width, without the safe area at its sides, at which the drawer is pinned next to the content. */
export const PINNED_DRAWER_BREAKPOINT = 740
const PINNED_DRAWER_WIDTH = 260

export function WorkspaceLayout({ children }: { children: ReactNode }) {
  useResetTabOfRemovedChat()
  const styles = useStyles()
  const insets = useSafeAreaInsets()
  const { left, right } = insets
  const [width, setWidth] = useState(0)
  const pinned = width - left - right >= PINNED_DRAWER_BREAKPOINT
  // In landscape, pages stay clear of the camera and the rounded corners. Pictures and remote screens use the full
  // window. On iOS, these open as modal screens that cover this layout, so it doesn't have to change.
  const isFullWindow = isFullWindowRoute(usePathname()) && Platform.OS !== 'ios'
  const hasSidePadding = left + right > 0 && !isFullWindow
  const contentInsets = useMemo(
    () => (hasSidePadding ? { ...insets, left: 0, right: 0 } : insets),
    [hasSidePadding, insets],
  )
  return (
    <View
      testID="workspace-layout"
      style={styles.row}
      onLayout={event => setWidth(event.nativeEvent.layout.width)}
    >
      {pinned && <PinnedDrawer left={left} isHidden={isFullWindow} />}
      <ContentPane
        sidePadding={hasSidePadding ? { paddingLeft: pinned ? 0 : left, paddingRight: right } : null}
      >
        <WindowInsetsContext value={insets}>
          <SafeAreaInsetsContext value={contentInsets}>{children}</SafeAreaInsetsContext>
        </WindowInsetsContext>
      </ContentPane>
    </View>
  )
}

function PinnedDrawer({ left, isHidden }: { left: number; isHidden: boolean }) {
  const styles = useStyles()
  const widthStyle = { width: PINNED_DRAWER_WIDTH + left, paddingLeft: left }
  return (
    <View style={[styles.column, widthStyle, isHidden && styles.covered]}>
      <RowErrorBoundary>
        <WorkspaceDrawer pinned />
      </RowErrorBoundary>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  row: { flex: 1, flexDirection: 'row', backgroundColor: colors.drawer },
  column: { borderRightWidth: 1, borderRightColor: colors.hairline },
  covered: { display: 'none' },
}))
