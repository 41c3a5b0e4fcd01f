// The round buttons beside a text that is being written: a small disc in a target that a thumb can't miss.
import { type ReactNode, useState } from 'react'
import { Pressable, View } from 'react-native'
import { immediatePressProps } from '@/platform/immediatePressProps'
import { Icon, type IconName } from '../icons/Icon'
import { centeredCircleStyle, sizes, themedStyles, useColors } from '../theme/theme'
import { pressOnce } from './pressOnce'

export interface RoundButtonProps {
  icon: IconName
  label: string
  hint?: string
  onPress?: () => void
  /** In place of `onPress` after a long press. */
  onLongPress?: () => void
  onPressedChange?: (pressed: boolean) => void
  /** Acts on touch, not on release. */
  actOnPressIn?: boolean
  /** Ink on paper, turned around. */
  primary?: boolean
  accent?: boolean
  disabled?: boolean
  /** In place of the icon. */
  children?: ReactNode
}

const LONG_PRESS_MS = 400

export function RoundButton({
  icon,
  label,
  hint,
  onPress,
  onLongPress,
  onPressedChange,
  actOnPressIn = false,
  primary = false,
  accent = false,
  disabled = false,
  children,
}: RoundButtonProps) {
  const styles = useStyles()
  const { ink, paper, onColor } = useColors()
  const [guard] = useState(() => pressOnce())
  const color = accent ? onColor : primary ? paper : ink
  return (
    <Pressable
      role="button"
      aria-label={label}
      accessibilityHint={hint}
      aria-disabled={disabled}
      disabled={disabled}
      delayLongPress={LONG_PRESS_MS}
      onPressIn={() => onPressedChange?.(true)}
      onPressOut={() => onPressedChange?.(false)}
      onPress={onPress && (() => guard.press(onPress))}
      onLongPress={onLongPress}
      {...(actOnPressIn && onPress && immediatePressProps(() => guard.pressIn(onPress)))}
      style={({ pressed }) => [styles.target, pressed && { opacity: 0.7 }, disabled && { opacity: 0.4 }]}
    >
      <View style={[styles.disc, primary && styles.primary, accent && styles.accent]}>
        {children ?? <Icon name={icon} size={sizes.iconSm} color={color} />}
      </View>
    </Pressable>
  )
}

const DISC_SIZE = sizes.touch - 8

const useStyles = themedStyles(colors => ({
  target: {
    width: sizes.touch,
    height: sizes.touch,
    // Seen by the keyboard's ring.
    borderRadius: sizes.touch / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  disc: { ...centeredCircleStyle(DISC_SIZE), backgroundColor: colors.fillSecondary },
  primary: { backgroundColor: colors.ink },
  accent: { backgroundColor: colors.accent },
}))
