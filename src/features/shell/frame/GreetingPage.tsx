// The page of a chat in which nothing was said yet: a greeting between header and composer, which makes way for whoever
// types.
import type { ReactNode } from 'react'
import { ScrollView } from 'react-native'
import { sizes } from '@/ui/theme/theme'
import { useSessionInsets } from './sessionLayout'
import { UnlessTyping } from './UnlessTyping'

export function GreetingPage({ children }: { children: ReactNode }) {
  const { top, bottom, settled } = useSessionInsets()
  return (
    <ScrollView
      style={{ opacity: settled ? 1 : 0 }}
      contentContainerStyle={{
        flexGrow: 1,
        alignItems: 'center',
        justifyContent: 'center',
        paddingTop: top,
        paddingBottom: bottom,
        paddingHorizontal: sizes.screenPadding,
      }}
      alwaysBounceVertical
      keyboardDismissMode="interactive"
      keyboardShouldPersistTaps="handled"
      showsVerticalScrollIndicator={false}
    >
      <UnlessTyping>{children}</UnlessTyping>
    </ScrollView>
  )
}
