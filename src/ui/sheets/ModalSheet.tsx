// A full-height sheet that covers the current screen and contains a stack of screens.
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import Animated, { FadeIn, ReduceMotion, SlideInDown } from '@/platform/motion'
import { usePageEscapeKeyProps } from '@/ui/navigation/usePageEscapeKeyProps'
import { useReduceMotion } from '@/ui/theme/animationTimings'
import {
  centeredColumnStyle,
  maxContentWidths,
  motion,
  RADIUS_CURVE,
  radii,
  space,
  themedStyles,
} from '@/ui/theme/theme'
import { Backdrop } from './Backdrop'

/**
 * Options for a route whose screen is a `ModalSheet`. The color isn't needed, because the sheet draws its background.
 */
export function modalSheetOptions(_sheetColor: string) {
  // The transparent presentation keeps the covered screen visible behind the scrim. The
  // navigator's own animation is off because `ModalSheet` animates its backdrop and panel itself;
  // with both, the sheet would move twice.
  return {
    presentation: 'transparentModal',
    animation: 'none',
    contentStyle: { backgroundColor: 'transparent' },
  } as const
}

const BACKDROP_FADE_MS = 180

/**
 * The backdrop and the escape action both end in `onClose`. The sheet keeps no open state and runs
 * no exit animation of its own, so the caller has to remove the route.
 */
export function ModalSheet({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  const t = useT()
  const styles = useStyles()
  // The top inset is spent here, as the panel's margin. The children get the same insets with
  // `top: 0`, or a header inside the sheet would leave room for the status bar a second time.
  const insets = useSafeAreaInsets()
  const reduceMotion = useReduceMotion()
  // With reduced motion, `ReduceMotion.Never` keeps the library from skipping this fade as well.
  // The panel then shares the fade instead of sliding up.
  const fade = reduceMotion
    ? FadeIn.duration(motion.reduceMotionFade).reduceMotion(ReduceMotion.Never)
    : FadeIn.duration(BACKDROP_FADE_MS)
  const rise = reduceMotion ? fade : SlideInDown.duration(motion.sheet)
  const escapeProps = usePageEscapeKeyProps(onClose)
  return (
    <View style={styles.window}>
      <Animated.View entering={fade} style={[StyleSheet.absoluteFill, styles.scrim]}>
        <Backdrop label={t('Close')} onPress={onClose} />
      </Animated.View>
      <Animated.View
        entering={rise}
        accessibilityViewIsModal
        {...escapeProps}
        style={[styles.panel, { marginTop: insets.top + space.xl }]}
      >
        <View style={styles.page}>
          <SafeAreaInsetsContext value={{ ...insets, top: 0 }}>{children}</SafeAreaInsetsContext>
        </View>
        <View pointerEvents="none" style={styles.handle} />
      </Animated.View>
    </View>
  )
}

/**
 * The handle spans 8 to 12 points from the top, while the page starts at 10. It therefore has to
 * be rendered after the page, and ignores touches so that the header below it still gets them.
 */
const useStyles = themedStyles(colors => ({
  window: { flex: 1 },
  scrim: { backgroundColor: colors.scrim },
  panel: {
    flex: 1,
    ...centeredColumnStyle(maxContentWidths.page),
    overflow: 'hidden',
    backgroundColor: colors.sheet,
    borderTopLeftRadius: radii.sheet,
    borderTopRightRadius: radii.sheet,
    ...RADIUS_CURVE,
  },
  page: { flex: 1, paddingTop: 10 },
  handle: {
    position: 'absolute',
    top: 8,
    alignSelf: 'center',
    width: 40,
    height: 4,
    borderRadius: 2,
    backgroundColor: colors.faint,
  },
}))
