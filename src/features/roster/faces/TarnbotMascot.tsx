// The large Tarnbot on empty pages and in the wizard. It bobs, faster while it works, and reacts to taps.
import { useEffect, useState } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from '@/platform/motion'
import { DEFAULT_FACE, isKidFace, tarnbotInk } from '@/tarn/tarnbots/tarnbotAvatarsAndColors'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { haptics } from '@/ui/haptics'
import { useReduceMotion } from '@/ui/theme/reduceMotion'
import { TarnbotAvatar } from '../TarnbotAvatar'

/**
 * Only three moods change the figure: "working" speeds up the bob and the pinwheel and makes the
 * eyes blink, while "done" and "waiting" change the height of the bob. The others look the same.
 */
export type TarnbotMood =
  'greeting' | 'working' | 'thinking' | 'waiting' | 'listening' | 'idle' | 'done' | 'error'

interface TarnbotMascotProps {
  icon?: string
  /** A key of `TARNBOT_COLORS`. Default: the face's own color. */
  color?: string | null
  /** Default "greeting". */
  mood?: TarnbotMood
  /** Default 96. */
  size?: number
  /**
   * If undefined, TarnbotAvatar uses the color of the page.
   */
  cutout?: string
  /** Whether the pinwheel of a kid face turns. If false, the pinwheel is shown, but stands still. Default true. */
  showPinwheel?: boolean
  /** Default true. */
  interactive?: boolean
}

/**
 * How long one tap keeps the eyes blinking.
 */
const CELEBRATION_MS = 750
/**
 * The growth after a tap takes this long, and the shrinking starts when it ends. With the 180 ms
 * for shrinking, the whole bounce lasts about 310 ms.
 */
const RISE_MS = 130
/**
 * How far the figure rises. Moods that aren't listed use 4.
 */
const BOB_HEIGHTS: Partial<Record<TarnbotMood, number>> = { done: 6, waiting: 2 }

export function TarnbotMascot(props: TarnbotMascotProps) {
  const { icon = DEFAULT_FACE, color, mood = 'greeting', size = 96, cutout, interactive = true } = props
  const isMotionReduced = useReduceMotion()
  // The avatar has to leave out its own pinwheel whenever the turning one is drawn, or both would
  // show. With reduced motion or `showPinwheel` false, the still one in the face remains.
  const hasSpinningPinwheel = !isMotionReduced && isKidFace(icon) && props.showPinwheel !== false
  // A count instead of a boolean, so that taps can overlap. After taps at 0 and 300 ms, the first
  // timer lowers it from 2 to 1 at 750 ms, and the blinking lasts until 1050 ms.
  const [celebrationCount, setCelebrationCount] = useState(0)
  const bob = useSharedValue(0)
  const scale = useSharedValue(1)

  const isBusy = mood === 'working'
  const height = BOB_HEIGHTS[mood] ?? 4
  useEffect(() => {
    if (isMotionReduced) return
    // The timing of one direction. Up and down together take 1800 ms while working and 3600 ms
    // otherwise, repeated without end.
    const half = { duration: isBusy ? 900 : 1800, easing: Easing.inOut(Easing.ease) }
    bob.set(withRepeat(withTiming(-height, half), -1, true))
    // Going back to 0 matters when the mood changes: the repeat swings between its starting value
    // and the new height, so starting halfway up would shift the whole bob.
    return () => {
      cancelAnimation(bob)
      bob.set(0)
    }
  }, [isMotionReduced, isBusy, height, bob])

  const celebrate = () => {
    haptics.selection()
    setCelebrationCount(now => now + 1)
    setTimeout(() => setCelebrationCount(now => now - 1), CELEBRATION_MS)
    if (isMotionReduced) return
    scale.set(withTiming(1.08, { duration: RISE_MS, easing: Easing.out(Easing.ease) }))
    setTimeout(() => scale.set(withTiming(1, { duration: 180, easing: Easing.inOut(Easing.ease) })), RISE_MS)
  }
  const animatedStyle = useAnimatedStyle(() => ({
    transform: [{ translateY: bob.get() }, { scale: scale.get() }],
  }))

  // Leaves 22 around the avatar on each side. At the default size of 96, the stage is 140 wide and
  // the inner aura 116.
  const stageSize = size + 44
  const status = isBusy || celebrationCount > 0 ? 'working' : 'idle'
  const figure = (
    <>
      <Aura side={stageSize} color="rgba(91, 122, 74, 0.08)" />
      <Aura side={size + 20} color="rgba(91, 122, 74, 0.12)" ring="rgba(91, 122, 74, 0.16)" />
      <Animated.View style={animatedStyle}>
        <TarnbotAvatar
          icon={icon}
          color={tarnbotInk(icon, color)}
          size={size}
          cutout={cutout}
          status={status}
          dotStatus="none"
          hidePinwheel={hasSpinningPinwheel}
        />
        {hasSpinningPinwheel && <Pinwheel size={size} turnMs={isBusy ? 1800 : 4200} />}
      </Animated.View>
    </>
  )
  const stageStyle = [styles.stage, { width: stageSize, height: stageSize }]
  // Without interaction, touches pass through the figure to whatever lies behind it.
  return interactive ? (
    <Pressable role="button" aria-label="Tarn" onPress={celebrate} style={stageStyle}>
      {figure}
    </Pressable>
  ) : (
    <View style={[stageStyle, { pointerEvents: 'none' }]}>{figure}</View>
  )
}

/**
 * Positioned absolutely, so both circles take up no room and the stage centers them behind the
 * figure.
 */
function Aura({ side, color, ring }: { side: number; color: string; ring?: string }) {
  return (
    <View
      style={[
        styles.aura,
        { width: side, height: side, borderRadius: side / 2, backgroundColor: color },
        ring !== undefined && { borderWidth: 1, borderColor: ring },
      ]}
    />
  )
}

/** The turning pinwheel. It replaces the still one that is part of the face. */
function Pinwheel({ size, turnMs }: { size: number; turnMs: number }) {
  const angle = useSharedValue(0)
  useEffect(() => {
    angle.set(0)
    // Each turn starts again at 0 without reversing. Since 360 degrees looks the same as 0, the
    // jump can't be seen, and the linear easing keeps the speed even.
    angle.set(withRepeat(withTiming(360, { duration: turnMs, easing: Easing.linear }), -1))
    return () => cancelAnimation(angle)
  }, [turnMs, angle])
  const turning = useAnimatedStyle(() => ({ transform: [{ rotate: `${angle.get()}deg` }] }))
  // At size 96, the side is 27, the top -7 and the left edge 34.5, which centers the pinwheel over
  // the head.
  const side = Math.round(size * 0.28)
  return (
    <Animated.View
      style={[{ position: 'absolute', top: -Math.round(side * 0.25), left: (size - side) / 2 }, turning]}
    >
      <TarnMark size={side} />
    </Animated.View>
  )
}

const styles = StyleSheet.create({
  stage: { alignItems: 'center', justifyContent: 'center' },
  aura: { position: 'absolute' },
})
