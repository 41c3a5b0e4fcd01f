// A stretch of code in which nothing hides: what shows nothing, or turns the rest of its line, has a mark. What is
// copied stays as it is: browsers leave the mark out and take the character, phones select no such line.
import { Platform, Text, type TextStyle } from 'react-native'
import { hiddenInCode } from '@/i18n/visibleText'
import { quickToDraw } from '@/ui/text/quickToDraw'
import { themedStyles } from '@/ui/theme/theme'

export const isSelectable = (line: string): boolean => Platform.OS === 'web' || hiddenInCode(line) === null

export function MarkedCode({ text }: { text: string }) {
  const parts = hiddenInCode(text)
  // biome-ignore lint/suspicious/noArrayIndexKey: a part has no other name than its place
  return parts ? parts.map((part, i) => <Part key={i} {...part} />) : quickToDraw(text)
}

function Part({ text, mark }: { text: string; mark?: string }) {
  const styles = useStyles()
  if (!mark) return quickToDraw(text)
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
