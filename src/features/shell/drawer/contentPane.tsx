// The part of the window beside a pinned drawer, and how wide it is.
import { createContext, type ReactNode, useContext, useState } from 'react'
import { StyleSheet, useWindowDimensions, View } from 'react-native'

const ContentWidth = createContext<number | null>(null)

export function ContentPane({ children }: { children: ReactNode }) {
  const window = useWindowDimensions()
  /** Null for the window's own width: a pane that takes all of it is never drawn again for having been measured. */
  const [width, setWidth] = useState<number | null>(null)
  return (
    <View
      style={styles.pane}
      onLayout={({ nativeEvent: { layout } }) =>
        setWidth(layout.width === window.width ? null : layout.width)
      }
    >
      <ContentWidth value={width}>{children}</ContentWidth>
    </View>
  )
}

/** The window's width until the pane has been measured, and outside any pane. */
export function useContentWidth(): number {
  const window = useWindowDimensions()
  return useContext(ContentWidth) ?? window.width
}

const styles = StyleSheet.create({ pane: { flex: 1, minWidth: 0, overflow: 'hidden' } })
