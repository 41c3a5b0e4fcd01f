// A stretch of code in which nothing hides: what shows nothing, or turns the rest of its line, has a mark. What is
// copied stays as it is: browsers leave the mark out and take the character, phones select no such line.
import { useState } from 'react'
import { Platform, type TextStyle } from 'react-native'
import { type CodePart, hiddenInCode } from '@/i18n/visibleText'
import { inPortions, MoreWords } from '@/ui/text/portions'
import { Text } from '@/ui/text/Text'
import { themedStyles } from '@/ui/theme/theme'

export const isSelectable = (line: string): boolean => Platform.OS === 'web' || hiddenInCode(line) === null

export function MarkedCode({ text }: { text: string }) {
  const parts = hiddenInCode(text)
  return parts ? <Parts parts={parts} /> : inPortions(text)
}

/** More than any honest line has. */
const AT_ONCE = 400

function Parts({ parts }: { parts: readonly CodePart[] }) {
  const [most, setMost] = useState(AT_ONCE)
  return (
    <>
      {parts.slice(0, most).map((part, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a part has no other name than its place
        <Part key={i} {...part} />
      ))}
      {parts.length > most && <MoreWords onPress={() => setMost(most + AT_ONCE)} />}
    </>
  )
}

function Part({ text, mark }: CodePart) {
  const styles = useStyles()
  if (!mark) return inPortions(text)
  return (
    <>
      <Text style={styles.mark}>{mark}</Text>
      {Platform.OS === 'web' && <Text style={ALONE}>{text}</Text>}
    </>
  )
}

/** Turns nothing but itself. */
const ALONE = { unicodeBidi: 'isolate', fontSize: 0 } as TextStyle

const useStyles = themedStyles(colors => ({
  mark: { userSelect: 'none', color: colors.danger, fontWeight: '700' },
}))
