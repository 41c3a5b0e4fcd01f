// An open chat with an agent. It hands its header and its composer to the frame and draws the page between them.

import { useIsFocused, useRouter } from 'expo-router'
import { type ReactElement, useEffect, useSyncExternalStore } from 'react'
import { Keyboard } from 'react-native'
import { useMarkTaskRunsRead } from '@/features/automations/unreadRuns'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import { useFirstOutgoingMessage } from '@/features/sessions/outgoing'
import { useConversation } from '@/features/sessions/useConversation'
import { type ConversationStatus, useChatSummary, useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { openNewChat } from '@/features/shell/navigate'
import { TranscriptViewChanges } from '@/features/transcript/contexts'
import { NoMessagesNotice } from '@/features/transcript/list/TranscriptLoading'
import { t } from '@/i18n'
import type { Project } from '@/tarn/adapter/records'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useStableCallback } from '@/ui/useStableCallback'
import { SessionMenu } from '../menu/SessionMenu'
import { useShouldHideTabBar } from './CardsAboveComposer'
import { projectIdUnlessContainer } from './chatScope'
import { SessionComposer } from './SessionComposer'
import { SessionTranscript } from './SessionTranscript'
import { useApplyOneShotParams } from './useApplyOneShotParams'
import { useChatSettings } from './useChatSettings'
import { useHandleImageEditRequests } from './useHandleImageEditRequests'
import { useHeaderStrip } from './useHeaderStrip'
import { useMeasureChatOpening } from './useMeasureChatOpening'
import { useOpenAppsScreen } from './useOpenAppsScreen'
import { useStateWithResetKey } from './useStateWithResetKey'

interface ChatScreenProps {
  /** One marked as `container` stands for a chat outside any project. */
  project: Project
  sessionId: string
  /** Used until the workspace knows the chat. */
  title?: string
  /** An additional button of the header, and what stands in its middle. */
  headerAction?: ReactElement
  center?: ReactElement
  /** Stands in a chat in which nothing was said yet. */
  greeting?: ReactElement
  /** Stands with the cards that wait for the user. */
  aboveComposer?: ReactElement
}

export function ChatScreen(props: ChatScreenProps) {
  const { project, sessionId, title, headerAction, center, greeting, aboveComposer } = props
  useMeasureChatOpening(sessionId)
  const router = useRouter()
  const focused = useIsFocused()
  useDrawerSwipe()
  const session = useChatSummary(sessionId)
  const worktreePath = session?.worktreePath
  const startingMessage = useFirstOutgoingMessage(sessionId)
  const status = useChatStatus(sessionId, startingMessage)
  useHandleImageEditRequests(sessionId, status)
  useMarkTaskRunsRead(sessionId, sessionId, focused)
  const chatScope = { project, sessionId }
  const settings = useChatSettings(chatScope)
  const hidesTabBar = useShouldHideTabBar(status)
  const { harness, label } = settings.model
  const openApps = useOpenAppsScreen(sessionId)
  useApplyOneShotParams(sessionId, settings.setImage)
  const [searchOpen, setSearchOpen] = useStateWithResetKey(sessionId, false)
  const closeSearch = useStableCallback(() => setSearchOpen(false))

  const goBack = () => {
    Keyboard.dismiss()
    if (project.container || router.canGoBack()) leaveScreen()
    else openNewChat({ projectId: project.id })
  }
  useLeaveUnstartedChat(
    sessionId,
    { isStarting: startingMessage !== undefined, isVisibleAndIdle: focused && !status.busy },
    goBack,
  )
  const viewChanges = useStableCallback(() => {
    const params = {
      projectId: project.id,
      ...(worktreePath && { worktreePath }),
      ...(harness && { harness }),
    }
    router.push({ pathname: '/changes', params })
  })
  return (
    <SessionScreen
      {...useHeaderStrip(focused && !hidesTabBar, sessionId, status.error)}
      leading={{ icon: 'back', label: t('Back'), onPress: goBack }}
      title={session?.title ?? title ?? t('Chat')}
      subtitle={
        status.archived ? t('Archived') : (projectIdUnlessContainer(project) && project.name) || label
      }
      center={center}
      busy={status.busy && !status.question}
      hidesTabBar={hidesTabBar}
      trailing={
        <>
          <SessionMenu
            project={project}
            sessionId={sessionId}
            harness={harness}
            onSearch={() => setSearchOpen(true)}
            onOpenApps={openApps}
          />
          {headerAction}
        </>
      }
      composer={
        <SessionComposer
          chatScope={chatScope}
          sessionId={sessionId}
          settings={settings}
          status={status}
          focused={focused}
          onOpenApps={openApps}
          above={aboveComposer}
        />
      }
    >
      <ComposerSeamsProvider inboxKey={sessionId}>
        <TranscriptViewChanges value={project.container ? null : viewChanges}>
          <SessionTranscript
            sessionId={sessionId}
            projectId={project.id}
            worktreePath={worktreePath}
            busy={status.busy}
            failed={status.error !== null}
            searchOpen={searchOpen}
            onCloseSearch={closeSearch}
            greeting={status.known && !status.busy ? (greeting ?? EMPTY_CHAT_GREETING) : undefined}
          />
        </TranscriptViewChanges>
      </ComposerSeamsProvider>
    </SessionScreen>
  )
}

/** The transcript is drawn again whenever this is another one. */
const EMPTY_CHAT_GREETING = <NoMessagesNotice />

/** A chat that is just being started works already, and that the computer doesn't know it yet is no error. */
function useChatStatus(sessionId: string, startingMessage?: OutgoingMessage): ConversationStatus {
  const status = useConversation(sessionId)
  return startingMessage
    ? { ...status, busy: status.busy || startingMessage.state === 'sending', error: null }
    : status
}

/** A first message that was refused or taken back leaves no chat to stay in, though the computer may have made it. */
function useLeaveUnstartedChat(
  sessionId: string,
  { isStarting, isVisibleAndIdle }: { isStarting: boolean; isVisibleAndIdle: boolean },
  leave: () => void,
): void {
  const workspace = useWorkspaceStore()
  const readIsEmpty = () => workspace.turns(sessionId).turns.length === 0
  const isEmpty = useSyncExternalStore(workspace.subscribe, readIsEmpty, readIsEmpty)
  const [wasStarting, setWasStarting] = useStateWithResetKey(sessionId, false)
  if (isStarting && !wasStarting) setWasStarting(true)
  const latestLeave = useStableCallback(leave)
  const shouldLeave = wasStarting && !isStarting && isVisibleAndIdle && isEmpty
  useEffect(() => {
    if (shouldLeave) latestLeave()
  }, [shouldLeave, latestLeave])
}
