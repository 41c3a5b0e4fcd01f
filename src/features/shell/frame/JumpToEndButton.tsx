// Button above the composer that scrolls to the newest reply. The transcript controls it.
import { createContext, useContext, useEffect, useMemo, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import Animated, { type SharedValue, useAnimatedStyle, useSharedValue, withTiming } from '@/platform/motion'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { motion as durations, easeOutTiming } from '@/ui/theme/animationTimings'
import { radii, sizes, themedStyles, useColors } from '@/ui/theme/theme'

interface JumpToEnd {
  /** From 0 (hidden) to 1 (visible). Animated by the transcript. */
  visible: SharedValue<number>
  /** Sets what a press does. Null removes the button. */
  setTarget: (jump: (() => void) | null) => void
  /** Shows a dot if replies have arrived below the visible part of the chat. */
  setUnseen: (unseen: boolean) => void
}

export const JumpToEndContext = createContext<JumpToEnd | null>(null)

/** Returns null outside of a frame. */
export function useJumpToEnd(): JumpToEnd | null {
  return useContext(JumpToEndContext)
}

/** `following` is true while the list stays scrolled to its end. */
export interface JumpToEndScrollState {
  readonly following: boolean
  /** New entries have arrived below the visible ones. */
  readonly unseen: boolean
}

/** Shows the button when the reader scrolls away from the end, and hides it at the end. */
export function updateJumpButton(
  { visible, setUnseen }: JumpToEnd,
  { following, unseen }: JumpToEndScrollState,
): void {
  visible.set(withTiming(following ? 0 : 1, easeOutTiming(durations.appear)))
  setUnseen(unseen)
}

/** Connects the button to the focused screen's list. All screens of the frame share one button. */
export function useJumpButtonTarget(
  focused: boolean,
  jumpToEnd: () => void,
  getFollowState: () => JumpToEndScrollState,
): void {
  const jump = useJumpToEnd()
  useEffect(() => {
    if (!jump || !focused) return
    const { following, unseen } = getFollowState()
    jump.visible.set(following ? 0 : 1)
    jump.setUnseen(unseen)
    jump.setTarget(jumpToEnd)
    return () => {
      jump.visible.set(0)
      jump.setUnseen(false)
      jump.setTarget(null)
    }
  }, [focused, jump, jumpToEnd, getFollowState])
}

/** State of the button, for the frame. `handle` is what the transcript gets from `useJumpToEnd`. */
export function useJumpToEndButtonState() {
  const visible = useSharedValue(0)
  const [target, setTarget] = useState<{ jump: () => void } | null>(null)
  const [unseen, setUnseen] = useState(false)
  const handle = useMemo<JumpToEnd>(
    () => ({ visible, setUnseen, setTarget: jump => setTarget(jump && { jump }) }),
    [visible],
  )
  return { handle, jump: target?.jump ?? null, unseen, visible }
}

interface JumpToEndButtonProps {
  onJump: () => void
  unseen: boolean
  visible: SharedValue<number>
  composerGrowth: SharedValue<number>
  /** Distance from the bottom edge of the composer block. */
  bottom: number
}

export function JumpToEndButton({ onJump, unseen, visible, composerGrowth, bottom }: JumpToEndButtonProps) {
  const t = useT()
  const styles = useStyles()
  const colors = useColors()
  const motion = useAnimatedStyle(() => {
    const visibility = visible.get()
    return {
      display: visibility > 0 ? 'flex' : 'none',
      opacity: visibility,
      transform: [{ translateY: -composerGrowth.get() }, { scale: 0.8 + 0.2 * visibility }],
    }
  })
  return (
    <Animated.View style={[styles.place, { bottom }, motion]} testID="session-jump-button">
      <Pressable
        testID="session-jump-pressable"
        accessibilityRole="button"
        accessibilityLabel={unseen ? t('Jump to latest, new replies') : t('Jump to latest')}
        hitSlop={6}
        onPress={() => {
          haptics.selection()
          onJump()
        }}
        style={({ pressed }) => [styles.circle, pressed && { backgroundColor: colors.fillHover }]}
      >
        <View style={styles.down} testID="session-jump-arrow">
          <Icon name="send" size={sizes.iconSm} color={colors.ink} />
        </View>
      </Pressable>
      {unseen && <View style={styles.dot} />}
    </Animated.View>
  )
}

const useStyles = themedStyles(colors => ({
  place: { position: 'absolute', right: 16 },
  circle: {
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.pill,
    backgroundColor: colors.popoverSolid,
    shadowColor: colors.shadow,
    shadowOffset: { width: 0, height: 2 },
    shadowRadius: 8,
    shadowOpacity: 0.14,
    elevation: 4,
  },
  down: { transform: [{ rotate: '180deg' }] },
  dot: {
    position: 'absolute',
    top: 0,
    right: 0,
    width: sizes.dot,
    height: sizes.dot,
    borderRadius: radii.pill,
    backgroundColor: colors.accent,
    pointerEvents: 'none',
  },
}))
