// Draws the remote picture and handles touches on it. Gestures either zoom and move the picture on the phone, or
// operate the computer.
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { Pressable, StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { type LiveVideoSource, LiveVideoView } from '@/platform/liveVideoView'
import Animated, { FadeOut, useAnimatedStyle, useSharedValue } from '@/platform/motion'
import { MultiTouchArea } from '@/platform/multiTouchArea'
import { systemClock } from '@/tarn/clock'
import {
  computeFittedFrame,
  projectCursorToStage,
  type Size,
} from '@/tarn/remote/control/remoteScreenGeometry'
import { wasLastTouchRejected } from '@/ui/consent/accidentalTapFilter'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import {
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
  useElevation,
  VIEWER_COLORS,
  withAlpha,
} from '@/ui/theme/theme'
import { isLandscape } from '@/ui/windowShape'
import { type AnnotatedScreenshot, AnnotateOverlay } from './AnnotateOverlay'
import {
  type ClockWithAnimationFrames,
  type RemoteScreenGestureOptions,
  RemoteScreenGestures,
  type RemoteScreenViewState,
} from './remoteScreenGestures'

/**
 * The gesture object gets its time from outside, which lets the tests replace it with a clock they
 * advance by hand.
 */
const stageClock: ClockWithAnimationFrames = {
  ...systemClock,
  // Returns a function that cancels the callback, so a frame that was requested but hasn't run yet
  // can be dropped.
  onNextFrame(run) {
    const frame = requestAnimationFrame(run)
    return () => cancelAnimationFrame(frame)
  },
}

/** Creates the object that handles gestures on a remote screen. It is kept as long as the screen is open. */
export function useStageGestures(
  options: Omit<RemoteScreenGestureOptions, 'onLongPress' | 'isTapIntended'>,
): RemoteScreenGestures {
  // Built again on every render, so its callbacks can refer to the current props of the caller.
  const allOptions = {
    ...options,
    // Asks at the moment of the call. Passing the result instead would fix the answer at render
    // time, before the touch happened.
    isTapIntended: () => !wasLastTouchRejected(),
    onLongPress: haptics.present,
  }
  // The initializer runs only for the first render, so zoom, pan and strokes survive later
  // renders. Later options reach the object through setOptions.
  const [stage] = useState(() => new RemoteScreenGestures(allOptions, stageClock))
  // Has no dependency list on purpose: it must run after every render to replace the old
  // callbacks. As a layout effect, it does so before the new screen is painted.
  useLayoutEffect(() => stage.setOptions(allOptions))
  useEffect(() => () => stage.dispose(), [stage])
  return stage
}

interface TouchCanvasProps {
  /** State and gestures of the stage, which is the area that shows the picture. */
  stage: RemoteScreenGestures
  /**
   * The source's snapshot is null until there is a frame. Components subscribe to the source
   * instead of getting each frame as a prop.
   */
  frames: LiveVideoSource
  remoteSize: Size
  /** Accessibility label of the picture. */
  label: string
  /** Draws the cursor of the trackpad mode. */
  showsCursor: boolean
  /** Shown until the first frame has arrived. */
  placeholder: ReactNode
  annotating: boolean
  onAnnotated: (annotated: AnnotatedScreenshot) => boolean
  onAnnotateCancel: () => void
}

export function TouchCanvas(props: TouchCanvasProps) {
  const { stage, label, showsCursor, placeholder, annotating } = props
  const { frames, remoteSize } = useDisplayedFrames(props)
  // Selects only whether there is a frame. The boolean stays the same from one frame to the next,
  // so new frames don't render the whole canvas again.
  const hasFrame = useSyncExternalStore(frames.subscribe, () => frames.snapshot() !== null)
  // Keeps its last value after annotating ends, which is why the style below also checks
  // annotating before it applies the margin.
  const [coveredHeight, setCoveredHeight] = useState(0)
  // The window's size doesn't depend on the margin set below, so shrinking the picture can't
  // change the decision to shrink it. For example, a 1280 × 800 picture in a 390 × 700 window is
  // about 244 points high and leaves 228 below it. Controls of 200 points then change nothing, but
  // 300 points become the margin.
  const window = useWindowDimensions()
  // Height of the empty space below the picture. The picture shrinks only if the annotation controls need more room
  // than that.
  const spaceBelow = (window.height - computeFittedFrame(window, remoteSize).height) / 2
  // The margin makes the touch area smaller, which triggers its onLayout. That passes the new size
  // to the stage, so the picture, cursor and strokes are placed for the same area.
  return (
    <View style={styles.stage}>
      <View
        style={[styles.fingers, annotating && coveredHeight > spaceBelow && { marginBottom: coveredHeight }]}
        onLayout={({ nativeEvent: { layout } }) =>
          stage.setViewSize({ width: layout.width, height: layout.height })
        }
      >
        <MultiTouchArea handlers={stage.touchHandlers} style={StyleSheet.absoluteFill}>
          {hasFrame && <ZoomablePicture stage={stage} frames={frames} label={label} />}
          {hasFrame && showsCursor && !annotating && <Cursor stage={stage} remoteSize={remoteSize} />}
          {!annotating && <TapRipple stage={stage} />}
        </MultiTouchArea>
      </View>
      {!hasFrame && <View style={styles.placeholder}>{placeholder}</View>}
      {annotating ? (
        <AnnotateOverlay
          stage={stage}
          remoteSize={remoteSize}
          frame={frames.snapshot()}
          onCoveredHeightChange={setCoveredHeight}
          onDone={props.onAnnotated}
          onCancel={props.onAnnotateCancel}
        />
      ) : (
        <ZoomResetChip stage={stage} />
      )}
    </View>
  )
}

type DisplayedFrames = Pick<TouchCanvasProps, 'frames' | 'remoteSize'>

/**
 * Returns the live frames. While the user annotates, returns the frame that was displayed at the start, so that the
 * picture doesn't change during drawing.
 */
function useDisplayedFrames({ frames, remoteSize, annotating }: TouchCanvasProps): DisplayedFrames {
  // Null exactly while the user isn't annotating. The comparison below relies on this to detect a
  // change of the prop.
  const [frozen, setFrozen] = useState<DisplayedFrames | null>(null)
  // Sets state during rendering, so React renders again before it shows anything, and no live
  // frame appears between the start of annotating and the freeze. The condition is false on that
  // second pass, which ends the loop.
  if (annotating !== (frozen !== null)) {
    // Read once and kept by the closure, so the frozen source returns the same frame on each call.
    // It can be null, and the overlay then disables sending. The size is frozen together with the
    // frame because the strokes are converted with it.
    const frame = frames.snapshot()
    setFrozen(
      annotating ? { frames: { subscribe: () => () => {}, snapshot: () => frame }, remoteSize } : null,
    )
  }
  return frozen ?? { frames, remoteSize }
}

/** A value that is updated during gestures without rendering the component again. */
function useStageSharedValue<Value>(
  stage: RemoteScreenGestures,
  select: (view: RemoteScreenViewState) => Value,
) {
  const value = useSharedValue(select(stage.snapshot()))
  // The select function must keep its identity between renders. A new one each time would
  // unsubscribe and subscribe again after every render.
  useLayoutEffect(() => {
    const update = () => value.set(select(stage.snapshot()))
    // Catches a change that happened between rendering and subscribing, and applies a new select
    // function at once.
    update()
    return stage.subscribe(update)
  }, [stage, value, select])
  return value
}

/**
 * Defined outside the component so that its identity is stable for useStageSharedValue.
 */
const readTransform = ({ zoom, pan }: RemoteScreenViewState) => ({ zoom, x: pan.x, y: pan.y })

function ZoomablePicture({
  stage,
  frames,
  label,
}: {
  stage: RemoteScreenGestures
  frames: LiveVideoSource
  label: string
}) {
  const view = useStageSharedValue(stage, readTransform)
  // The translation comes before the scale, so the pan is in points of the stage and isn't
  // multiplied by the zoom. At zoom 2, a pan of 30 moves the picture by 30 points, not 60.
  const transformStyle = useAnimatedStyle(() => {
    const { zoom, x, y } = view.get()
    return { transform: [{ translateX: x }, { translateY: y }, { scale: zoom }] }
  })
  return (
    <Animated.View style={[StyleSheet.absoluteFill, transformStyle]}>
      <LiveVideoView frames={frames} label={label} />
    </Animated.View>
  )
}

/**
 * Drawn beside the zoomed picture instead of inside it, so the cursor keeps its size at any zoom.
 * Its position must therefore include the zoom and pan.
 */
function Cursor({ stage, remoteSize }: { stage: RemoteScreenGestures; remoteSize: Size }) {
  const { accent, onColor } = useColors()
  const position = useStageSharedValue(
    stage,
    useMemo(() => cursorPositionReader(remoteSize), [remoteSize]),
  )
  const positionStyle = useAnimatedStyle(() => {
    const { x, y, opacity } = position.get()
    return { opacity, transform: [{ translateX: x }, { translateY: y }] }
  })
  return (
    <Animated.View
      style={[styles.cursor, { backgroundColor: accent, borderColor: onColor }, positionStyle]}
    />
  )
}

/**
 * Takes the size first and returns the reader, so that one reader can be memoized for each size.
 */
const cursorPositionReader =
  (remoteSize: Size) =>
  ({ layout, cursor, zoom, pan }: RemoteScreenViewState) => {
    const { x, y } = projectCursorToStage(cursor, layout, remoteSize, { zoom, panX: pan.x, panY: pan.y })
    // The fitted width is 0 as long as the stage has no usable size. The cursor is then
    // transparent, because it has no meaningful position.
    const isShown = computeFittedFrame(layout, remoteSize).width > 0
    // Moves from the center to the top left corner, which is what the translation places. A cursor
    // at x = 195 is drawn from 186.
    return { x: x - CURSOR_SIZE / 2, y: y - CURSOR_SIZE / 2, opacity: isShown ? 1 : 0 }
  }

function TapRipple({ stage }: { stage: RemoteScreenGestures }) {
  const { accent } = useColors()
  // Selects only the ripple, so zooming and moving don't render this component. A ripple at
  // another position gets a new key and thus a new view, while the old one fades out.
  const center = useSyncExternalStore(stage.subscribe, () => stage.snapshot().ripple)
  if (!center) return null
  const rippleStyle = {
    left: center.x - RIPPLE_SIZE / 2,
    top: center.y - RIPPLE_SIZE / 2,
    borderColor: accent,
  }
  return (
    <Animated.View
      key={`${center.x},${center.y}`}
      exiting={FadeOut.duration(120)}
      style={[styles.ripple, rippleStyle, { backgroundColor: withAlpha(accent, 0.2) }]}
    />
  )
}

/** Shows the zoom factor. Pressing it resets the view. */
function ZoomResetChip({ stage }: { stage: RemoteScreenGestures }) {
  const t = useT()
  const chip = useChipStyles()
  const { popover } = useElevation()
  const { top, left, right } = useSafeAreaInsets()
  const window = useWindowDimensions()
  // In landscape, place the chip on the left, because the controls are on the right.
  const side = isLandscape(window) ? { left: left + space.lg } : { right: right + space.lg }
  // Returns the finished text, so the chip renders only when the text changes: 1.51 and 1.54 both
  // give "1.5". Up to 1.05 the result is null, which hides the chip for a zoom that is hardly
  // visible.
  const zoom = useSyncExternalStore(stage.subscribe, () => {
    const { zoom } = stage.snapshot()
    return zoom > 1.05 ? zoom.toFixed(1) : null
  })
  if (!zoom) return null
  return (
    <Pressable
      role="button"
      aria-label={t('Reset')}
      hitSlop={8}
      onPress={stage.resetView}
      // Keep some distance from the emergency stop button.
      style={[popover, chip.chip, side, { top: top + 2 * sizes.touch }]}
    >
      <AppText variant="captionMedium" style={tabularNums}>{`${zoom}×`}</AppText>
    </Pressable>
  )
}

/**
 * Used for the styles and for centering, so both stay in step if a size changes.
 */
const CURSOR_SIZE = 18
const RIPPLE_SIZE = 32

/**
 * The stage clips its content, because a zoomed picture is larger than the stage.
 */
const styles = StyleSheet.create({
  stage: { flex: 1, overflow: 'hidden', backgroundColor: VIEWER_COLORS.background },
  fingers: { flex: 1 },
  placeholder: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'box-none',
  },
  cursor: {
    position: 'absolute',
    left: 0,
    top: 0,
    width: CURSOR_SIZE,
    height: CURSOR_SIZE,
    borderWidth: 2.5,
    borderRadius: CURSOR_SIZE / 2,
  },
  ripple: {
    position: 'absolute',
    width: RIPPLE_SIZE,
    height: RIPPLE_SIZE,
    borderWidth: 2,
    borderRadius: RIPPLE_SIZE / 2,
  },
})

/**
 * The chip is at least 28 points high. The hitSlop of 8 on each side extends that to 44 for
 * touches.
 */
const useChipStyles = themedStyles(colors => ({
  chip: {
    position: 'absolute',
    minHeight: 28,
    justifyContent: 'center',
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.panel,
  },
}))
