// Words that are read to their end, however many there are: where drawing them would hold up the app, the rest comes
// when it is asked for.
import { type ReactNode, useState } from 'react'
import { Text } from 'react-native'
import { useT } from '@/i18n'
import { useColors, weights } from '../theme/theme'
import { PORTION, portionOf, quickToDraw } from './quickToDraw'
import { textColor } from './textColor'

/** What stands for a text wherever a text draws more than a name. */
export function inPortions(text: string): ReactNode {
  return text.length > PORTION ? <Portions text={text} /> : quickToDraw(text)
}

function Portions({ text }: { text: string }) {
  const [portions, setPortions] = useState(1)
  const shown = portionOf(text, portions)
  return (
    <>
      {quickToDraw(shown)}
      {shown !== text && <MoreWords onPress={() => setPortions(portions + 1)} />}
    </>
  )
}

/** The last words of a text that isn't drawn to its end. */
export function MoreWords({ onPress }: { onPress: () => void }) {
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
