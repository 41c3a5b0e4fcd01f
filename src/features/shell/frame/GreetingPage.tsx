// The page of a chat in which nothing was said yet: a greeting between header and composer, which makes way for whoever
// types.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { ScrollView } from '@/ui/lists/ScrollView'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { sizes, useColors } from '@/ui/theme/theme'
import { useIsShortWindow } from '@/ui/windowShape'
import { HiddenWhileTyping } from './HiddenWhileTyping'
import { COMPOSER_FADE, useSessionLayout } from './sessionLayout'

export function GreetingPage({ children }: { children: ReactNode }) {
  const { top, pageTop, bottom, composerGrowth, settled } = useSessionLayout()
  const isLow = useIsShortWindow()
  const { paper } = useColors()
  const coveredHeight = bottom + composerGrowth
  return (
    <>
      <ScrollView
        style={{ opacity: settled ? 1 : 0 }}
        contentContainerStyle={{
          flexGrow: 1,
          alignItems: 'center',
          paddingTop: isLow ? pageTop : top,
          paddingBottom: bottom,
          paddingHorizontal: sizes.screenPadding,
        }}
        alwaysBounceVertical
        keyboardDismissMode="interactive"
        showsVerticalScrollIndicator={false}
      >
        <View style={FLEXIBLE_SPACE} />
        <HiddenWhileTyping>{children}</HiddenWhileTyping>
        {/* Only a composer that reaches up to it moves it. */}
        <View style={[FLEXIBLE_SPACE, { minHeight: composerGrowth }]} />
      </ScrollView>
      {/* Nothing shows through between the chips above a tall composer. */}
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

/** Of the room that is left. */
const FLEXIBLE_SPACE = { flexGrow: 1, flexBasis: 0 } as const
