// Handles the Escape key, and the VoiceOver gesture that replaces it, on a page that covers another one.
import { useIsFocused } from 'expo-router'
import type { ViewProps } from 'react-native'
import { useEscapeKeyProps } from '@/platform/escapeKey'
import { useIsVisible } from '@/ui/consent/screenVisibility'

/** Returns the props for the root view of the page. */
export function usePageEscapeKeyProps(onEscape: () => void): ViewProps {
  const isVisible = useIsVisible()
  // False if another page covers this one. That page then handles the key.
  const isFocused = useIsFocused()
  return useEscapeKeyProps(onEscape, isVisible && isFocused)
}
