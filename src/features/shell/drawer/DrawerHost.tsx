// Slides the workspace aside to show the drawer underneath.

import { usePathname } from 'expo-router'
import { type ReactNode, useEffect } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { Gradient } from '@/platform/gradient'
import Animated, { interpolate, useAnimatedStyle } from '@/platform/motion'
import { useOverlayFocusProps } from '@/platform/overlayFocusProps'
import { PanGestureArea } from '@/platform/pan'
import { visibilityStyle } from '@/platform/visibilityStyle'
import { ScreenVisibilityProvider } from '@/ui/consent/screenVisibility'
import { RowErrorBoundary } from '@/ui/faults/ErrorRow'
import { hiddenWhen } from '@/ui/hiddenViewProps'
import { themedStyles, useColors, useScheme, withAlpha } from '@/ui/theme/theme'
import { closeOverlaysRequestedListeners } from '../closeOverlaysRequestedListeners'
import { isModalRoute } from '../frame/routePresentation'
import { usePostFirstPaint } from '../stack/usePostFirstPaint'
import { useBackButtonHandler } from '../useBackButtonHandler'
import { useContentWidth } from './contentPane'
import { DrawerActionsContext, IsDrawerOpenContext } from './drawerActions'
import { useDrawerAnimation } from './useDrawerAnimation'

/**
 * Opacity of the dimming layer when the drawer is fully open, for each colour scheme.
 */
const DIM_OPACITY = { dark: 0.5, light: 0.18 }
/** Shadow at the left edge of the workspace. Fully visible once the workspace has moved by `fullAt` points. */
const EDGE_SHADOW = { width: 18, strength: 0.1, fullAt: 24 }

interface DrawerHostProps {
  /** The workspace frame. */
  children: ReactNode
  /** Undefined on wide windows, where the drawer is always visible next to the frame. */
  drawer?: ReactNode
}

/**
 * The drawer lies at the left edge, and the frame comes after it in the tree, so it covers the
 * drawer until it is moved aside. Two values control this: `open` is React state that switches
 * focus, hiding and the close button, while `shift` is the distance the frame has moved and drives
 * the animated styles without a render. The contexts pass `open` and the actions on to the content
 * of both layers.
 */
export function DrawerHost({ children, drawer }: DrawerHostProps) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const scheme = useScheme()
  // This width is the size of the drawer, an input of the animation, and the distance over which
  // the frame dims.
  const width = useContentWidth()
  const hasDrawer = drawer != null
  // The drawer is closed at first, so render it after the first paint to keep the start of the app fast.
  const painted = usePostFirstPaint()

  const { open, shift, swipe, actions } = useDrawerAnimation(width, hasDrawer)
  useBackButtonHandler(open, actions.close)
  useCloseOnModalRoute(open, actions.close)
  // The effect returns what `subscribe` returns, so that must be the function that unsubscribes.
  // It runs on unmount and whenever `actions` changes.
  useEffect(() => closeOverlaysRequestedListeners.subscribe(actions.close), [actions])

  // Must come before `useOverlayFocusProps`: only a visible element can take the focus.
  const drawerStyle = useAnimatedStyle(() => visibilityStyle(open || shift.get() > 0))
  const focusProps = useOverlayFocusProps(open)
  const frameStyle = useAnimatedStyle(() => ({ transform: [{ translateX: shift.get() }] }))
  // The dimming grows with the distance: at a width of 300 and a shift of 150, the light scheme
  // gives 0.09. A width of 0 is handled separately, because the input range would be empty.
  const dimStyle = useAnimatedStyle(() => ({
    opacity: width > 0 ? interpolate(shift.get(), [0, width], [0, DIM_OPACITY[scheme]], 'clamp') : 0,
  }))
  // The shadow appears early in the movement: it is at half opacity after 12 points and stays at
  // full opacity from 24 on. This multiplies the strength of the gradient itself.
  const edgeStyle = useAnimatedStyle(() => ({
    opacity: interpolate(shift.get(), [0, EDGE_SHADOW.fullAt], [0, 1], 'clamp'),
  }))

  // While the drawer is open, a pressable covers the whole frame, so a tap on the workspace closes
  // the drawer instead of reaching the page. It lies inside the moving frame and so leaves the
  // drawer itself free. The dimming layer ignores touches and can stay mounted all the time.
  return (
    <DrawerActionsContext value={actions}>
      <IsDrawerOpenContext value={open}>
        <PanGestureArea pan={swipe} style={styles.host}>
          {painted && hasDrawer && (
            <Animated.View style={[styles.drawer, { width }, drawerStyle]} {...hiddenWhen(!open)}>
              <View {...focusProps} style={styles.focused}>
                <RowErrorBoundary>{drawer}</RowErrorBoundary>
              </View>
            </Animated.View>
          )}
          <Animated.View style={[styles.frame, frameStyle]}>
            {painted && hasDrawer && scheme === 'light' && (
              <Animated.View style={[styles.edge, edgeStyle]}>
                <Gradient
                  towards="right"
                  style={StyleSheet.absoluteFill}
                  colors={[withAlpha(colors.shadow, 0), withAlpha(colors.shadow, EDGE_SHADOW.strength)]}
                />
              </Animated.View>
            )}
            <View style={styles.content} {...hiddenWhen(open, 'auto')}>
              <ScreenVisibilityProvider covered={open}>{children}</ScreenVisibilityProvider>
            </View>
            {painted && <Animated.View style={[StyleSheet.absoluteFill, styles.dim, dimStyle]} />}
            {open && (
              <Pressable
                style={StyleSheet.absoluteFill}
                accessibilityRole="button"
                accessibilityLabel={t('Close sidebar')}
                onPress={actions.close}
              />
            )}
          </Animated.View>
        </PanGestureArea>
      </IsDrawerOpenContext>
    </DrawerActionsContext>
  )
}

/**
 * Closes the drawer whenever it is open on a modal route, no matter which of the two came first.
 */
function useCloseOnModalRoute(open: boolean, close: () => void): void {
  const isModal = isModalRoute(usePathname())
  useEffect(() => {
    if (!open || !isModal) return
    // Closing waits for the next frame. If the drawer closes, the route stops being modal or the
    // host unmounts before then, the cleanup cancels the request.
    const frame = requestAnimationFrame(close)
    return () => cancelAnimationFrame(frame)
  }, [open, isModal, close])
}

/**
 * `overflow` on the host cuts off the part of the frame that slides past the right edge. The edge
 * shadow has a negative `left` of its own width, so it lies just outside the frame, over the
 * drawer, and moves along with the frame.
 */
const useStyles = themedStyles(colors => ({
  host: { flex: 1, backgroundColor: colors.drawer, overflow: 'hidden' },
  drawer: { position: 'absolute', left: 0, top: 0, bottom: 0 },
  focused: { flex: 1, outlineWidth: 0 },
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
