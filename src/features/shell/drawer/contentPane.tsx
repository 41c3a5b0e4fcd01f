// The part of the window beside a pinned drawer, and how wide it is.
import { createContext, type ReactNode, useContext, useState } from 'react'
import { Platform, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native'
import type { EdgeInsets } from 'react-native-safe-area-context'
import { useColors } from '@/ui/theme/theme'

const ContentWidthContext = createContext<number | null>(null)

/** Of the whole window, for what iPhones show over the pane. */
export const WindowInsetsContext = createContext<EdgeInsets | null>(null)

interface ContentPaneProps {
  /** What the camera and the corners of a turned phone cover of it. Null where that is nothing. */
  sidePadding: { paddingLeft: number; paddingRight: number } | null
  children: ReactNode
}

export function ContentPane({ sidePadding, children }: ContentPaneProps) {
  const { paper } = useColors()
  const window = useWindowDimensions()
  /** Null for the window's own width: a pane that takes all of it is never drawn again for having been measured. */
  const [width, setWidth] = useState<number | null>(null)
  return (
    <View style={[styles.pane, { backgroundColor: paper }, sidePadding, WEB_MIN_WIDTH]}>
      <View
        style={styles.pane}
        onLayout={({ nativeEvent: { layout } }) =>
          setWidth(layout.width === window.width ? null : layout.width)
        }
      >
        <ContentWidthContext value={width}>{children}</ContentWidthContext>
      </View>
    </View>
  )
}

/** The window's width until the pane has been measured, and outside any pane. */
export function useContentWidth(): number {
  const window = useWindowDimensions()
  return useContext(ContentWidthContext) ?? window.width
}

/**
 * Where a turned phone has no more room for the drawer, that leaves a moment late: until then the pane reaches out of the
 * window, or all lines of a chat would break anew twice, and nobody's place in it would be found again.
 */
const WEB_MIN_WIDTH = Platform.select({ web: { minWidth: 'min(100%, 480px)' } as unknown as ViewStyle })

const styles = StyleSheet.create({ pane: { flex: 1, minWidth: 0, overflow: 'hidden' } })
