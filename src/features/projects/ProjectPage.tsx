// Page of one project: its chats, its files and changes, and the separate working copies in which a new chat can start.

import { router, Stack } from 'expo-router'
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { chatHref, openConversationFromPage, openNewChat } from '@/features/shell/chatNavigation'
import { useOptionalDrawerActions } from '@/features/shell/drawer/drawerActions'
import { useShellT } from '@/features/shell/places/appShellTexts'
import { useT } from '@/i18n'
import { chatActivity } from '@/tarn/adapter/activityStatus'
import type { Project, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'
import { chatTime } from '@/ui/time/timeLabels'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { useSessionPages, visibleSessions } from './paginatedSessionList'
import { useProjectWorktrees } from './useProjectWorktrees'

/**
 * Number of chats that the page itself shows. The sheet lists them all.
 */
const CHATS_ON_PAGE = 5

/**
 * The button and the rows for working copies all start a chat through `startChat`. The button
 * passes no copy, so the chat gets only the project's id. The rows pass "new" or a path.
 */
export function ProjectPage({ project }: { project: Project }) {
  const t = useT()
  const { id: projectId, name } = project
  const drawer = useOptionalDrawerActions()
  /** `copy` is the path of a working copy, or "new" to create one for the chat. */
  const startChat = (copy: { copy?: string } = {}) => {
    // The drawer actions are optional, so the page also works where there is no drawer to close.
    drawer?.close()
    openNewChat({ projectId, ...copy })
  }
  return (
    <>
      <Stack.Screen options={{ title: name, ...androidBackHeader(name) }} />
      <SettingsPage>
        <PillButton
          tall
          variant="strong"
          icon="compose"
          label={t('New chat in this project')}
          onPress={() => startChat()}
          style={{ alignSelf: 'flex-start', marginTop: space.lg }}
        />
        <SettingsHeading>{t('Chats')}</SettingsHeading>
        <ProjectChats projectId={projectId} />
        <SettingsHeading>{t('Files and changes')}</SettingsHeading>
        <FilesAndChanges project={project} />
        <SettingsHeading>{t('Work on a separate copy')}</SettingsHeading>
        <NewChatOnCopy projectId={projectId} onStart={startChat} />
      </SettingsPage>
    </>
  )
}

/**
 * Shows the first chats on the page and the whole list in a sheet, both cut from the same `chats`
 * array, so their order agrees. `pages` can still be missing while the workspace lists already
 * supply chats, which is why the code below reads it with `?.`.
 */
function ProjectChats({ projectId }: { projectId: string }) {
  const t = useT()
  const shellT = useShellT()
  const { inkSecondary } = useColors()
  const drawer = useOptionalDrawerActions()
  const { sessions, edited, rememberSession } = useWorkspace()
  const pages = useSessionPages(projectId)
  // The workspace lists cover all projects, so narrow them to this one before they are combined
  // with the loaded pages.
  const listedChats = sessions.filter(chat => chat.projectId === projectId)
  const chats = visibleSessions(pages, listedChats, '', edited)
  // Lives here and not in the sheet, because both the row that opens the sheet and a tap on a chat
  // change it.
  const [showsAll, setShowsAll] = useState(false)

  const open = (chat: SessionSummary) => {
    // Rows on the page and rows in the sheet share this handler. For a row on the page the sheet
    // is already closed, and this changes nothing.
    setShowsAll(false)
    // An old chat may be missing from the workspace lists, so add it.
    rememberSession(chat)
    drawer?.close()
    openConversationFromPage(chatHref(chat.projectId, chat.id))
  }
  // One function for both places keeps the rows on the page and in the sheet identical.
  const rowOf = (chat: SessionSummary) => <ChatRow key={chat.id} chat={chat} onPress={() => open(chat)} />
  // An empty list has two meanings. Without `pages` nothing has been loaded yet, so a spinner is
  // shown. Only when `pages` is there can the note say that the project has no chats.
  if (chats.length === 0) {
    if (pages) return <SettingsNote>{t('No chats in this project yet.')}</SettingsNote>
    return <ActivityIndicator color={inkSecondary} style={{ paddingVertical: space.xl }} />
  }
  // The row that opens the sheet appears if more chats are known than fit on the page, or if
  // earlier ones can still be loaded. Six known chats show five and the row. Five chats show the
  // row only if `hasMore` is true.
  return (
    <>
      <SettingsCard inset={space.xl}>
        {chats.slice(0, CHATS_ON_PAGE).map(rowOf)}
        {(chats.length > CHATS_ON_PAGE || pages?.hasMore) && (
          <SettingsRow
            label={shellT('project.seeAllChats')}
            onPress={() => {
              haptics.selection()
              setShowsAll(true)
            }}
          />
        )}
      </SettingsCard>
      <MountOnFirstOpen open={showsAll}>
        {() => (
          <ScrollableSheet
            open={showsAll}
            onClose={() => setShowsAll(false)}
            title={shellT('project.allChats')}
            maxHeight="80%"
          >
            <SettingsCard inset={space.xl}>{chats.map(rowOf)}</SettingsCard>
            {pages?.hasMore && (
              <View style={{ alignItems: 'center' }}>
                <PillButton
                  label={t('Show earlier chats')}
                  busy={pages.loadingMore}
                  onPress={() => void pages.loadMore()}
                />
              </View>
            )}
          </ScrollableSheet>
        )}
      </MountOnFirstOpen>
    </>
  )
}

/**
 * A row with the chat's status at its end: a call for attention, a sign of work, or the time of
 * the last update. A chat without a title gets the text for a new chat.
 */
function ChatRow({ chat, onPress }: { chat: SessionSummary; onPress: () => void }) {
  const t = useT()
  const now = useComputerTime()
  const status = chatActivity(chat)
  // Functions, so that only the text for the current status is built. There must be an entry for
  // each status that `chatActivity` can return, because the result is called without a check.
  const statusText = {
    waiting: () => t('Needs you'),
    working: () => t('Working…'),
    idle: () => chatTime(chat.updatedAt, now),
  }
  const statusLabel = statusText[status]()
  // The row and the text inside it both take their accessibility props from this one result, so
  // what is announced matches the visible label.
  const accessibility = useAccessibilityValue(statusLabel)
  return (
    <SettingsRow
      label={chat.title || t('New chat')}
      onPress={onPress}
      accessoryAccessibilityValue={accessibility}
      accessory={
        <AppText
          {...accessibility.valueProps}
          variant="secondary"
          tone={status === 'waiting' ? 'caution' : 'inkSecondary'}
          style={status === 'waiting' && { fontWeight: '500' }}
        >
          {statusLabel}
        </AppText>
      }
    />
  )
}

/**
 * Until the first answer of the query, `data` is undefined. The rows are shown at once anyway: the
 * changes have no value yet, and the branch comes from the project record.
 */
function FilesAndChanges({ project: { id: projectId, branch } }: { project: Project }) {
  const t = useT()
  const { data } = usePolledQuery('project.git', { projectId })
  // Undefined means not known yet and must stay distinct from 0. Undefined leaves the value blank,
  // 0 gives "None", and 3 gives the text for 3 files.
  const changedFileCount = data?.files
  // `||` instead of `??`, so that an empty branch name in the answer also falls back to the
  // project's own. If that is empty too, the row is left out.
  const shownBranch = data?.branch || branch
  return (
    <SettingsCard>
      <SettingsRow
        icon="folder"
        label={t('Files')}
        onPress={() => router.push({ pathname: '/files', params: { projectId } })}
      />
      <SettingsRow
        icon="branch"
        label={t('Changes')}
        value={
          changedFileCount === undefined
            ? undefined
            : changedFileCount > 0
              ? t('{n} files', { n: changedFileCount })
              : t('None')
        }
        onPress={() => router.push({ pathname: '/changes', params: { projectId } })}
      />
      {shownBranch !== '' && <SettingsRow icon="branch" label={t('Branch')} value={shownBranch} />}
    </SettingsCard>
  )
}

/**
 * Here `copy` is required, unlike in `startChat`, so a row can't start a chat in the project
 * folder by mistake.
 */
interface NewChatOnCopyProps {
  projectId: string
  onStart: (copy: { copy: string }) => void
}

/**
 * The first row asks for a new copy with the word "new". The others reuse an existing copy and
 * pass its path, which is also their key. While no copies are known, only the first row is shown.
 */
function NewChatOnCopy({ projectId, onStart }: NewChatOnCopyProps) {
  const t = useT()
  const { worktrees } = useProjectWorktrees(projectId)
  return (
    <SettingsCard>
      <SettingsRow
        icon="layers"
        label={t('New chat on a new copy')}
        onPress={() => onStart({ copy: 'new' })}
      />
      {worktrees.map(({ path, name }) => (
        <SettingsRow key={path} icon="branch" label={name} onPress={() => onStart({ copy: path })} />
      ))}
    </SettingsCard>
  )
}
