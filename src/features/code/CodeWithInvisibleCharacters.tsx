// A stretch of code in which nothing hides: what shows nothing, or turns the rest of its line, has a mark. What is
// copied stays as it is: browsers leave the mark out and take the character, phones select no such line.
import { useState } from 'react'
import { Platform, type TextStyle } from 'react-native'
import { type MarkedCodePart, markHiddenCharacters } from '@/i18n/visibleText'
import { Text } from '@/ui/text/Text'
import { renderTextInPortions, ShowMoreTextLink } from '@/ui/text/textPortions'
import { themedStyles } from '@/ui/theme/theme'

export const canSelectCodeLine = (line: string): boolean =>
  Platform.OS === 'web' || markHiddenCharacters(line) === null

export function CodeWithInvisibleCharacters({ text }: { text: string }) {
  const parts = markHiddenCharacters(text)
  return parts ? <CodeParts parts={parts} /> : renderTextInPortions(text)
}

/** More than any honest line has. */
const PARTS_PER_STEP = 400

function CodeParts({ parts }: { parts: readonly MarkedCodePart[] }) {
  const [maxParts, setMaxParts] = useState(PARTS_PER_STEP)
  return (
    <>
      {parts.slice(0, maxParts).map((part, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part has no other name than its place
        <CodePartText key={i} {...part} />
      ))}
      {parts.length > maxParts && <ShowMoreTextLink onPress={() => setMaxParts(maxParts + PARTS_PER_STEP)} />}
    </>
  )
}

function CodePartText({ text, mark }: MarkedCodePart) {
  const styles = useStyles()
  if (!mark) return renderTextInPortions(text)
  return (
    <>
      <Text style={styles.mark}>{mark}</Text>
      {Platform.OS === 'web' && <Text style={HIDDEN_CHARACTER_STYLE}>{text}</Text>}
    </>
  )
}

/** Turns nothing but itself. */
const HIDDEN_CHARACTER_STYLE = { unicodeBidi: 'isolate', fontSize: 0 } as TextStyle

const useStyles = themedStyles(colors => ({
  mark: { userSelect: 'none', color: colors.danger, fontWeight: '700' },
}))
