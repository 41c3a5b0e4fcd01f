// The title of a page, which gives way as the page is scrolled.

import Animated, { interpolate, type SharedValue, useAnimatedStyle } from '@/platform/motion'
import { AppText } from '@/ui/text/AppText'

/** In points of scrolling. */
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
