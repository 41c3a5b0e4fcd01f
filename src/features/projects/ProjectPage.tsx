// One project: its chats, what lies in its folder and changed there, and the copies in which a chat can work apart.

import { router, Stack } from 'expo-router'
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useReading } from '@/features/connection/useReading'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { useOptionalDrawerActions } from '@/features/shell/drawer/drawerActions'
import { chatHref, openConversationFromPage, openNewChat } from '@/features/shell/navigate'
import { useShellT } from '@/features/shell/places/shellTexts'
import { useT } from '@/i18n'
import type { Project, SessionSummary } from '@/tarn/adapter/records'
import { chatStanding } from '@/tarn/adapter/standing'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { space, useColors } from '@/ui/theme/theme'
import { chatTime } from '@/ui/time/timeWords'
import { useMinute } from '@/ui/time/useMinute'
import { useSessionPages, visibleSessions } from './sessionPages'
import { useProjectWorktrees } from './useProjectWorktrees'

const CHATS_ON_PAGE = 5

export function ProjectPage({ project }: { project: Project }) {
  const t = useT()
  const { id: projectId, name } = project
  const drawer = useOptionalDrawerActions()
  const start = (copy: { copy?: string } = {}) => {
    drawer?.close()
    openNewChat({ projectId, ...copy })
  }
  return (
    <>
      <Stack.Screen options={{ title: name, ...androidBackHeader(name) }} />
      <SettingsPage>
        <PillButton
          tall
          look="strong"
          icon="compose"
          label={t('New chat in this project')}
          onPress={() => start()}
          style={{ alignSelf: 'flex-start', marginTop: space.lg }}
        />
        <SettingsHeading>{t('Chats')}</SettingsHeading>
        <Chats projectId={projectId} />
        <SettingsHeading>{t('Files and changes')}</SettingsHeading>
        <FilesAndChanges project={project} />
        <SettingsHeading>{t('Work on a separate copy')}</SettingsHeading>
        <Copies projectId={projectId} onStart={start} />
      </SettingsPage>
    </>
  )
}

function Chats({ projectId }: { projectId: string }) {
  const t = useT()
  const shellT = useShellT()
  const { inkSecondary } = useColors()
  const drawer = useOptionalDrawerActions()
  const { sessions, edited, rememberSession } = useWorkspace()
  const pages = useSessionPages(projectId)
  const live = sessions.filter(chat => chat.projectId === projectId)
  const chats = visibleSessions(pages, live, '', edited)
  const [showsAll, setShowsAll] = useState(false)

  const open = (chat: SessionSummary) => {
    setShowsAll(false)
    // The lists may not know one that is this old.
    rememberSession(chat)
    drawer?.close()
    openConversationFromPage(chatHref(chat.projectId, chat.id))
  }
  const rowOf = (chat: SessionSummary) => <ChatRow key={chat.id} chat={chat} onPress={() => open(chat)} />
  if (chats.length === 0) {
    if (pages) return <SettingsNote>{t('No chats in this project yet.')}</SettingsNote>
    return <ActivityIndicator color={inkSecondary} style={{ paddingVertical: space.xl }} />
  }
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
      <FromFirstOpening open={showsAll}>
        {() => (
          <PageSheet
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
          </PageSheet>
        )}
      </FromFirstOpening>
    </>
  )
}

function ChatRow({ chat, onPress }: { chat: SessionSummary; onPress: () => void }) {
  const t = useT()
  const now = useMinute()
  const status = chatStanding(chat)
  const words = {
    waiting: () => t('Needs you'),
    working: () => t('Working…'),
    idle: () => chatTime(chat.updatedAt, now),
  }
  const state = words[status]()
  const spoken = useSpokenValue(state)
  return (
    <SettingsRow
      label={chat.title || t('New chat')}
      onPress={onPress}
      spokenAccessory={spoken}
      accessory={
        <AppText
          {...spoken.value}
          variant="secondary"
          tone={status === 'waiting' ? 'caution' : 'inkSecondary'}
          style={status === 'waiting' && { fontWeight: '500' }}
        >
          {state}
        </AppText>
      }
    />
  )
}

function FilesAndChanges({ project: { id: projectId, branch } }: { project: Project }) {
  const t = useT()
  const { data } = useReading('project.git', { projectId })
  const changed = data?.files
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
        value={changed === undefined ? undefined : changed > 0 ? t('{n} files', { n: changed }) : t('None')}
        onPress={() => router.push({ pathname: '/changes', params: { projectId } })}
      />
      {shownBranch !== '' && <SettingsRow icon="branch" label={t('Branch')} value={shownBranch} />}
    </SettingsCard>
  )
}

interface CopiesProps {
  projectId: string
  onStart: (copy: { copy: string }) => void
}

function Copies({ projectId, onStart }: CopiesProps) {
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
