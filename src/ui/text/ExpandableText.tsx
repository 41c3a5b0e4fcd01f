// A text that the user agrees to: its beginning, and all of it one press away.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { PillButton } from '../forms/PillButton'
import { space } from '../theme/theme'
import { AppText, type AppTextProps } from './AppText'
import { VerbatimText } from './Text'
import { useTruncatedText } from './useTruncatedText'

interface ExpandableTextProps extends Pick<AppTextProps, 'variant' | 'style'> {
  /** As `visibleText` writes it. */
  text: string
  lines: number
}

export function ExpandableText({ text, lines, ...textStyle }: ExpandableTextProps) {
  const t = useT()
  const [expanded, setExpanded] = useState(false)
  // Empty lines would take the place of what is agreed to.
  const shown = expanded ? text : text.replace(/\n\s*\n/g, '\n')
  const { isTruncated, textProps } = useTruncatedText(shown, lines, expanded)
  return (
    <View style={{ gap: space.md }}>
      {/* Another text may fill the same lines, and would be taken to be as long. */}
      <AppText key={text} {...textStyle} {...textProps}>
        <VerbatimText>{shown}</VerbatimText>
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
