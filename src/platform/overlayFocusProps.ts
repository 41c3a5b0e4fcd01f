// On phones, screen readers find a new overlay by themselves, and return to their previous position when it closes.
import type { ComponentRef, Ref } from 'react'
import type { View } from 'react-native'

export function useOverlayFocusProps(_open: boolean): {
  ref?: Ref<ComponentRef<typeof View>>
  tabIndex?: -1
} {
  return {}
}
