// Shows the beginning of a text that the user is asked to approve. A button shows the complete text.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '../forms/PillButton'
import { space } from '../theme/theme'
import { AppText, type AppTextProps } from './AppText'
import { VerbatimText } from './Text'
import { useTruncatedText } from './useTruncatedText'

interface ExpandableTextProps extends Pick<AppTextProps, 'variant' | 'style'> {
  /** Invisible characters must already be marked with `markInvisibleCharacters`. */
  text: string
  lines: number
}

export function ExpandableText({ text, lines, ...textStyle }: ExpandableTextProps) {
  const t = useT()
  const [expanded, setExpanded] = useState(false)
  // Remove empty lines, because they would leave less room for the text that the user has to approve.
  const displayedText = expanded ? text : text.replace(/\n\s*\n/g, '\n')
  const { isTruncated, textProps } = useTruncatedText(displayedText, lines, expanded)
  return (
    <View style={{ gap: space.md }}>
      {/* The `key` resets the measurement. Otherwise, a new text that fills the same lines would seem to be as long as
          the previous text. */}
      <AppText key={text} {...textStyle} {...textProps}>
        <VerbatimText>{displayedText}</VerbatimText>
      </AppText>
      {isTruncated && (
        <PillButton
          tall
          variant="link"
          label={expanded ? t('Show less') : t('Show more')}
          onPress={() => setExpanded(!expanded)}
          style={{ alignSelf: 'flex-start' }}
        />
      )}
    </View>
  )
}
