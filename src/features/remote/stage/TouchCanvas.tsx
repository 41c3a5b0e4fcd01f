// The remote picture under the person's fingers: zoomed and moved here, operated there.
import { type ReactNode, useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { Pressable, StyleSheet, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { type LiveFrames, LivePicture } from '@/platform/livePicture'
import Animated, { FadeOut, useAnimatedStyle, useSharedValue } from '@/platform/motion'
import { Touches } from '@/platform/touches'
import { systemClock } from '@/tarn/clock'
import { computeFittedFrame, projectCursorToStage, type Size } from '@/tarn/remote/control/geometry'
import { isKept } from '@/ui/consent/touches'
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
import { type AnnotatedFrame, AnnotateOverlay } from './AnnotateOverlay'
import { type StageFacts, StageGestures, type StageTime, type StageView } from './stageGestures'

const time: StageTime = {
  ...systemClock,
  frame(run) {
    const frame = requestAnimationFrame(run)
    return () => cancelAnimationFrame(frame)
  },
}

/** The fingers of one remote screen, for as long as it is open. */
export function useStage(given: Omit<StageFacts, 'onHold' | 'isMeant'>): StageGestures {
  const facts = { ...given, isMeant: () => !isKept(), onHold: haptics.present }
  const [stage] = useState(() => new StageGestures(facts, time))
  useLayoutEffect(() => stage.update(facts))
  useEffect(() => () => stage.dispose(), [stage])
  return stage
}

interface TouchCanvasProps {
  stage: StageGestures
  frames: LiveFrames
  remoteSize: Size
  /** What a screen reader calls the picture. */
  label: string
  /** Draws the trackpad's cursor. */
  withCursor: boolean
  /** Stands in for the picture until there is one. */
  placeholder: ReactNode
  annotating: boolean
  onAnnotated: (annotated: AnnotatedFrame) => boolean
  onAnnotateCancel: () => void
}

export function TouchCanvas(props: TouchCanvasProps) {
  const { stage, label, withCursor, placeholder, annotating } = props
  const { frames, remoteSize } = useShown(props)
  const hasFrame = useSyncExternalStore(frames.subscribe, () => frames.snapshot() !== null)
  const [covered, setCovered] = useState(0)
  const window = useWindowDimensions()
  // Of a wide screen on an upright phone. A tall window has none, and none is left above a browser's keyboard.
  const roomBelow = (window.height - computeFittedFrame(window, remoteSize).height) / 2
  return (
    <View style={styles.stage}>
      <View
        style={[styles.fingers, annotating && covered > roomBelow && { marginBottom: covered }]}
        onLayout={({ nativeEvent: { layout } }) =>
          stage.setLayout({ width: layout.width, height: layout.height })
        }
      >
        <Touches watch={stage.watch} style={StyleSheet.absoluteFill}>
          {hasFrame && <Picture stage={stage} frames={frames} label={label} />}
          {hasFrame && withCursor && !annotating && <Cursor stage={stage} remoteSize={remoteSize} />}
          {!annotating && <Ripple stage={stage} />}
        </Touches>
      </View>
      {!hasFrame && <View style={styles.placeholder}>{placeholder}</View>}
      {annotating ? (
        <AnnotateOverlay
          stage={stage}
          remoteSize={remoteSize}
          frame={frames.snapshot()}
          onCover={setCovered}
          onDone={props.onAnnotated}
          onCancel={props.onAnnotateCancel}
        />
      ) : (
        <ZoomChip stage={stage} />
      )}
    </View>
  )
}

type Shown = Pick<TouchCanvasProps, 'frames' | 'remoteSize'>

/** While annotating, what was shown when it began: nothing may move, grow or vanish under the pen. */
function useShown({ frames, remoteSize, annotating }: TouchCanvasProps): Shown {
  const [frozen, setFrozen] = useState<Shown | null>(null)
  if (annotating !== (frozen !== null)) {
    const frame = frames.snapshot()
    setFrozen(
      annotating ? { frames: { subscribe: () => () => {}, snapshot: () => frame }, remoteSize } : null,
    )
  }
  return frozen ?? { frames, remoteSize }
}

/** A value that follows the fingers without drawing anything anew. */
function useFollowing<Value>(stage: StageGestures, read: (view: StageView) => Value) {
  const value = useSharedValue(read(stage.snapshot()))
  useLayoutEffect(() => {
    const follow = () => value.set(read(stage.snapshot()))
    follow()
    return stage.subscribe(follow)
  }, [stage, value, read])
  return value
}

const readTransform = ({ zoom, pan }: StageView) => ({ zoom, x: pan.x, y: pan.y })

function Picture({ stage, frames, label }: { stage: StageGestures; frames: LiveFrames; label: string }) {
  const view = useFollowing(stage, readTransform)
  const moved = useAnimatedStyle(() => {
    const { zoom, x, y } = view.get()
    return { transform: [{ translateX: x }, { translateY: y }, { scale: zoom }] }
  })
  return (
    <Animated.View style={[StyleSheet.absoluteFill, moved]}>
      <LivePicture frames={frames} label={label} />
    </Animated.View>
  )
}

function Cursor({ stage, remoteSize }: { stage: StageGestures; remoteSize: Size }) {
  const { accent, onColor } = useColors()
  const place = useFollowing(
    stage,
    useMemo(() => readCursor(remoteSize), [remoteSize]),
  )
  const moved = useAnimatedStyle(() => {
    const { x, y, opacity } = place.get()
    return { opacity, transform: [{ translateX: x }, { translateY: y }] }
  })
  return <Animated.View style={[styles.cursor, { backgroundColor: accent, borderColor: onColor }, moved]} />
}

const readCursor =
  (remoteSize: Size) =>
  ({ layout, cursor, zoom, pan }: StageView) => {
    const { x, y } = projectCursorToStage(cursor, layout, remoteSize, { zoom, panX: pan.x, panY: pan.y })
    const isShown = computeFittedFrame(layout, remoteSize).width > 0
    return { x: x - CURSOR / 2, y: y - CURSOR / 2, opacity: isShown ? 1 : 0 }
  }

function Ripple({ stage }: { stage: StageGestures }) {
  const { accent } = useColors()
  const place = useSyncExternalStore(stage.subscribe, () => stage.snapshot().ripple)
  if (!place) return null
  const look = { left: place.x - RIPPLE / 2, top: place.y - RIPPLE / 2, borderColor: accent }
  return (
    <Animated.View
      key={`${place.x},${place.y}`}
      exiting={FadeOut.duration(120)}
      style={[styles.ripple, look, { backgroundColor: withAlpha(accent, 0.2) }]}
    />
  )
}

/** Says how far the picture is zoomed, and brings it back. */
function ZoomChip({ stage }: { stage: StageGestures }) {
  const t = useT()
  const chip = useChipStyles()
  const { popover } = useElevation()
  const { top, left, right } = useSafeAreaInsets()
  const window = useWindowDimensions()
  // On a turned phone the controls stand at the right.
  const side = isLandscape(window) ? { left: left + space.lg } : { right: right + space.lg }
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
      // Not too near to the stop of everything.
      style={[popover, chip.chip, side, { top: top + 2 * sizes.touch }]}
    >
      <AppText variant="captionMedium" style={tabularNums}>{`${zoom}×`}</AppText>
    </Pressable>
  )
}

const CURSOR = 18
const RIPPLE = 32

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
    width: CURSOR,
    height: CURSOR,
    borderWidth: 2.5,
    borderRadius: CURSOR / 2,
  },
  ripple: { position: 'absolute', width: RIPPLE, height: RIPPLE, borderWidth: 2, borderRadius: RIPPLE / 2 },
})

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
