// What agents write: one of everything, and the same as it arrives.
import { type ReactNode, useEffect, useState } from 'react'
import { Pressable, View } from 'react-native'
import {
  type FileCheck,
  FileOpener,
  LocalPreviewOpener,
  MarkdownFileCheck,
  MarkdownFileScope,
} from '@/features/markdown/contexts'
import { Markdown } from '@/features/markdown/Markdown'
import { InlineVisualCard } from '@/features/markdown/visuals/InlineVisualCard'
import { InlineVisualLoader } from '@/features/markdown/visuals/visualSource'
import { AppText } from '@/ui/text/AppText'
import { radii, space, useColors } from '@/ui/theme/theme'
import { MARKDOWN_SAMPLE, SAMPLE_VISUALS } from './markdownSample'
import { Specimen } from './Specimen'

/**
 * `Chat` has to enclose the cards as well as the text, because it supplies the loader through
 * which sample visuals are found by id.
 */
export function MarkdownSection() {
  return (
    <Chat>
      <Markdown text={MARKDOWN_SAMPLE} />
      <Specimen name="Muted">
        <Markdown muted text={'## Thinking\n\nThe list asks **too often**, see `list.ts` and $t_0$.'} />
      </Specimen>
      <Specimen name="Charts">
        <InlineVisualCard visualId="charts" threadId="gallery" title="A day of work" />
      </Specimen>
      <Specimen name="Controls, drawn in their state">
        <InlineVisualCard visualId="controls" threadId="gallery" />
      </Specimen>
      <Specimen name="What can't be shown">
        <InlineVisualCard visualId="gone" threadId="gallery" />
        <InlineVisualCard visualId="page" threadId="gallery" format="html" title="Sales by region" />
      </Specimen>
    </Chat>
  )
}

/** About what a fast agent writes. */
const UPDATE_MS = 60
/**
 * At 60 ms a step, a sample of 1,400 characters would take 100 steps, or about six seconds.
 */
const CHARACTERS = 14

export function StreamingSection() {
  const { fillSecondary } = useColors()
  // Starts at zero, so the text begins to arrive as soon as the section mounts.
  const [shown, setShown] = useState(0)
  // Turns false once the count reaches or passes the length of the sample. The count needn't land
  // on it exactly, since `slice` accepts an end beyond the text.
  const streaming = shown < MARKDOWN_SAMPLE.length
  // The effect runs again when `streaming` flips, not at each step. That keeps the rhythm of a
  // single interval, and it lets a reset to zero after the end start the next pass.
  useEffect(() => {
    if (!streaming) return
    // Takes the latest count from React, since the `shown` captured here stays at its value from
    // the render that started the interval.
    const timer = setInterval(() => setShown(length => length + CHARACTERS), UPDATE_MS)
    // Without this, the interval would go on raising the count after the last character and after
    // unmounting.
    return () => clearInterval(timer)
  }, [streaming])
  // The button sets the count back to zero in either state, so a press during a pass restarts the
  // text, while its label tells which state applies.
  return (
    <Chat>
      <Pressable
        role="button"
        onPress={() => setShown(0)}
        style={{
          alignSelf: 'flex-start',
          padding: space.md,
          borderRadius: radii.pill,
          backgroundColor: fillSecondary,
        }}
      >
        <AppText variant="caption">{streaming ? 'Streaming…' : 'Again'}</AppText>
      </Pressable>
      <Markdown text={MARKDOWN_SAMPLE.slice(0, shown)} streaming={streaming} animate />
    </Chat>
  )
}

const FILES = new Set(['src/tarn/live/list.ts'])
/**
 * Gives an absolute path for a listed file and null for the rest. `src/tarn/live/list.ts` becomes
 * `/Users/me/projects/tarn/src/tarn/live/list.ts`; no disk is read.
 */
const answer = (path: string) => (FILES.has(path) ? `/Users/me/projects/tarn/${path}` : null)
/**
 * `Object.assign` hangs `peek` on the async function itself, so the value is callable and also has
 * a synchronous answer. Keep both on `answer` when changing the lookup.
 */
const check: FileCheck = Object.assign(async (path: string) => answer(path), { peek: answer })
/**
 * A missing id becomes null, because indexing the record would otherwise give undefined.
 */
const load = async (_thread: string, id: string) => SAMPLE_VISUALS[id] ?? null
const nothing = () => {}

/** Lends the text what an open chat would. */
function Chat({ children }: { children: ReactNode }) {
  // File and preview openers get a function that does nothing, so a press handed to them leads
  // nowhere.
  return (
    <FileOpener value={nothing}>
      <LocalPreviewOpener value={nothing}>
        <MarkdownFileCheck value={check}>
          <MarkdownFileScope value={{ projectId: 'gallery', threadId: 'gallery' }}>
            <InlineVisualLoader value={load}>
              <View style={{ gap: space.xxl }}>{children}</View>
            </InlineVisualLoader>
          </MarkdownFileScope>
        </MarkdownFileCheck>
      </LocalPreviewOpener>
    </FileOpener>
  )
}
