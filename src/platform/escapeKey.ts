// Closes a page or overlay with VoiceOver's escape gesture.
import type { ViewProps } from 'react-native'

export const useEscapeKeyProps = (onEscape: () => void, _isVisible: boolean): ViewProps => ({
  onAccessibilityEscape: onEscape,
})
