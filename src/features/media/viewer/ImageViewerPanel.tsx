// The dark panel with the viewer's controls. It is at the bottom, or on the right if the phone is in landscape.
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeyboardAnimation } from '@/platform/keyboard'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { centeredColumnStyle, DarkBackgroundContext, maxContentWidths, radii, space } from '@/ui/theme/theme'
import { VIEWER_SIDE_PANEL_WIDTH } from './imagePlacement'

/** Background of the viewer's panels. Dark in every theme. */
export const VIEWER_PANEL_COLOR = 'rgba(44, 44, 44, 0.92)'

interface ImageViewerPanelProps {
  isPanelAtSide: boolean
  /**
   * Gets the height of the inner panel, bottom padding included. The shift for the keyboard is a
   * transform, which doesn't change the layout, so it isn't reported here.
   */
  onHeight: (height: number) => void
  children: ReactNode
}

export function ImageViewerPanel({ isPanelAtSide, onHeight, children }: ImageViewerPanelProps) {
  const { bottom, right } = useSafeAreaInsets()
  const { height } = useKeyboardAnimation()
  // Moves the panel up, never down. The panel's padding already covers the bottom inset, so the
  // inset is taken off the shift: a height of -300 with an inset of 34 gives -266. A height of 0
  // would give 34, which is cut to 0.
  const aboveKeyboard = useAnimatedStyle(() => ({
    transform: [{ translateY: Math.min(0, height.get() + bottom) }],
  }))
  // At the side, the container grows by the right inset and the panel pads it off again: with an
  // inset of 44, it is 364 wide instead of 320.
  return (
    <DarkBackgroundContext value={true}>
      <Animated.View
        style={[styles.container, isPanelAtSide && { width: VIEWER_SIDE_PANEL_WIDTH + right }, aboveKeyboard]}
      >
        <View
          style={[
            styles.panel,
            { paddingBottom: Math.max(bottom, space.lg) },
            isPanelAtSide && [styles.sidePanel, { paddingRight: right }],
          ]}
          onLayout={({ nativeEvent: { layout } }) => onHeight(layout.height)}
        >
          {children}
        </View>
      </Animated.View>
    </DarkBackgroundContext>
  )
}

const styles = StyleSheet.create({
  container: { position: 'absolute', width: '100%', right: 0, bottom: 0 },
  panel: {
    ...centeredColumnStyle(maxContentWidths.page),
    gap: space.lg,
    paddingTop: space.xl,
    borderTopLeftRadius: radii.sheet,
    borderTopRightRadius: radii.sheet,
    backgroundColor: VIEWER_PANEL_COLOR,
  },
  sidePanel: { borderTopRightRadius: 0 },
})
