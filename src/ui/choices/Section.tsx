// A small heading above a card.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'

export interface SectionProps {
  title: string
  children?: ReactNode
  testID?: string
}

/**
 * The title is indented by `space.xl`, the default row padding in `ChoiceCard`, so it lines up
 * with the text of the rows. The children keep the full width.
 */
export function Section({ title, children, testID }: SectionProps) {
  return (
    <View style={{ gap: space.md }} testID={testID}>
      <AppText variant="captionMedium" tone="inkSecondary" role="heading" style={{ marginLeft: space.xl }}>
        {title}
      </AppText>
      {children}
    </View>
  )
}
