// The round buttons beside a text that is being written: a small disc in a target that a thumb can't miss.
import { type ReactNode, useState } from 'react'
import { Pressable, View } from 'react-native'
import { actsAtOnce } from '@/platform/actsAtOnce'
import { Icon, type IconName } from '../icons/Icon'
import { disc, sizes, themedStyles, useColors } from '../theme/theme'
import { pressOnce } from './pressOnce'

export interface RoundButtonProps {
  icon: IconName
  label: string
  hint?: string
  onPress?: () => void
  /** In place of `onPress` after a long press. */
  onHold?: () => void
  onHoldStart?: (pressed: boolean) => void
  /** Acts on touch, not on release. */
  actOnPressIn?: boolean
  /** Ink on paper, turned around. */
  primary?: boolean
  accent?: boolean
  disabled?: boolean
  /** In place of the icon. */
  children?: ReactNode
}

const HOLD_MS = 400

export function RoundButton({
  icon,
  label,
  hint,
  onPress,
  onHold,
  onHoldStart,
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
      delayLongPress={HOLD_MS}
      onPressIn={() => onHoldStart?.(true)}
      onPressOut={() => onHoldStart?.(false)}
      onPress={onPress && (() => guard.press(onPress))}
      onLongPress={onHold}
      {...(actOnPressIn && onPress && actsAtOnce(() => guard.pressIn(onPress)))}
      style={({ pressed }) => [styles.target, pressed && { opacity: 0.7 }, disabled && { opacity: 0.4 }]}
    >
      <View style={[styles.disc, primary && styles.primary, accent && styles.accent]}>
        {children ?? <Icon name={icon} size={sizes.iconSm} color={color} />}
      </View>
    </Pressable>
  )
}

const DISC = sizes.touch - 8

const useStyles = themedStyles(colors => ({
  target: {
    width: sizes.touch,
    height: sizes.touch,
    // Seen by the keyboard's ring.
    borderRadius: sizes.touch / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  disc: { ...disc(DISC), backgroundColor: colors.fillSecondary },
  primary: { backgroundColor: colors.ink },
  accent: { backgroundColor: colors.accent },
}))
