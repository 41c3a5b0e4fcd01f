/*
 * Renders the centered title that the wizard's steps put above their content, marked as a heading
 * for screen readers, with a quieter line below it if a subtitle is given.
 */
import { View } from 'react-native'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space } from '@/ui/theme/theme'

export function WizardStepHeading({ title, subtitle }: { title: string; subtitle?: string }) {
  return (
    <View style={{ gap: space.md, alignItems: 'center' }}>
      <AppText variant="hero" tone="ink" role="heading" style={CENTERED_TEXT}>
        {title}
      </AppText>
      {subtitle && (
        <AppText tone="inkSecondary" style={CENTERED_TEXT}>
          {subtitle}
        </AppText>
      )}
    </View>
  )
}
