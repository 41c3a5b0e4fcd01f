// A round button next to a text field: a small disc in a larger touch area.
import { type ReactNode, useState } from 'react'
import { Pressable, View } from 'react-native'
import { immediatePressProps } from '@/platform/immediatePressProps'
import { Icon, type IconName } from '../icons/Icon'
import { centeredCircleStyle, sizes, themedStyles, useColors } from '../theme/theme'
import { pressOnce } from './repeatedPressGuard'

export interface RoundButtonProps {
  icon: IconName
  label: string
  hint?: string
  onPress?: () => void
  /** Called after a long press, instead of `onPress`. */
  onLongPress?: () => void
  onPressedChange?: (pressed: boolean) => void
  /** Calls `onPress` on touch, not on release. */
  actOnPressIn?: boolean
  /** Inverts the colors of icon and background. */
  primary?: boolean
  accent?: boolean
  disabled?: boolean
  /** Replaces the icon. */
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
    // Makes the keyboard's focus ring round.
    borderRadius: sizes.touch / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  disc: { ...centeredCircleStyle(DISC_SIZE), backgroundColor: colors.fillSecondary },
  primary: { backgroundColor: colors.ink },
  accent: { backgroundColor: colors.accent },
}))
