// Cards about the work of a coordinating agent: the chats that it started, and updates from the monitor that watches
// these chats.
import { StyleSheet, View } from 'react-native'
import { TranscriptThreadChip, useThreadOpener } from '@/features/markdown/threads/TranscriptThreadChip'
import { useModelName } from '@/features/models/useModelName'
import { createMessageFormatter, useLanguage, useT } from '@/i18n'
import { harnessOf } from '@/tarn/agentProviders'
import type { CreatedThread, ThreadCreation, WorkerNotice } from '@/tarn/conversation/workerChatEvents'
import { workerEventText } from '@/tarn/words/workerNotices'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { PillButton } from '@/ui/forms/PillButton'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'

/**
 * Draws two kinds of rows for a coordinating agent's chats: a card for the threads it created, and
 * a line of chips for a monitor notice. Both choose between a layout for one thread and one for
 * several. They use different ways to open a thread: the card has buttons that call
 * `useThreadOpener`, while the notice leaves it to `TranscriptThreadChip`. Everything shown comes
 * from the props, and the rows keep no state of their own.
 */
const getEnvironmentLabel = createMessageFormatter({
  worktree: { en: 'Worktree', zh: '工作树' },
  local: { en: 'Local', zh: '本地' },
})

/**
 * The layout depends on the length of `threads`, but the numbers come from the counts in
 * `creation`. With two threads, `createdCount` 2 and `requestedCount` 3, the card says "2 threads
 * created" and "2/3 requested threads created", followed by a row for each thread. With an empty
 * list only the heading and the counts remain. A single thread moves into the heading itself, and
 * the counts aren't shown.
 */
export function TarnThreadCreationCard({ creation }: { creation: ThreadCreation }) {
  const t = useT()
  const styles = useStyles()
  const { threads, createdCount, requestedCount } = creation
  const singleThread = threads.length === 1 ? threads[0] : undefined
  return (
    <View style={layout.row}>
      <ChoiceCard>
        <View style={layout.thread}>
          <View style={styles.mark}>
            <TarnMark size={18} />
          </View>
          <View style={layout.words}>
            <AppText variant="uiMedium" numberOfLines={1}>
              {singleThread ? t('Thread created') : t('{count} threads created', { count: createdCount })}
            </AppText>
            <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
              {singleThread
                ? singleThread.title
                : t('{created}/{requested} requested threads created', {
                    created: createdCount,
                    requested: requestedCount,
                  })}
            </AppText>
            {singleThread && <ThreadDetails thread={singleThread} logoSize={12} />}
          </View>
          {singleThread && <OpenThreadButton thread={singleThread} label={t('Open thread')} />}
        </View>
        {!singleThread &&
          threads.map(thread => (
            <View key={thread.threadId} style={layout.thread}>
              <View style={layout.words}>
                <AppText numberOfLines={1}>{thread.title}</AppText>
                <ThreadDetails thread={thread} logoSize={14} />
              </View>
              <OpenThreadButton thread={thread} label={t('Open')} />
            </View>
          ))}
      </ChoiceCard>
    </View>
  )
}

/**
 * This is a component of its own because it calls hooks for one thread. The card couldn't call
 * them inside its `map`, where the number of calls would change with the list.
 */
function ThreadDetails({ thread, logoSize }: { thread: CreatedThread; logoSize: number }) {
  const model = useModelName(thread)
  // Any environment other than "worktree" is labeled as local.
  const environmentLabel = getEnvironmentLabel(
    useLanguage(),
    thread.environment === 'worktree' ? 'worktree' : 'local',
  )
  return (
    <View style={layout.meta}>
      <ProviderLogo harness={harnessOf(thread.provider)} size={logoSize} />
      <AppText variant="caption" tone="inkSecondary" numberOfLines={1} style={{ flexShrink: 1 }}>
        {`${model} · ${environmentLabel}`}
      </AppText>
    </View>
  )
}

function OpenThreadButton({ thread, label }: { thread: CreatedThread; label: string }) {
  const open = useThreadOpener()
  // Opening is asynchronous, and `void` drops the result because the button doesn't wait for it.
  return <PillButton label={label} onPress={() => void open(thread.threadId)} />
}

/**
 * The hooks must stay above the early return for an empty list, so that their order is the same in
 * every render.
 */
export function WorkerMonitorNoticePill({ notice }: { notice: WorkerNotice }) {
  const t = useT()
  const language = useLanguage()
  const { inkHint } = useColors()
  const { kind, threads } = notice
  const [first] = threads
  if (!first) return null
  // The kind decides here and not the number of threads: a "single" notice shows only the first
  // thread, even if there were more. If there is no phrase for the event, the chip stands alone.
  if (kind === 'single') {
    const phrase = workerEventText(notice, language)
    return (
      <View style={[layout.row, layout.chips]}>
        <TranscriptThreadChip
          threadId={first.threadId}
          label={first.title}
          projectIdHint={first.projectId ?? undefined}
        />
        {phrase && (
          <AppText variant="secondary" tone="inkSecondary">
            {phrase}
          </AppText>
        )}
      </View>
    )
  }
  // One thread with another outcome is enough to change the sentence. Completed and stopped
  // together still count as "finished", otherwise the text only says that the threads "are done".
  const haveNoneFailed = threads.every(({ outcome }) => outcome === 'completed' || outcome === 'stopped')
  const count = threads.length
  return (
    <View style={[layout.row, { gap: space.md }]}>
      <View style={layout.meta}>
        <Icon name="chat" size={13} color={inkHint} />
        <AppText variant="secondary" tone="inkSecondary">
          {haveNoneFailed
            ? t('All {count} threads finished:', { count })
            : t('All {count} threads are done:', { count })}
        </AppText>
      </View>
      <View style={layout.chips}>
        <LazyRows>
          {threads.map(({ threadId, title, projectId }) => (
            <TranscriptThreadChip
              key={threadId}
              threadId={threadId}
              label={title}
              projectIdHint={projectId ?? undefined}
            />
          ))}
        </LazyRows>
      </View>
    </View>
  )
}

/**
 * These styles don't depend on the theme, so they are created once. In `words`, `minWidth: 0` lets
 * long titles shrink and be cut off instead of pushing the button out of the row.
 */
const layout = StyleSheet.create({
  row: { paddingHorizontal: sizes.screenPadding },
  thread: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingHorizontal: space.xl,
    paddingVertical: space.lg,
  },
  words: { flex: 1, minWidth: 0, gap: space.xxs },
  meta: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  chips: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.sm },
})

/**
 * Twice the size of the 18-point mark inside, which leaves 9 points free on each side.
 */
const MARK_SIZE = 36

const useStyles = themedStyles(colors => ({
  mark: {
    ...centeredSquareStyle(MARK_SIZE),
    borderRadius: radii.control,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
}))
