// The area behind a sheet or a menu, which closes it when pressed.
import { Platform, Pressable, StyleSheet } from 'react-native'

// In browsers, the Tab key skips this button, because the Escape key does the same. On phones, screen readers need to
// reach the button.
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
