// Page title that shrinks and fades while the user scrolls down.

import Animated, { interpolate, type SharedValue, useAnimatedStyle } from '@/platform/motion'
import { AppText } from '@/ui/text/AppText'

/** Scroll distance in points over which the title fades. */
const FADE_DISTANCE = 48

export function ShrinkingTitle({ title, scrollY }: { title: string; scrollY: SharedValue<number> }) {
  const style = useAnimatedStyle(() => ({
    opacity: interpolate(scrollY.value, [0, FADE_DISTANCE], [1, 0.2], 'clamp'),
    transform: [{ scale: interpolate(scrollY.value, [0, FADE_DISTANCE], [1, 0.9], 'clamp') }],
  }))
  return (
    <Animated.View style={[{ transformOrigin: 'left center' }, style]}>
      <AppText variant="pageTitle" tone="ink" role="heading">
        {title}
      </AppText>
    </Animated.View>
  )
}
