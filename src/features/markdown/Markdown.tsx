// The one view through which the app shows what agents write, finished or still streaming.
import { memo, useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { memoOf } from '@/tarn/memo'
import { Boundary } from '@/ui/faults/Boundary'
import { PillButton } from '@/ui/forms/PillButton'
import { noteOpenWork, openProbeNow } from '@/ui/perf/openProbe'
import { AppText } from '@/ui/text/AppText'
import { useReduceMotion } from '@/ui/theme/reduceMotion'
import { space } from '@/ui/theme/theme'
import { BlockView } from './blocks/BlockView'
import { MarkdownMuted, MarkdownSelectable, type WordFade } from './contexts'
import { useStreamedText } from './reveal/useStreamedText'
import { useWordFade } from './reveal/useWordFade'
import { useIsFound } from './search/searchHighlight'
import { GrowingPortion, PORTION } from './text/portion'
import { type MarkdownPage, type ReadMarkdown, readMarkdown, StreamedMarkdown } from './text/streamed'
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
const PORTIONS_SEARCHED = 4

const parsed = memoOf<ReadMarkdown>(128)

/** What can't be drawn can still be read as it was written. */
export const Markdown = memo(function Markdown(props: MarkdownProps) {
  return (
    <Boundary instead={() => <AppText variant="reply">{props.text}</AppText>}>
      <Formatted {...props} />
    </Boundary>
  )
})

function Formatted({
  text,
  muted = false,
  streaming = false,
  animate = false,
  selectable = true,
}: MarkdownProps) {
  const still = useReduceMotion()
  const shown = useStreamedText(text, streaming)
  const { pages: all, count } = useRead(shown, streaming)
  const [portions, setPortions] = useState(1)
  // What was found may stand in the part that is folded away.
  const isFound = useIsFound()
  const [portion] = useState(() => new GrowingPortion())
  const pages = portion.of(all, shown, PORTION * Math.max(portions, isFound ? PORTIONS_SEARCHED : 1))
  const fade = useWordFade(count, animate || streaming, still)
  return (
    <MarkdownSelectable value={selectable}>
      <MarkdownMuted value={muted}>
        <VisualSheetHost>
          <View style={{ gap: space.lg }}>
            {pages.map((page, i) => (
              <Page
                // biome-ignore lint/suspicious/noArrayIndexKey: a page has no other name than its place
                key={i}
                page={page}
                fade={fade && reaches(page, fade.from) ? fade : null}
                growing={streaming && i === all.length - 1}
              />
            ))}
            {pages !== all && <More onPress={() => setPortions(portions + 1)} />}
          </View>
        </VisualSheetHost>
      </MarkdownMuted>
    </MarkdownSelectable>
  )
}

function More({ onPress }: { onPress: () => void }) {
  const t = useT()
  return <PillButton tall label={t('Show more')} onPress={onPress} style={{ alignSelf: 'flex-start' }} />
}

function useRead(text: string, streaming: boolean): ReadMarkdown {
  // Lives as long as the reply streams, so that a finished text doesn't keep what was read of it.
  const [stream, setStream] = useState<StreamedMarkdown | null>(null)
  if (streaming !== (stream !== null)) setStream(streaming ? new StreamedMarkdown() : null)
  return readTimed(text, stream)
}

function readTimed(text: string, stream: StreamedMarkdown | null): ReadMarkdown {
  const start = openProbeNow()
  const read = stream ? stream.read(text) : parsed(text, () => readMarkdown(text))
  const spent = start > 0 ? openProbeNow() - start : 0
  if (spent >= 1) noteOpenWork('md', spent)
  return read
}

function reaches(page: MarkdownPage, word: number): boolean {
  return (page.ranges.at(-1)?.[1] ?? 0) > word
}

/** Some blocks in a row, which are skipped together while nothing in them changes. */
const Page = memo(function Page({
  page: { blocks, ranges },
  fade,
  growing,
}: {
  page: MarkdownPage
  fade: WordFade | null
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
