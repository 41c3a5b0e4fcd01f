// A phone's screen reader finds by itself what opened over the screen, and where it was before.
import type { ComponentRef, Ref } from 'react'
import type { View } from 'react-native'

export function useFocusWhileOpenProps(_open: boolean): {
  ref?: Ref<ComponentRef<typeof View>>
  tabIndex?: -1
} {
  return {}
}
