// Escape, and the gesture of VoiceOver that stands for it, on a page that lies over another one.
import { useIsFocused } from 'expo-router'
import type { ViewProps } from 'react-native'
import { useEscape } from '@/platform/escapeKey'
import { useInSight } from '@/ui/consent/layers'

/** For the view that holds the page. */
export function usePageEscape(onEscape: () => void): ViewProps {
  const inSight = useInSight()
  // Not while another page lies over it, which has the keys then.
  const isFocused = useIsFocused()
  return useEscape(onEscape, inSight && isFocused)
}
