// Renders every Markdown element that agents use, first as a complete text and then as a simulated stream.
import { type ReactNode, useEffect, useState } from 'react'
import { Pressable, View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import {
  type FileExistenceChecker,
  FileOpener,
  LocalPreviewOpener,
  MarkdownFileCheck,
  MarkdownFileScope,
} from '@/features/markdown/markdownContexts'
import { InlineVisualCard } from '@/features/markdown/visuals/InlineVisualCard'
import { InlineVisualLoader } from '@/features/markdown/visuals/useInlineVisualContent'
import { AppText } from '@/ui/text/AppText'
import { radii, space, useColors } from '@/ui/theme/theme'
import { ComponentExample } from './ComponentExample'
import { SAMPLE_MARKDOWN, SAMPLE_VISUAL_JSON_BY_ID } from './markdownSamples'

/**
 * Both cards of the last example share the "gallery" thread and differ in id, and the second one
 * also asks for the html format. Their content comes from the loader that `MarkdownContexts`
 * provides, so the ids used here must match the sample record wherever a drawing is expected.
 */
export function MarkdownExamples() {
  return (
    <MarkdownContexts>
      <Markdown text={SAMPLE_MARKDOWN} />
      <ComponentExample name="Muted">
        <Markdown muted text={'## Thinking\n\nThe list asks **too often**, see `list.ts` and $t_0$.'} />
      </ComponentExample>
      <ComponentExample name="Charts">
        <InlineVisualCard visualId="charts" threadId="gallery" title="A day of work" />
      </ComponentExample>
      <ComponentExample name="Controls, drawn in their state">
        <InlineVisualCard visualId="controls" threadId="gallery" />
      </ComponentExample>
      <ComponentExample name="What can't be shown">
        <InlineVisualCard visualId="gone" threadId="gallery" />
        <InlineVisualCard visualId="page" threadId="gallery" format="html" title="Sales by region" />
      </ComponentExample>
    </MarkdownContexts>
  )
}

/** Together with `CHARS_PER_UPDATE`, this simulates the speed of a fast agent. */
const UPDATE_INTERVAL_MS = 60
/**
 * Adding 14 characters every 60 ms gives about 233 characters a second.
 */
const CHARS_PER_UPDATE = 14

export function StreamingMarkdownExample() {
  // The text shown is a prefix of the sample, and its length is the sole state.
  const { fillSecondary } = useColors()
  const [visibleLength, setVisibleLength] = useState(0)
  // Derived from the length, so it can't disagree with the text. The length may overshoot: a
  // sample of 100 characters ends at 112 after eight steps, and `slice` then simply returns the
  // full text.
  const streaming = visibleLength < SAMPLE_MARKDOWN.length
  // Depends on the boolean and not on the length, so one timer runs for a whole pass instead of
  // being replaced at each step. Pressing the button midway resets the length under the same
  // timer; pressing it after the end turns `streaming` true again and starts a new one.
  useEffect(() => {
    if (!streaming) return
    // The updater form is needed because this closure outlives many renders. With `visibleLength +
    // CHARS_PER_UPDATE` it would keep adding to the length seen when the timer started.
    const timer = setInterval(() => setVisibleLength(length => length + CHARS_PER_UPDATE), UPDATE_INTERVAL_MS)
    // Stops the timer when the text is complete and when the example unmounts.
    return () => clearInterval(timer)
  }, [streaming])
  return (
    <MarkdownContexts>
      <Pressable
        role="button"
        onPress={() => setVisibleLength(0)}
        style={{
          alignSelf: 'flex-start',
          padding: space.md,
          borderRadius: radii.pill,
          backgroundColor: fillSecondary,
        }}
      >
        <AppText variant="caption">{streaming ? 'Streaming…' : 'Again'}</AppText>
      </Pressable>
      <Markdown text={SAMPLE_MARKDOWN.slice(0, visibleLength)} streaming={streaming} animate />
    </MarkdownContexts>
  )
}

/**
 * Paths match as exact strings, so `list.ts` without its folders isn't found.
 */
const EXISTING_FILES = new Set(['src/tarn/live/list.ts'])
const absolutePathOf = (path: string) => (EXISTING_FILES.has(path) ? `/Users/me/projects/tarn/${path}` : null)
/**
 * One lookup is offered in two ways: calling the checker gives a promise, while `peek` answers at
 * once. Both use the same function, so they can't contradict each other.
 */
const checkFile: FileExistenceChecker = Object.assign(async (path: string) => absolutePathOf(path), {
  peek: absolutePathOf,
})
/**
 * The thread is ignored, and an id without a sample resolves to null instead of rejecting.
 */
const loadSampleVisual = async (_thread: string, id: string) => SAMPLE_VISUAL_JSON_BY_ID[id] ?? null
const noop = () => {}

/** Provides the contexts that Markdown gets in an open chat. */
function MarkdownContexts({ children }: { children: ReactNode }) {
  // The callbacks, the checker and the loader live at module level, so they keep their identity
  // while the streaming example renders again at each step.
  return (
    <FileOpener value={noop}>
      <LocalPreviewOpener value={noop}>
        <MarkdownFileCheck value={checkFile}>
          <MarkdownFileScope value={{ projectId: 'gallery', threadId: 'gallery' }}>
            <InlineVisualLoader value={loadSampleVisual}>
              <View style={{ gap: space.xxl }}>{children}</View>
            </InlineVisualLoader>
          </MarkdownFileScope>
        </MarkdownFileCheck>
      </LocalPreviewOpener>
    </FileOpener>
  )
}
