// Makes the composer grow slightly while the user holds the plus button. On Android, also removes its shadow while the
// keyboard moves, because the shadow would be redrawn in every frame.
import { useEffect } from 'react'
import { Platform } from 'react-native'
import { useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import { onAppStateChange } from '@/platform/appState'
import { Easing, useAnimatedStyle, useSharedValue, withDelay, withTiming } from '@/platform/motion'
import { useElevation } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'

const EASE = Easing.out(Easing.cubic)
const SWELL_SCALE = 0.03

export function useComposerPressAnimation() {
  const elevationStyle = useElevation().composer
  const { keyboardOpen, keyboardAnimating } = useSessionInsets()
  const swellProgress = useSharedValue(0)
  const animatedStyle = useAnimatedStyle(() => {
    const isFlat = Boolean(keyboardOpen?.get() || keyboardAnimating?.get())
    return {
      transform: [{ scale: 1 + SWELL_SCALE * swellProgress.get() }],
      ...(Platform.OS === 'android' && { elevation: isFlat ? 0 : elevationStyle.elevation }),
    }
  })
  const swell = useStableCallback((isPressed: boolean) => {
    swellProgress.set(
      isPressed
        ? withDelay(120, withTiming(1, { duration: 180, easing: EASE }))
        : withTiming(0, { duration: 160, easing: EASE }),
    )
  })
  // If the user leaves the app while holding the button, no release event arrives.
  useEffect(() => onAppStateChange(() => swellProgress.set(0)), [swellProgress])
  return { style: [elevationStyle, animatedStyle], swell }
}
