// Hears of each touch of the app, whatever the finger meets, and leaves it to that.
import { type ComponentRef, useRef } from 'react'
import { View, type ViewProps } from 'react-native'
import { useLostTouches } from './lostTouches'

export interface EveryTouchProps extends ViewProps {
  /** `isHeld` until the finger is lifted, where a button could take the rest of an earlier touch for its own. */
  onTouch: (isHeld: boolean) => void
}

/** Windows above the app count as what drew them, so the root of the app hears of all. */
export function EveryTouch({ onTouch, ...view }: EveryTouchProps) {
  const root = useRef<ComponentRef<typeof View>>(null)
  return (
    <View
      {...view}
      ref={root}
      {...useLostTouches(root)}
      onStartShouldSetResponderCapture={() => {
        onTouch(false)
        return false
      }}
    />
  )
}
