// Renders long texts in portions, because rendering everything at once would block the app. A link at the end shows
// more.
import { type ReactNode, useState } from 'react'
import { Text } from 'react-native'
import { useT } from '@/i18n'
import { useColors, weights } from '../theme/theme'
import { firstTextPortions, MAX_TEXT_PORTION_CHARACTERS, splitTextForFastRendering } from './optimizeText'
import { textColor } from './textColor'

/** For texts without a line limit. Renders a long text in portions, with a link at the end to show more. */
export function renderTextInPortions(text: string): ReactNode {
  return text.length > MAX_TEXT_PORTION_CHARACTERS ? (
    <PortionedText text={text} />
  ) : (
    splitTextForFastRendering(text)
  )
}

function PortionedText({ text }: { text: string }) {
  const [portions, setPortions] = useState(1)
  const shown = firstTextPortions(text, portions)
  return (
    <>
      {splitTextForFastRendering(shown)}
      {shown !== text && <ShowMoreTextLink onPress={() => setPortions(portions + 1)} />}
    </>
  )
}

/** The link at the end of a text that isn't rendered completely. */
export function ShowMoreTextLink({ onPress }: { onPress: () => void }) {
  const t = useT()
  const colors = useColors()
  return (
    <Text
      role="button"
      onPress={onPress}
      style={{ color: textColor(colors, 'accent'), fontWeight: weights.medium }}
    >
      {`… ${t('Show more')}`}
    </Text>
  )
}
