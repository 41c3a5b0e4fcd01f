// The one view through which the app shows what agents write, finished or still streaming.
import { memo, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { createMemo } from '@/tarn/memo'
import { ErrorBoundary } from '@/ui/faults/ErrorBoundary'
import { PillButton } from '@/ui/forms/PillButton'
import { noteOpenWork, openProbeNow } from '@/ui/perf/chatOpenTimeProbe'
import { AppText } from '@/ui/text/AppText'
import { useReduceMotion } from '@/ui/theme/reduceMotion'
import { space } from '@/ui/theme/theme'
import { BlockView } from './blocks/BlockView'
import { MarkdownMuted, MarkdownSelectable, type WordFadeState } from './markdownContexts'
import { useStreamedText } from './reveal/useStreamedText'
import { useWordFade } from './reveal/useWordFade'
import { useHasCurrentSearchMatch } from './search/searchHighlight'
import { MAX_RENDER_COST, StreamedRenderCostLimiter } from './text/renderCostLimit'
import {
  type MarkdownPage,
  type ParsedMarkdown,
  parseMarkdownPages,
  StreamedMarkdownParser,
} from './text/streamedMarkdownParser'
import { VisualSheetHost } from './visuals/VisualSheet'

interface MarkdownProps {
  text: string
  /** Quieter, as for what an agent thinks. */
  muted?: boolean
  /** A reply that is still growing. */
  streaming?: boolean
  /** Words fade in when they first appear. */
  animate?: boolean
  /** Default true. */
  selectable?: boolean
}

/** A search looks through so much of a long text, which is drawn at once for it. */
const PORTIONS_WITH_MATCH = 4

const cachedMarkdown = createMemo<ParsedMarkdown>(128)

/** What can't be drawn can still be read as it was written. */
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
  const { pages: allPages, count } = useParsedMarkdown(visibleText, streaming)
  const [portions, setPortions] = useState(1)
  // What was found may stand in the part that is folded away.
  const isFound = useHasCurrentSearchMatch()
  const [growingPortion] = useState(() => new StreamedRenderCostLimiter())
  const pages = growingPortion.limitPages(
    allPages,
    visibleText,
    MAX_RENDER_COST * Math.max(portions, isFound ? PORTIONS_WITH_MATCH : 1),
  )
  const fade = useWordFade(count, animate || streaming, reduceMotion)
  return (
    <MarkdownSelectable value={selectable}>
      <MarkdownMuted value={muted}>
        <VisualSheetHost>
          <View style={{ gap: space.lg }}>
            {pages.map((page, i) => (
              <PageBlocks
                // biome-ignore lint/suspicious/noArrayIndexKey: a page has no other name than its place
                key={i}
                page={page}
                fade={fade && endsAfterWord(page, fade.from) ? fade : null}
                growing={streaming && i === allPages.length - 1}
              />
            ))}
            {pages !== allPages && <ShowMoreButton onPress={() => setPortions(portions + 1)} />}
          </View>
        </VisualSheetHost>
      </MarkdownMuted>
    </MarkdownSelectable>
  )
}

function ShowMoreButton({ onPress }: { onPress: () => void }) {
  const t = useT()
  return <PillButton tall label={t('Show more')} onPress={onPress} style={{ alignSelf: 'flex-start' }} />
}

function useParsedMarkdown(text: string, streaming: boolean): ParsedMarkdown {
  // Lives as long as the reply streams, so that a finished text doesn't keep what was read of it.
  const [stream, setStream] = useState<StreamedMarkdownParser | null>(null)
  if (streaming !== (stream !== null)) setStream(streaming ? new StreamedMarkdownParser() : null)
  return parseWithTiming(text, stream)
}

function parseWithTiming(text: string, stream: StreamedMarkdownParser | null): ParsedMarkdown {
  const start = openProbeNow()
  const parsedMarkdown = stream ? stream.parse(text) : cachedMarkdown(text, () => parseMarkdownPages(text))
  const elapsedMs = start > 0 ? openProbeNow() - start : 0
  if (elapsedMs >= 1) noteOpenWork('md', elapsedMs)
  return parsedMarkdown
}

function endsAfterWord(page: MarkdownPage, word: number): boolean {
  return (page.ranges.at(-1)?.[1] ?? 0) > word
}

/** Some blocks in a row, which are skipped together while nothing in them changes. */
const PageBlocks = memo(function PageBlocks({
  page: { blocks, ranges },
  fade,
  growing,
}: {
  page: MarkdownPage
  fade: WordFadeState | null
  growing: boolean
}) {
  return blocks.map((block, i) => (
    <BlockView
      // biome-ignore lint/suspicious/noArrayIndexKey: a block has no other name than its place
      key={i}
      block={block}
      fade={fade && (ranges[i]?.[1] ?? 0) > fade.from ? fade : null}
      deferHighlight={growing && i === blocks.length - 1}
    />
  ))
})
