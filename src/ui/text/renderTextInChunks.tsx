// Renders long texts in chunks, because rendering everything at once would block the app. A link at the end shows
// more.
import { type ReactNode, useState } from 'react'
import { Text } from 'react-native'
import { useT } from '@/i18n'
import { useColors, weights } from '../theme/theme'
import { MAX_TEXT_CHUNK_LENGTH, splitTextForFastRendering, truncateToChunks } from './fastTextRendering'
import { readableTextColor } from './readableTextColor'

/** For texts without a line limit. */
export function renderTextInChunks(text: string): ReactNode {
  return text.length > MAX_TEXT_CHUNK_LENGTH ? <ChunkedText text={text} /> : splitTextForFastRendering(text)
}

function ChunkedText({ text }: { text: string }) {
  const [chunkCount, setChunkCount] = useState(1)
  const visibleText = truncateToChunks(text, chunkCount)
  return (
    <>
      {splitTextForFastRendering(visibleText)}
      {visibleText !== text && <ShowMoreTextLink onPress={() => setChunkCount(chunkCount + 1)} />}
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
      style={{ color: readableTextColor(colors, 'accent'), fontWeight: weights.medium }}
    >
      {`… ${t('Show more')}`}
    </Text>
  )
}
