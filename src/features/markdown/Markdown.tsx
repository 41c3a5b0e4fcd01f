// Renders Markdown, such as the replies of agents and documents. The text may still be streaming.
import { memo, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { createMemo } from '@/tarn/memo'
import { ErrorBoundary } from '@/ui/faults/ErrorBoundary'
import { PillButton } from '@/ui/forms/PillButton'
import { noteOpenWork, openProbeNow } from '@/ui/perf/chatOpenTimingProbe'
import { AppText } from '@/ui/text/AppText'
import { useReduceMotion } from '@/ui/theme/reduceMotion'
import { space } from '@/ui/theme/theme'
import { BlockView } from './blocks/BlockView'
import { MarkdownMuted, MarkdownSelectable, type WordFadeIn } from './markdownContexts'
import { useStreamedText } from './reveal/useStreamedText'
import { useWordFade } from './reveal/useWordFade'
import { useIsCurrentSearchResult } from './search/searchHighlight'
import { MAX_RENDER_COST, StreamedMarkdownTruncator } from './text/renderCostLimit'
import {
  type MarkdownChunk,
  type ParsedMarkdown,
  parseMarkdownInChunks,
  StreamedMarkdownParser,
} from './text/streamedMarkdownParser'
import { InlineVisualSheetHost } from './visuals/InlineVisualSheet'

interface MarkdownProps {
  text: string
  /** Makes the text less prominent. Currently, only the gallery uses this. */
  muted?: boolean
  /** Whether the reply is still being written. */
  streaming?: boolean
  /** Whether words fade in when they first appear. With `streaming`, they always do. */
  animate?: boolean
  /** Default true. */
  selectable?: boolean
}

/**
 * Number of portions of a long text to render at once if it contains the current search match. A portion costs up to
 * `MAX_RENDER_COST`. A match further down stays hidden until the user presses "Show more".
 */
const PORTIONS_WITH_MATCH = 4

const cachedMarkdown = createMemo<ParsedMarkdown>(128)

/** If the text can't be rendered as Markdown, it is shown as it was written. */
export const Markdown = memo(function Markdown(props: MarkdownProps) {
  return (
    <ErrorBoundary fallback={() => <AppText variant="reply">{props.text}</AppText>}>
      <FormattedMarkdown {...props} />
    </ErrorBoundary>
  )
})

function FormattedMarkdown({
  text,
  muted = false,
  streaming = false,
  animate = false,
  selectable = true,
}: MarkdownProps) {
  const reduceMotion = useReduceMotion()
  const visibleText = useStreamedText(text, streaming)
  const { chunks: allChunks, count } = useParsedMarkdown(visibleText, streaming)
  const [portions, setPortions] = useState(1)
  // Show more of the text if it contains the search match, which may be hidden behind "Show more".
  const isFound = useIsCurrentSearchResult()
  const [truncator] = useState(() => new StreamedMarkdownTruncator())
  const chunks = truncator.truncate(
    allChunks,
    visibleText,
    MAX_RENDER_COST * Math.max(portions, isFound ? PORTIONS_WITH_MATCH : 1),
  )
  const fade = useWordFade(count, animate || streaming, reduceMotion)
  return (
    <MarkdownSelectable value={selectable}>
      <MarkdownMuted value={muted}>
        <InlineVisualSheetHost>
          <View style={{ gap: space.lg }}>
            {chunks.map((chunk, i) => (
              <ChunkBlocks
                // biome-ignore lint/suspicious/noArrayIndexKey: chunks have no id
                key={i}
                chunk={chunk}
                fade={fade && hasFadingWords(chunk, fade.from) ? fade : null}
                streaming={streaming && i === allChunks.length - 1}
              />
            ))}
            {chunks !== allChunks && <ShowMoreButton onPress={() => setPortions(portions + 1)} />}
          </View>
        </InlineVisualSheetHost>
      </MarkdownMuted>
    </MarkdownSelectable>
  )
}

function ShowMoreButton({ onPress }: { onPress: () => void }) {
  const t = useT()
  return <PillButton tall label={t('Show more')} onPress={onPress} style={{ alignSelf: 'flex-start' }} />
}

function useParsedMarkdown(text: string, streaming: boolean): ParsedMarkdown {
  // Exists only while the reply streams, so that a complete text doesn't keep the parser's state in memory.
  const [parser, setParser] = useState<StreamedMarkdownParser | null>(null)
  if (streaming !== (parser !== null)) setParser(streaming ? new StreamedMarkdownParser() : null)
  return parseWithTiming(text, parser)
}

/** While test builds measure how a chat opens, also records how long parsing takes. */
function parseWithTiming(text: string, parser: StreamedMarkdownParser | null): ParsedMarkdown {
  const start = openProbeNow()
  const parsedMarkdown = parser ? parser.parse(text) : cachedMarkdown(text, () => parseMarkdownInChunks(text))
  const elapsedMs = start > 0 ? openProbeNow() - start : 0
  if (elapsedMs >= 1) noteOpenWork('md', elapsedMs)
  return parsedMarkdown
}

function hasFadingWords(chunk: MarkdownChunk, firstFadingWord: number): boolean {
  return (chunk.ranges.at(-1)?.[1] ?? 0) > firstFadingWord
}

/** A group of blocks. React skips all of them while none of them changes. */
const ChunkBlocks = memo(function ChunkBlocks({
  chunk: { blocks, ranges },
  fade,
  streaming,
}: {
  chunk: MarkdownChunk
  fade: WordFadeIn | null
  streaming: boolean
}) {
  return blocks.map((block, i) => (
    <BlockView
      // biome-ignore lint/suspicious/noArrayIndexKey: blocks have no id
      key={i}
      block={block}
      fade={fade && (ranges[i]?.[1] ?? 0) > fade.from ? fade : null}
      deferHighlight={streaming && i === blocks.length - 1}
    />
  ))
})
