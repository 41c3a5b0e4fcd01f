// The dark panel of the viewer: at its foot, or on the right of a turned phone. It stands above the keyboard.
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useKeyboardMotion } from '@/platform/keyboard'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { inMiddle, OnDarkGround, radii, space, widths } from '@/ui/theme/theme'
import { SIDE_PANEL } from './placement'

/** Dark in every theme. */
export const GLASS = 'rgba(44, 44, 44, 0.92)'

interface ViewerPanelProps {
  isBeside: boolean
  /**
   * Called on layout, not while the keyboard moves the panel. The height includes the padding for
   * the bottom inset.
   */
  onHeight: (height: number) => void
  children: ReactNode
}

export function ViewerPanel({ isBeside, onHeight, children }: ViewerPanelProps) {
  const { bottom, right } = useSafeAreaInsets()
  const { height } = useKeyboardMotion()
  // The sum is capped at 0, so the panel can rise but not sink below its place. With an inset of
  // 20, a keyboard height of -260 lifts it by 240, because the padding that covers the inset may
  // go behind the keyboard.
  const aboveKeyboard = useAnimatedStyle(() => ({
    transform: [{ translateY: Math.min(0, height.get() + bottom) }],
  }))
  return (
    <OnDarkGround value={true}>
      <Animated.View style={[styles.place, isBeside && { width: SIDE_PANEL + right }, aboveKeyboard]}>
        <View
          style={[
            styles.panel,
            { paddingBottom: Math.max(bottom, space.lg) },
            isBeside && [styles.beside, { paddingRight: right }],
          ]}
          onLayout={({ nativeEvent: { layout } }) => onHeight(layout.height)}
        >
          {children}
        </View>
      </Animated.View>
    </OnDarkGround>
  )
}

/**
 * `place` is fixed to the right edge, so the narrower width of `isBeside` leaves the panel there.
 * `beside` must follow `panel` in the style list to override the rounded corner at the screen's
 * edge.
 */
const styles = StyleSheet.create({
  place: { position: 'absolute', width: '100%', right: 0, bottom: 0 },
  panel: {
    ...inMiddle(widths.page),
    gap: space.lg,
    paddingTop: space.xl,
    borderTopLeftRadius: radii.sheet,
    borderTopRightRadius: radii.sheet,
    backgroundColor: GLASS,
  },
  beside: { borderTopRightRadius: 0 },
})
