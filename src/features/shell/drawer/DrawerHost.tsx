// Slides the whole workspace aside to show the drawer beneath it. Following the finger and the springs never
// wait for the app's event loop; only the change between open and closed crosses over.
import { LinearGradient } from 'expo-linear-gradient'
import { usePathname } from 'expo-router'
import { type ReactNode, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { BackHandler, Platform, Pressable, StyleSheet, View } from 'react-native'
import { GestureDetector, GestureStateManager, usePanGesture } from 'react-native-gesture-handler'
import Animated, {
  cancelAnimation,
  interpolate,
  ReduceMotion,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated'
import { scheduleOnRN } from 'react-native-worklets'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { dismissSearchKeyboard } from '@/ui/search/dismissSearchKeyboard'
import { DRAWER_SPRING } from '@/ui/theme/motion'
import { themedStyles, useColors, useScheme, withAlpha } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { isModalRoute } from '../frame/sceneKeys'
import { useContentWidth } from './contentPane'
import { type DrawerActions, DrawerActionsContext, DrawerOpenContext, tabBarZone } from './drawerActions'
import { opensAfterRelease, SWIPE_MIN_OFFSET } from './swipeRules'

/** The drawer moves even with reduced motion: without it nobody could tell where the screen went. */
const SPRING = { ...DRAWER_SPRING, reduceMotion: ReduceMotion.Never }
const DIM = { dark: 0.5, light: 0.18 }
const EDGE_SHADOW = { width: 18, strength: 0.1, fullAt: 24 }

export interface DrawerHostProps {
  /** The workspace frame. */
  children: ReactNode
  /** Without it there is nothing to open: wide windows show the drawer beside the frame. */
  drawer?: ReactNode
}

export function DrawerHost({ children, drawer }: DrawerHostProps) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const scheme = useScheme()
  const width = useContentWidth()
  const hasDrawer = drawer != null

  const [open, setOpen] = useState(false)
  const [swipes, setSwipes] = useState(0)
  const shift = useSharedValue(0)
  const dragStart = useSharedValue(0)

  if (!hasDrawer && open) setOpen(false)
  // The open state moves by its own spring; only a new width, or a lost drawer, places the frame at once.
  const placeFrame = useEffectEvent((at: number) => {
    cancelAnimation(shift)
    shift.set(open ? at : 0)
  })
  useEffect(() => placeFrame(hasDrawer ? width : 0), [width, hasDrawer])

  const toggled = (next: boolean) => {
    haptics.present()
    if (next) dismissSearchKeyboard()
    setOpen(next)
  }
  const goTo = useStableCallback((next: boolean) => {
    if (!hasDrawer) return
    if (next !== open) toggled(next)
    shift.set(withSpring(next ? width : 0, SPRING))
  })
  const actions = useActions(goTo, setSwipes)

  useCloseOnBack(open, actions.close)
  useCloseOverModals(open, actions.close)

  const swipe = usePanGesture({
    enabled: hasDrawer && width > 0 && (open || swipes > 0),
    activeOffsetX: open ? -SWIPE_MIN_OFFSET : SWIPE_MIN_OFFSET,
    failOffsetX: open ? SWIPE_MIN_OFFSET : -SWIPE_MIN_OFFSET,
    failOffsetY: [-SWIPE_MIN_OFFSET, SWIPE_MIN_OFFSET],
    onBegin: event => {
      'worklet'
      const zone = tabBarZone.get()
      if (zone > 0 && event.absoluteY > zone) GestureStateManager.fail(event.handlerTag)
      dragStart.set(shift.get())
    },
    onUpdate: event => {
      'worklet'
      shift.set(Math.min(width, Math.max(0, dragStart.get() + event.translationX)))
    },
    onDeactivate: event => {
      'worklet'
      const next = event.canceled ? open : opensAfterRelease(open, event.translationX, event.velocityX)
      if (next !== open) scheduleOnRN(toggled, next)
      shift.set(withSpring(next ? width : 0, { ...SPRING, velocity: event.velocityX }))
    },
  })

  const drawerStyle = useAnimatedStyle(() => ({ opacity: shift.get() > 0 ? 1 : 0 }))
  const frameStyle = useAnimatedStyle(() => ({ transform: [{ translateX: shift.get() }] }))
  const dimStyle = useAnimatedStyle(() => ({
    opacity: width > 0 ? interpolate(shift.get(), [0, width], [0, DIM[scheme]], 'clamp') : 0,
  }))
  const edgeStyle = useAnimatedStyle(() => ({
    opacity: interpolate(shift.get(), [0, EDGE_SHADOW.fullAt], [0, 1], 'clamp'),
  }))

  return (
    <DrawerActionsContext value={actions}>
      <DrawerOpenContext value={open}>
        <GestureDetector gesture={swipe}>
          <View style={styles.host} collapsable={false}>
            {hasDrawer && (
              <Animated.View style={[styles.drawer, { width }, drawerStyle]} {...hiddenWhen(!open)}>
                {drawer}
              </Animated.View>
            )}
            <Animated.View style={[styles.frame, frameStyle]}>
              {hasDrawer && scheme === 'light' && (
                <Animated.View style={[styles.edge, edgeStyle]}>
                  <LinearGradient
                    style={StyleSheet.absoluteFill}
                    start={{ x: 0, y: 0.5 }}
                    end={{ x: 1, y: 0.5 }}
                    colors={[withAlpha(colors.shadow, 0), withAlpha(colors.shadow, EDGE_SHADOW.strength)]}
                  />
                </Animated.View>
              )}
              <View style={styles.content} {...hiddenWhen(open, 'auto')}>
                {children}
              </View>
              <Animated.View style={[StyleSheet.absoluteFill, styles.dim, dimStyle]} />
              {open && (
                <Pressable
                  style={StyleSheet.absoluteFill}
                  accessibilityRole="button"
                  accessibilityLabel={t('Close sidebar')}
                  onPress={actions.close}
                />
              )}
            </Animated.View>
          </View>
        </GestureDetector>
      </DrawerOpenContext>
    </DrawerActionsContext>
  )
}

/** Takes a subtree away from screen readers, and from touches unless told otherwise. */
function hiddenWhen(hidden: boolean, touches: 'auto' | 'none' = 'none') {
  return {
    pointerEvents: hidden ? touches : 'auto',
    accessibilityElementsHidden: hidden,
    importantForAccessibility: hidden ? 'no-hide-descendants' : 'auto',
    'aria-hidden': hidden,
  } as const
}

function useActions(
  goTo: (open: boolean) => void,
  setSwipes: (change: (count: number) => number) => void,
): DrawerActions {
  // Screens keep these for their whole life; the effects that depend on them must not run again.
  return useMemo(() => {
    const close = () => goTo(false)
    return {
      open: () => goTo(true),
      close,
      closeThen(navigate) {
        navigate()
        requestAnimationFrame(close)
      },
      allowSwipe() {
        setSwipes(count => count + 1)
        return () => setSwipes(count => count - 1)
      },
    }
  }, [goTo, setSwipes])
}

function useCloseOnBack(open: boolean, close: () => void): void {
  useEffect(() => {
    if (!open || Platform.OS === 'web') return
    const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
      close()
      return true
    })
    return () => subscription.remove()
  }, [open, close])
}

function useCloseOverModals(open: boolean, close: () => void): void {
  const covered = isModalRoute(usePathname())
  useEffect(() => {
    if (!open || !covered) return
    const frame = requestAnimationFrame(close)
    return () => cancelAnimationFrame(frame)
  }, [open, covered, close])
}

const useStyles = themedStyles(colors => ({
  host: { flex: 1, backgroundColor: colors.drawer, overflow: 'hidden' },
  drawer: { position: 'absolute', left: 0, top: 0, bottom: 0 },
  frame: { flex: 1, backgroundColor: colors.background },
  content: { flex: 1 },
  dim: { backgroundColor: colors.shadow, pointerEvents: 'none' },
  edge: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: -EDGE_SHADOW.width,
    width: EDGE_SHADOW.width,
    pointerEvents: 'none',
  },
}))
