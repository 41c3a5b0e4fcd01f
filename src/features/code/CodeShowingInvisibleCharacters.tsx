// Code in which invisible characters, and characters that reverse the text direction, are marked. The marks are never
// copied: browsers don't select them, and on phones such a line can't be selected.
import { useState } from 'react'
import { Platform, type TextStyle } from 'react-native'
import { markInvisibleCharactersInCode, type SourceCodeSegment } from '@/i18n/invisibleCharacters'
import { renderTextInChunks, ShowMoreTextLink } from '@/ui/text/renderTextInChunks'
import { Text } from '@/ui/text/Text'
import { themedStyles } from '@/ui/theme/theme'

export const canSelectCodeLine = (line: string): boolean =>
  Platform.OS === 'web' || markInvisibleCharactersInCode(line) === null

export function CodeShowingInvisibleCharacters({ text }: { text: string }) {
  const segments = markInvisibleCharactersInCode(text)
  return segments ? <CodeSegments segments={segments} /> : renderTextInChunks(text)
}

/**
 * Number of segments to render before "Show more". Code is split at its invisible characters, and legitimate code never
 * has this many.
 */
const SEGMENTS_PER_STEP = 400

function CodeSegments({ segments }: { segments: readonly SourceCodeSegment[] }) {
  const [maxSegments, setMaxSegments] = useState(SEGMENTS_PER_STEP)
  return (
    <>
      {segments.slice(0, maxSegments).map((segment, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: segments have no id
        <CodeSegmentText key={i} {...segment} />
      ))}
      {segments.length > maxSegments && (
        <ShowMoreTextLink onPress={() => setMaxSegments(maxSegments + SEGMENTS_PER_STEP)} />
      )}
    </>
  )
}

function CodeSegmentText({ text, mark }: SourceCodeSegment) {
  const styles = useStyles()
  if (!mark) return renderTextInChunks(text)
  return (
    <>
      <Text style={styles.mark}>{mark}</Text>
      {Platform.OS === 'web' && <Text style={HIDDEN_CHARACTER_STYLE}>{text}</Text>}
    </>
  )
}

/**
 * Style of the original character, which stays in the text so that it is copied. It takes no space and can't reverse
 * the text around it.
 */
const HIDDEN_CHARACTER_STYLE = { unicodeBidi: 'isolate', fontSize: 0 } as TextStyle

const useStyles = themedStyles(colors => ({
  mark: { userSelect: 'none', color: colors.danger, fontWeight: '700' },
}))
