// Escape, and the gesture of VoiceOver that stands for it, on a page that lies over another one.
import { useIsFocused } from 'expo-router'
import type { ViewProps } from 'react-native'
import { useEscapeKeyProps } from '@/platform/escapeKey'
import { useIsVisible } from '@/ui/consent/coveringWindows'

/** For the view that holds the page. */
export function usePageEscapeKeyProps(onEscape: () => void): ViewProps {
  const isVisible = useIsVisible()
  // Not while another page lies over it, which has the keys then.
  const isFocused = useIsFocused()
  return useEscapeKeyProps(onEscape, isVisible && isFocused)
}
