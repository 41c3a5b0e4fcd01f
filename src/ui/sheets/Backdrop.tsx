// The button behind a sheet or a menu: a tap anywhere else closes it.
import { Platform, Pressable, StyleSheet } from 'react-native'

// Keyboards have Escape; phones must be able to reach it.
const NOT_TABBABLE = Platform.OS === 'web' ? { tabIndex: -1 as const } : undefined

interface BackdropProps {
  label: string
  onPress: () => void
  disabled?: boolean
}

export function Backdrop({ label, onPress, disabled }: BackdropProps) {
  return (
    <Pressable
      {...NOT_TABBABLE}
      style={StyleSheet.absoluteFill}
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
    />
  )
}
