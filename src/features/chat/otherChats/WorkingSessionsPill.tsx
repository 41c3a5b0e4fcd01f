// A pill under a chat's header that says which other chats are working or waiting for the user. A tap opens them.
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { createDialogTitleFormatter } from '@/features/sessions/chatDialogTitles'
import { chatHref, openConversation } from '@/features/shell/chatNavigation'
import { stopButtonLabel, usePendingStopRequestState } from '@/features/stopping/pendingStopStatus'
import { useLanguage, useT } from '@/i18n'
import { stopRequestKey } from '@/tarn/adapter/pendingStops'
import type { Project, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { approvalMessage } from '@/tarn/words/approvalCardTexts'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { PulsingDot } from '@/ui/activity/PulsingDot'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { ProjectTile } from '@/ui/projects/ProjectTile'
import { SettingsHeading } from '@/ui/settings/SettingsKit'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { isWaitingForUser, otherWorkingSessions } from './otherWorkingSessions'

export { otherWorkingSessions }

interface WorkingSessionsPillProps {
  /** Must not include chats in muted projects. */
  sessions: readonly SessionSummary[]
  /** The projects that this phone shows. */
  projects: readonly Project[]
  /** Undefined on the screen of a new chat. */
  currentSessionId?: string
  currentPathname: string
  /**
   * Rejects if the chat couldn't be stopped. The pill then shows the failure in a dialog.
   */
  onStop: (conversationId: string) => Promise<unknown>
  /** "header" is for the strip under the header. Default "floating". */
  variant?: 'header' | 'floating'
}

/**
 * Shows nothing while no other chat is active. With one such chat, a tap goes straight to it; with
 * more, a tap opens a sheet that groups them into waiting and working.
 */
export function WorkingSessionsPill({
  sessions,
  projects,
  currentSessionId,
  currentPathname,
  onStop,
  variant = 'floating',
}: WorkingSessionsPillProps) {
  const t = useT()
  const styles = useStyles()
  const { accent, inkSecondary } = useColors()
  const [open, setOpen] = useState(false)
  // No set of muted projects is passed here, so this call can't leave their chats out. That is why
  // `sessions` must come without them.
  const otherChats = otherWorkingSessions(sessions, currentSessionId)
  // Has to stay above the early return, because React needs the same hooks in the same order on
  // every render. It therefore has to cope with an empty list.
  const labels = usePillLabels(otherChats)
  // The list is sorted, so this is a waiting chat if there is one, and otherwise the working chat
  // with the latest update.
  const [first] = otherChats
  if (!first) return null

  // Used by the pill and by the rows of the sheet. Closing the sheet has no effect when the pill
  // opens a single chat directly.
  const openChat = ({ projectId, id }: SessionSummary) => {
    haptics.present()
    setOpen(false)
    openConversation(chatHref(projectId, id), currentPathname)
  }
  // Each chat lands in exactly one of these two groups, and both keep the order of `otherChats`,
  // latest update first.
  const waiting = otherChats.filter(isWaitingForUser)
  const working = otherChats.filter(chat => !isWaitingForUser(chat))
  const isSingle = otherChats.length === 1
  // A container project, or one that this phone doesn't show, isn't found here. The row then gets
  // no project and shows the Tarn mark instead of a tile.
  const rowsOf = (chats: readonly SessionSummary[]) => (
    <ChoiceCard>
      {chats.map(session => (
        <WorkingSessionRow
          key={session.id}
          session={session}
          project={projects.find(({ id, container }) => id === session.projectId && !container)}
          onOpen={() => openChat(session)}
          onStop={() => {
            // A rejected stop is handled here, so the row can call `onStop` without dealing with a
            // promise.
            haptics.selection()
            onStop(session.id).catch(failure =>
              tell(t('Could not stop'), failure, createDialogTitleFormatter(session.title)),
            )
          }}
        />
      ))}
    </ChoiceCard>
  )
  // The sheet's title names the first group, and a heading in the list names the second. With 2
  // waiting and 3 working chats, the title counts the 2 and the heading the 3. With none waiting,
  // the title counts the working ones and the heading is left out, so that it doesn't appear
  // twice.
  return (
    <>
      <Pressable
        role="button"
        aria-label={labels.accessibilityLabel}
        hitSlop={space.md}
        onPress={() => {
          // Returns before the haptic below, because `openChat` already plays one.
          if (isSingle) return openChat(first)
          haptics.present()
          setOpen(true)
        }}
        style={({ pressed }) => [styles.pill, styles[variant], pressed && styles.pressed]}
      >
        <PulsingDot color={accent} />
        <AppText variant="caption" tone="ink" numberOfLines={1} style={styles.text}>
          {labels.text}
        </AppText>
        <Icon name={isSingle ? 'chevronRight' : 'chevronDown'} size={14} color={inkSecondary} />
      </Pressable>
      <MountOnFirstOpen open={open}>
        {() => (
          <BottomSheet
            open={open}
            onClose={() => setOpen(false)}
            title={
              waiting.length > 0
                ? t('Waiting for you ({n})', { n: waiting.length })
                : t('Working now ({n})', { n: working.length })
            }
            maxHeight="65%"
            testID="working-sessions"
          >
            <ScrollView
              style={styles.list}
              contentContainerStyle={styles.rows}
              showsVerticalScrollIndicator={false}
            >
              {waiting.length > 0 && rowsOf(waiting)}
              {waiting.length > 0 && working.length > 0 && (
                <SettingsHeading>{t('Working now ({n})', { n: working.length })}</SettingsHeading>
              )}
              {working.length > 0 && rowsOf(working)}
            </ScrollView>
          </BottomSheet>
        )}
      </MountOnFirstOpen>
    </>
  )
}

/**
 * Shared by the pill and the rows, so that both describe a pending approval in the same words.
 */
function useAwaitingApprovalText(): string {
  return approvalMessage(useLanguage(), 'chat.timeline.awaitingApproval')
}

/** `otherChats` has to start with the chats that wait for the user. */
function usePillLabels(otherChats: readonly SessionSummary[]): { text: string; accessibilityLabel: string } {
  const t = useT()
  const approvalText = useAwaitingApprovalText()
  const [first] = otherChats
  // The empty title is for an empty list. Its label isn't shown, because the pill returns null in
  // that case.
  const title = first?.title ?? ''
  // The cases below go from most to least urgent: several waiting, one waiting, several working,
  // one working. With 1 waiting and 4 working chats, the pill speaks only of the one that waits.
  const waiting = otherChats.filter(isWaitingForUser).length
  if (waiting > 1) {
    const text = t('{n} chats waiting for you', { n: waiting })
    return { text, accessibilityLabel: text }
  }
  if (waiting === 1) {
    // Relies on the order of `otherChats`. If the waiting chat weren't first, the pill would show
    // the title and the kind of request of a different chat.
    const request = first?.waiting === 'approval' ? approvalText : t('Waiting for your answer')
    // Both translations are given in place because they differ in punctuation: Chinese uses a
    // full-width colon without a space.
    const text = t({ en: '{wish}: {title}', zh: '{wish}：{title}' }, { wish: request, title })
    return { text, accessibilityLabel: text }
  }
  // From here on, no chat is waiting. Three chats with "Fix login" first give "3 working · Fix
  // login", while the accessibility label has the number but no title.
  if (otherChats.length > 1) {
    const n = otherChats.length
    return {
      text: t('{n} working · {title}', { n, title }),
      accessibilityLabel: t('{n} chats working in background', { n }),
    }
  }
  return {
    text: t('Working: {title}', { title }),
    accessibilityLabel: t('Working in background: {title}', { title }),
  }
}

interface WorkingSessionRowProps {
  session: SessionSummary
  project: Project | undefined
  onOpen: () => void
  onStop: () => void
}

function WorkingSessionRow({ session, project, onOpen, onStop }: WorkingSessionRowProps) {
  const t = useT()
  const styles = useStyles()
  const approvalText = useAwaitingApprovalText()
  const { title, waiting, modelName } = session
  // The state is looked up by the chat's id, so a pending stop changes the label of this row's
  // button and not that of the others.
  const stopState = usePendingStopRequestState(stopRequestKey('chat', session.id))
  const requestText = waiting === 'approval' ? approvalText : t('Has a question for you')
  // A waiting chat always says what it needs. A working chat says so only without a project, where
  // the line would otherwise be empty.
  const statusText = waiting ? requestText : project ? '' : t('Working…')
  // Leaves out empty parts, so that no separator stands alone. A working chat in the project
  // "Shop" shows "Shop", a waiting one shows "Shop · " and the request, and a working one without
  // a project shows "Working…".
  const detail = [project?.name, statusText].filter(Boolean).join(' · ')
  const accessibility = useAccessibilityValue(detail)
  return (
    <View style={styles.row}>
      <RowButton
        role="button"
        aria-label={title}
        {...accessibility.rowProps}
        onPress={onOpen}
        style={styles.chat}
      >
        {project ? (
          <ProjectTile name={project.name} color={project.color} size={24} />
        ) : (
          <TarnMark size={24} />
        )}
        <View style={styles.texts}>
          <AppText tone="ink" numberOfLines={1}>
            {title}
          </AppText>
          <AppText {...accessibility.valueProps} variant="caption" tone="muted" numberOfLines={1}>
            {detail}
          </AppText>
        </View>
      </RowButton>
      {/* Without `modelName`, the computer doesn't have the chat yet, so there is nothing to stop. */}
      {modelName !== undefined && (
        <Pressable
          role="button"
          aria-label={t('Stop {title}', { title })}
          onPress={onStop}
          style={({ pressed }) => [styles.stop, pressed && styles.pressed]}
        >
          <AppText variant="uiMedium" tone="danger">
            {stopState ? stopButtonLabel(stopState) : t('Stop')}
          </AppText>
        </Pressable>
      )}
    </View>
  )
}

/**
 * The keys `header` and `floating` must match the values of `variant`, because the pill looks its
 * style up by that name. Both come after `pill` in the style array, so their background or border
 * wins. `flexShrink` and `minWidth: 0` let long titles shrink and be cut off instead of pushing
 * the icon or the stop button out of the row.
 */
const useStyles = themedStyles(colors => ({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    maxWidth: '100%',
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.popoverSolid,
  },
  header: { alignSelf: 'center', minHeight: 28, backgroundColor: colors.fillSecondary },
  floating: { alignSelf: 'flex-start', minHeight: 32, borderWidth: 1, borderColor: colors.hairline },
  pressed: { opacity: 0.65 },
  text: { flexShrink: 1 },
  list: { flexGrow: 0 },
  rows: { paddingHorizontal: space.xl, paddingTop: space.xs, paddingBottom: space.xl },
  row: { flexDirection: 'row', alignItems: 'center' },
  chat: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.rowTwoLines,
    paddingLeft: space.xl,
  },
  texts: { flex: 1, minWidth: 0 },
  stop: { minHeight: sizes.touch, justifyContent: 'center', paddingHorizontal: space.xl },
}))
