// The title of a page, which gives way as the page is scrolled.

import Animated, { interpolate, type SharedValue, useAnimatedStyle } from '@/platform/motion'
import { AppText } from '@/ui/text/AppText'

/** In points of scrolling. */
const GONE_AFTER = 48

export function ShrinkingTitle({ title, scrolled }: { title: string; scrolled: SharedValue<number> }) {
  const style = useAnimatedStyle(() => ({
    opacity: interpolate(scrolled.value, [0, GONE_AFTER], [1, 0.2], 'clamp'),
    transform: [{ scale: interpolate(scrolled.value, [0, GONE_AFTER], [1, 0.9], 'clamp') }],
  }))
  return (
    <Animated.View style={[{ transformOrigin: 'left center' }, style]}>
      <AppText variant="pageTitle" tone="ink" role="heading">
        {title}
      </AppText>
    </Animated.View>
  )
}
