// Lays the workspace out: on wide windows the drawer has a column of its own.
import { usePathname } from 'expo-router'
import { type ReactNode, useMemo, useState } from 'react'
import { Platform, View } from 'react-native'
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context'
import { ContentPane } from '@/features/shell/drawer/contentPane'
import { fillsWindow } from '@/features/shell/frame/sceneKeys'
import { RowBoundary } from '@/ui/faults/FaultRow'
import { themedStyles } from '@/ui/theme/theme'
import { useForgetsGoneChats } from './tabs/goneChats'
import { WorkspaceDrawer } from './WorkspaceDrawer'

/** From this width on, without the window's edges, the drawer stands beside the content. */
export const WIDE_WINDOW = 740
const COLUMN_WIDTH = 260

export function WorkspaceLayout({ children }: { children: ReactNode }) {
  useForgetsGoneChats()
  const styles = useStyles()
  const insets = useSafeAreaInsets()
  const { left, right } = insets
  const [width, setWidth] = useState(0)
  const pinned = width - left - right >= WIDE_WINDOW
  // The column reaches to the window's edge, the content beside it doesn't.
  const beside = useMemo(() => (pinned ? { ...insets, left: 0 } : insets), [pinned, insets])
  return (
    <View
      testID="workspace-layout"
      style={styles.row}
      onLayout={event => setWidth(event.nativeEvent.layout.width)}
    >
      {pinned && <DrawerColumn left={left} />}
      <ContentPane>
        <SafeAreaInsetsContext value={beside}>{children}</SafeAreaInsetsContext>
      </ContentPane>
    </View>
  )
}

function DrawerColumn({ left }: { left: number }) {
  const styles = useStyles()
  const isCovered = fillsWindow(usePathname()) && Platform.OS === 'web'
  const place = { width: COLUMN_WIDTH + left, paddingLeft: left }
  return (
    <View style={[styles.column, place, isCovered && styles.covered]}>
      <RowBoundary>
        <WorkspaceDrawer pinned />
      </RowBoundary>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  row: { flex: 1, flexDirection: 'row', backgroundColor: colors.drawer },
  column: { borderRightWidth: 1, borderRightColor: colors.hairline },
  covered: { display: 'none' },
}))
