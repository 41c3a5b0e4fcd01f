// Words that are read to their end, however many there are: where drawing them would hold up the app, the rest comes
// when it is asked for.
import { type ReactNode, useState } from 'react'
import { Text } from 'react-native'
import { useT } from '@/i18n'
import { useColors, weights } from '../theme/theme'
import { firstTextPortions, MAX_TEXT_PORTION_CHARACTERS, splitTextForFastRendering } from './optimizeText'
import { textColor } from './textColor'

/** What stands for a text wherever a text draws more than a name. */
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

/** The last words of a text that isn't drawn to its end. */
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
