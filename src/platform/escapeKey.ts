// Closes what lies over a page by the gesture of VoiceOver that stands for "away with it".
import type { ViewProps } from 'react-native'

export const useEscape = (onEscape: () => void, _inSight: boolean): ViewProps => ({
  onAccessibilityEscape: onEscape,
})
