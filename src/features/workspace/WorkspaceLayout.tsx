// Lays the workspace out: on wide windows the drawer has a column of its own.
import { type ReactNode, useMemo, useState } from 'react'
import { View } from 'react-native'
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context'
import { ContentPane } from '@/features/shell/drawer/contentPane'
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
      {pinned && (
        <View style={[styles.column, { width: COLUMN_WIDTH + left, paddingLeft: left }]}>
          <RowBoundary>
            <WorkspaceDrawer pinned />
          </RowBoundary>
        </View>
      )}
      <ContentPane>
        <SafeAreaInsetsContext value={beside}>{children}</SafeAreaInsetsContext>
      </ContentPane>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  row: { flex: 1, flexDirection: 'row', backgroundColor: colors.drawer },
  column: { borderRightWidth: 1, borderRightColor: colors.hairline },
}))
