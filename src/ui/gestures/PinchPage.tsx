// Makes a full-screen page zoomable. If `onSwipeDownClose` is set, a downward swipe closes the page.
import { type ReactNode, useEffect } from 'react'
import {
  GestureDetector,
  usePanGesture,
  usePinchGesture,
  useSimultaneousGestures,
  useTapGesture,
  // biome-ignore lint/style/noRestrictedImports: only this library supports pinching, and browsers load it only for an open image
} from 'react-native-gesture-handler'
import Animated, { scheduleOnRN, useAnimatedStyle, useSharedValue, withTiming } from '@/platform/motion'
import { usePreventPageZoom } from '@/platform/pageZoom'

export const MAX_ZOOM = 5
/** Up to this scale, a page counts as not zoomed. */
const MAX_UNZOOMED_SCALE = 1.02
const DOUBLE_TAP_ZOOM = 2.5
const MIN_OPACITY = 0.35

/**
 * Limits how far the content can be moved. Enlarged content always reaches the edges of the page, and smaller content
 * stays in the center.
 */
function clampOffset(offset: number, content: number, page: number): number {
  'worklet'
  const maxOffset = Math.max(0, (content - page) / 2)
  return Math.min(maxOffset, Math.max(-maxOffset, offset))
}

function shouldCloseOnSwipe(distance: number, velocity: number): boolean {
  'worklet'
  return distance > 96 || (distance > 36 && velocity > 680)
}

/**
 * Sets which gestures the browser may handle itself, so that it never zooms the app. Each gesture needs this setting,
 * because the gesture detector loses its own whenever a gesture changes.
 */
function withTouchAction<Config extends object>(touchAction: 'pan-x' | 'none', config: Config): Config {
  return { ...config, touchAction }
}

interface PinchPageProps {
  width: number
  height: number
  /** Size of the content, which is centered on the page. Default: the size of the page. */
  content?: { width: number; height: number }
  /** Turns off all gestures and resets the zoom, so that content drawn on top of the page has a known scale. */
  disabled?: boolean
  /** Default 5. */
  maxZoom?: number
  /**
   * Lets a single finger move the enlarged page. Don't use this in a horizontal list, where the same gesture changes
   * pages.
   */
  panWithOneFinger?: boolean
  /** If this isn't set, the page can't be closed by a swipe. */
  onSwipeDownClose?: () => void
  children?: ReactNode
}

export function PinchPage({
  width,
  height,
  content = { width, height },
  disabled = false,
  maxZoom = MAX_ZOOM,
  panWithOneFinger = false,
  onSwipeDownClose,
  children,
}: PinchPageProps) {
  usePreventPageZoom()
  // With "pan-x", the browser handles horizontal swipes, because the page may be in a horizontal list.
  const touchAction = panWithOneFinger ? 'none' : 'pan-x'
  const scale = useSharedValue(1)
  const x = useSharedValue(0)
  const y = useSharedValue(0)
  // Each gesture has its own start value, because one can start while the other is in progress.
  const startScale = useSharedValue(1)
  const startPosition = useSharedValue({ x: 0, y: 0 })
  const swipeDistance = useSharedValue(0)
  const hasMoved = useSharedValue(false)
  const enabled = !disabled
  useEffect(() => {
    if (!disabled) return
    scale.set(1)
    x.set(0)
    y.set(0)
  }, [disabled, scale, x, y])

  const reset = () => {
    'worklet'
    scale.set(withTiming(1))
    x.set(withTiming(0))
    y.set(withTiming(0))
  }
  const moveTo = (left: number, top: number) => {
    'worklet'
    x.set(clampOffset(left, content.width * scale.get(), width))
    y.set(clampOffset(top, content.height * scale.get(), height))
  }
  // After the phone was rotated, the old offset could leave nothing of the enlarged content on the page.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these sizes limit the offset
  useEffect(() => moveTo(x.get(), y.get()), [width, height, content.width, content.height])

  const pinch = usePinchGesture(
    withTouchAction(touchAction, {
      enabled,
      onActivate: () => {
        'worklet'
        startScale.set(scale.get())
        hasMoved.set(true)
      },
      onUpdate: event => {
        'worklet'
        scale.set(Math.min(maxZoom, Math.max(1, startScale.get() * event.scale)))
        moveTo(x.get(), y.get())
      },
      onDeactivate: () => {
        'worklet'
        if (scale.get() <= MAX_UNZOOMED_SCALE) reset()
      },
    }),
  )
  const pan = usePanGesture(
    withTouchAction(touchAction, {
      enabled,
      minPointers: panWithOneFinger ? 1 : 2,
      onActivate: () => {
        'worklet'
        startPosition.set({ x: x.get(), y: y.get() })
        hasMoved.set(true)
      },
      onUpdate: event => {
        'worklet'
        const { x: left, y: top } = startPosition.get()
        moveTo(left + event.translationX, top + event.translationY)
      },
    }),
  )
  const doubleTap = useTapGesture(
    withTouchAction(touchAction, {
      enabled,
      numberOfTaps: 2,
      onBegin: () => {
        'worklet'
        hasMoved.set(false)
      },
      onDeactivate: event => {
        'worklet'
        // Ignore the double tap if the fingers have moved. Otherwise, two quick pinches or swipes would count as a
        // double tap and undo the zoom.
        if (event.canceled || hasMoved.get()) return
        if (scale.get() > 1) reset()
        else scale.set(withTiming(DOUBLE_TAP_ZOOM))
      },
    }),
  )
  const swipe = usePanGesture(
    withTouchAction(touchAction, {
      enabled,
      maxPointers: 1,
      activeOffsetY: 16,
      failOffsetX: [-20, 20],
      onUpdate: event => {
        'worklet'
        if (scale.get() <= MAX_UNZOOMED_SCALE && event.translationY > 0) swipeDistance.set(event.translationY)
      },
      onDeactivate: event => {
        'worklet'
        const closes =
          scale.get() <= MAX_UNZOOMED_SCALE && shouldCloseOnSwipe(event.translationY, event.velocityY)
        if (closes && !event.canceled && onSwipeDownClose) scheduleOnRN(onSwipeDownClose)
        else swipeDistance.set(withTiming(0))
      },
    }),
  )
  // Leave out the swipe gesture instead of disabling it. With a disabled gesture, browsers would handle touches
  // themselves, and two fingers would zoom the app.
  const swipeGestures = onSwipeDownClose ? [swipe] : []
  const gestures = useSimultaneousGestures(pinch, pan, doubleTap, ...swipeGestures)

  const fadeDistance = Math.max(240, 0.55 * height)
  const page = useAnimatedStyle(() => ({
    opacity: Math.min(1, Math.max(MIN_OPACITY, 1 - swipeDistance.get() / fadeDistance)),
    transform: [
      { translateX: x.get() },
      { translateY: y.get() + swipeDistance.get() },
      { scale: scale.get() },
    ],
  }))
  return (
    <GestureDetector gesture={gestures}>
      <Animated.View style={[{ width, height }, page]}>{children}</Animated.View>
    </GestureDetector>
  )
}
