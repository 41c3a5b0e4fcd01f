// The part of the window next to a pinned drawer. Provides its width to everything inside.
import { createContext, type ReactNode, useContext, useState } from 'react'
import { Platform, StyleSheet, useWindowDimensions, View, type ViewStyle } from 'react-native'
import type { EdgeInsets } from 'react-native-safe-area-context'
import { useColors } from '@/ui/theme/theme'

const ContentWidthContext = createContext<number | null>(null)

/** Safe-area insets of the whole window, for screens that iOS shows on top of the pane. */
export const WindowInsetsContext = createContext<EdgeInsets | null>(null)

interface ContentPaneProps {
  /**
   * Padding that keeps the content clear of the camera and the rounded corners in landscape. Null if none is needed.
   */
  sidePadding: { paddingLeft: number; paddingRight: number } | null
  children: ReactNode
}

export function ContentPane({ sidePadding, children }: ContentPaneProps) {
  const { paper } = useColors()
  const window = useWindowDimensions()
  /**
   * Measured width of the pane. Null if the pane is as wide as the window, which avoids another render after measuring.
   */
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

/**
 * Returns the width of the surrounding pane. Returns the window's width outside of any pane, and until the pane has
 * been measured.
 */
export function useContentWidth(): number {
  const window = useWindowDimensions()
  return useContext(ContentWidthContext) ?? window.width
}

/**
 * When a phone is turned to portrait, the pinned drawer disappears a moment later. Until then, this minimum width keeps
 * the lines of a chat from wrapping again, which would lose the scroll position.
 */
const WEB_MIN_WIDTH = Platform.select({ web: { minWidth: 'min(100%, 480px)' } as unknown as ViewStyle })

const styles = StyleSheet.create({ pane: { flex: 1, minWidth: 0, overflow: 'hidden' } })
