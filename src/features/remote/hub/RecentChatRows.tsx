// Lists the computer's recent chats. Chats that wait for the user come first, then running ones.

import { router } from 'expo-router'
import { ActivityIndicator, Pressable, View } from 'react-native'
import { WhenListsSynced } from '@/features/connection/WhenListsSynced'
import { ChangedLineCounts } from '@/features/files/changes/ChangedLineCounts'
import { chatHref, openConversationFromPage } from '@/features/shell/chatNavigation'
import { useT } from '@/i18n'
import type { Project, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { AppText } from '@/ui/text/AppText'
import { Text } from '@/ui/text/Text'
import { centeredCircleStyle, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { relativeTime } from '@/ui/time/timeLabels'

/**
 * `chats` is drawn in the order it arrives; nothing here sorts it, so the caller has to put
 * waiting and running chats first. `now` is passed in so that all rows measure their age against
 * the same moment.
 */
interface RecentChatRowsProps {
  chats: readonly SessionSummary[]
  projects: readonly Project[]
  online: boolean
  now: number
}

/**
 * The empty note is wrapped in `WhenListsSynced`, since an empty array alone doesn't prove that
 * the computer has no chats. Each row looks up its project by id.
 */
export function RecentChatRows({ chats, projects, online, now }: RecentChatRowsProps) {
  const t = useT()
  return (
    <View>
      <SettingsHeading>{t('Recent chats')}</SettingsHeading>
      {chats.length === 0 ? (
        <WhenListsSynced>
          <SettingsNote>{t('No chats on this computer yet.')}</SettingsNote>
        </WhenListsSynced>
      ) : (
        <ChoiceCard>
          {chats.map(chat => (
            <ChatRow
              key={chat.id}
              chat={chat}
              project={projects.find(({ id }) => id === chat.projectId)}
              online={online}
              now={now}
            />
          ))}
        </ChoiceCard>
      )}
    </View>
  )
}

/**
 * `project` is undefined when the chat's `projectId` isn't in the list. The row then leaves out
 * the name and the line counts but can still be opened, because the link uses the id from the
 * chat.
 */
interface ChatRowProps {
  chat: SessionSummary
  project?: Project
  online: boolean
  now: number
}

function ChatRow({ chat, project, online, now }: ChatRowProps) {
  const t = useT()
  const styles = useStyles()
  const { ink } = useColors()
  const { id, projectId, title, branch, waiting, busy } = chat
  // A waiting chat in "app" on "main" reads "Needs you · app · main". A false `waiting`, a missing
  // project and an empty branch are all filtered out, so what remains has no stray separators.
  const subtitle = [waiting && t('Needs you'), project?.name, branch].filter(Boolean).join(' · ')
  // Uses the same fallback as the visible text below. Change both together, or a screen reader
  // will announce something other than what is shown.
  const accessibility = useAccessibilityValue(subtitle || t('Computer'))
  // Opens the remote screen in browser mode for this chat. The chat's id travels as `threadId`.
  const openBrowserView = () => {
    haptics.selection()
    router.push({ pathname: '/remote-screen', params: { mode: 'browser', threadId: id } })
  }
  // The browser button is a sibling of the row button rather than its child, so each has its own
  // press target and label. Being offline disables only the browser button; the conversation can
  // still be opened. The line counts are skipped for container projects and when additions and
  // deletions add up to 0.
  return (
    <View style={styles.row}>
      <RowButton
        role="button"
        aria-label={title || t('Session')}
        {...accessibility.rowProps}
        onPress={() => openConversationFromPage(chatHref(projectId, id))}
        style={styles.main}
      >
        <View style={styles.words}>
          <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
            {title || t('Session')}
          </AppText>
          <AppText
            {...accessibility.valueProps}
            variant="secondary"
            tone="muted"
            numberOfLines={1}
            style={tabularNums}
          >
            {subtitle || t('Computer')}
            {project && !project.container && project.additions + project.deletions > 0 && (
              <Text>
                {'  '}
                <ChangedLineCounts counts={project} />
              </Text>
            )}
          </AppText>
        </View>
        <ChatStatus chat={chat} now={now} />
      </RowButton>
      {busy && (
        <Pressable
          role="button"
          aria-label={t('View browser')}
          aria-disabled={!online}
          disabled={!online}
          hitSlop={space.sm}
          onPress={openBrowserView}
          style={({ pressed }) => [styles.watch, !online && { opacity: 0.45 }, pressed && PRESSED_STYLE]}
        >
          <Icon name="globe" size={18} color={ink} />
        </Pressable>
      )}
    </View>
  )
}

/**
 * Shows one status at a time: waiting beats busy, and busy beats the finished mark and the time. A
 * chat that is both waiting and busy gets the dot here, while its row still offers the browser
 * button, which depends on `busy` alone.
 */
function ChatStatus({
  chat: { waiting, busy, finished, updatedAt },
  now,
}: Pick<ChatRowProps, 'chat' | 'now'>) {
  const t = useT()
  const styles = useStyles()
  const { success, inkSecondary } = useColors()
  // The dot has no text, so it needs the image role and a label to be announced.
  if (waiting) return <View role="img" aria-label={t('Needs you')} style={styles.dot} />
  // Hidden from screen readers, unlike the dot.
  if (busy) return <ActivityIndicator aria-hidden size={14} color={inkSecondary} />
  // The mark and the time are independent. An `updatedAt` of 0 counts as unknown and shows no
  // time, which avoids an age counted from the epoch; if the chat isn't finished either, the view
  // stays empty.
  return (
    <View style={styles.done}>
      {finished && <Icon name="check" size={14} color={success} />}
      {updatedAt > 0 && (
        <AppText variant="caption" tone="muted" style={tabularNums}>
          {relativeTime(updatedAt, now)}
        </AppText>
      )}
    </View>
  )
}

/**
 * `main` takes the free width and may shrink (`minWidth: 0`), so long titles are truncated before
 * they reach the status or the browser button.
 */
const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', alignItems: 'center' },
  main: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.rowTwo,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
  words: { flex: 1, minWidth: 0, gap: space.xxs },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: sizes.dot / 2, backgroundColor: colors.accent },
  done: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  watch: { ...centeredCircleStyle(36), marginRight: space.lg, backgroundColor: colors.fillSecondary },
}))
