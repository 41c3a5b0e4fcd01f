// Closes what lies over a page by the gesture of VoiceOver that stands for "away with it".
import type { ViewProps } from 'react-native'

export const useEscapeKeyProps = (onEscape: () => void, _isVisible: boolean): ViewProps => ({
  onAccessibilityEscape: onEscape,
})
