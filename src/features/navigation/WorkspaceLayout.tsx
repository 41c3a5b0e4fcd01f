// Lays the workspace out: on wide windows the drawer has a column of its own.
import { usePathname } from 'expo-router'
import { type ReactNode, useMemo, useState } from 'react'
import { Platform, View } from 'react-native'
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context'
import { ContentPane, WindowInsets } from '@/features/shell/drawer/contentPane'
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
  // Pages stand between the camera and the corners of a turned phone; a picture or a screen takes all of it.
  const isFilled = fillsWindow(usePathname()) && Platform.OS !== 'ios'
  const isBetween = left + right > 0 && !isFilled
  const inner = useMemo(() => (isBetween ? { ...insets, left: 0, right: 0 } : insets), [isBetween, insets])
  return (
    <View
      testID="workspace-layout"
      style={styles.row}
      onLayout={event => setWidth(event.nativeEvent.layout.width)}
    >
      {pinned && <DrawerColumn left={left} isCovered={isFilled} />}
      <ContentPane sides={isBetween ? { paddingLeft: pinned ? 0 : left, paddingRight: right } : null}>
        <WindowInsets value={insets}>
          <SafeAreaInsetsContext value={inner}>{children}</SafeAreaInsetsContext>
        </WindowInsets>
      </ContentPane>
    </View>
  )
}

function DrawerColumn({ left, isCovered }: { left: number; isCovered: boolean }) {
  const styles = useStyles()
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
