// The button behind a sheet or a menu: a tap anywhere else closes it.
import { Platform, Pressable, StyleSheet } from 'react-native'

// Keyboards have Escape; phones must be able to reach it.
const OUT_OF_THE_TAB_ORDER = Platform.OS === 'web' ? { tabIndex: -1 as const } : undefined

interface BackdropProps {
  label: string
  onPress: () => void
  disabled?: boolean
}

export function Backdrop({ label, onPress, disabled }: BackdropProps) {
  return (
    <Pressable
      {...OUT_OF_THE_TAB_ORDER}
      style={StyleSheet.absoluteFill}
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
    />
  )
}
