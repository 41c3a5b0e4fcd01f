// Page of a chat without messages. Shows a greeting between header and composer, which fades out while the user types.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { ScrollView } from '@/ui/lists/ScrollView'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { sizes, useColors } from '@/ui/theme/theme'
import { useIsShortWindow } from '@/ui/windowShape'
import { HiddenWhileTyping } from './HiddenWhileTyping'
import { COMPOSER_FADE, useSessionLayout } from './sessionScreenLayout'

export function GreetingPage({ children }: { children: ReactNode }) {
  const { top, pageTop, bottom, composerGrowth, settled } = useSessionLayout()
  const isShortWindow = useIsShortWindow()
  const { paper } = useColors()
  const coveredHeight = bottom + composerGrowth
  return (
    <>
      <ScrollView
        style={{ opacity: settled ? 1 : 0 }}
        contentContainerStyle={{
          flexGrow: 1,
          alignItems: 'center',
          paddingTop: isShortWindow ? pageTop : top,
          paddingBottom: bottom,
          paddingHorizontal: sizes.screenPadding,
        }}
        alwaysBounceVertical
        keyboardDismissMode="interactive"
        showsVerticalScrollIndicator={false}
      >
        <View style={FLEXIBLE_SPACE} />
        <HiddenWhileTyping>{children}</HiddenWhileTyping>
        {/* Reserves the height by which the composer grows, so that the greeting moves only if it would be covered. */}
        <View style={[FLEXIBLE_SPACE, { minHeight: composerGrowth }]} />
      </ScrollView>
      {/* Covers the page behind a tall composer, so that nothing shows through between the chips above it. */}
      {composerGrowth > 0 && (
        <GradualFade
          edge="bottom"
          height={coveredHeight}
          solid={coveredHeight - COMPOSER_FADE}
          color={paper}
        />
      )}
    </>
  )
}

/** Style of the spaces above and below the greeting. Each takes up half of the free height. */
const FLEXIBLE_SPACE = { flexGrow: 1, flexBasis: 0 } as const
