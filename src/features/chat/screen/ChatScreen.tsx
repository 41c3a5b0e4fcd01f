// The screen of an open chat: its header, its transcript and its composer.

import { useIsFocused, useRouter } from 'expo-router'
import { type ReactElement, useEffect, useSyncExternalStore } from 'react'
import { Keyboard } from 'react-native'
import { useMarkTaskRunsRead } from '@/features/automations/unreadRuns'
import { ComposerSeamsProvider } from '@/features/composer/api/ComposerSeamsProvider'
import { useFirstOutgoingMessage } from '@/features/sessions/outgoingMessages'
import { useConversation } from '@/features/sessions/useConversation'
import { type ConversationStatus, useChatSummary, useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { NoMessagesNotice } from '@/features/transcript/list/TranscriptLoading'
import { TranscriptViewChanges } from '@/features/transcript/transcriptContexts'
import { t } from '@/i18n'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { leaveScreen, useLeaveScreenWhen } from '@/ui/navigation/leaveScreen'
import { useStableCallback } from '@/ui/useStableCallback'
import { SessionMenu } from '../menu/SessionMenu'
import { useOpenNextChat } from '../useOpenNextChat'
import { useShouldHideTabBar } from './CardsAboveComposer'
import { projectIdUnlessPlaceholder } from './projectAndChat'
import { SessionComposer } from './SessionComposer'
import { SessionTranscript } from './SessionTranscript'
import { useApplyOneTimeParams } from './useApplyOneTimeParams'
import { useChatSettings } from './useChatSettings'
import { useHandleImageEditRequests } from './useHandleImageEditRequests'
import { useHeaderStrip } from './useHeaderStrip'
import { useMeasureChatOpening } from './useMeasureChatOpening'
import { useOpenAppsScreen } from './useOpenAppsScreen'
import { useStateWithResetKey } from './useStateWithResetKey'

interface ChatScreenProps {
  /** For a chat without a project or in a hub, this is a placeholder with `container: true`. */
  project: Project
  sessionId: string
  /** Title to show until the chat is in the workspace's list. */
  title?: string
  /** Button in the header. `center` is shown in the middle of the header. */
  headerAction?: ReactElement
  center?: ReactElement
  /** Shown in a chat without messages. */
  greeting?: ReactElement
  /** Shown above the composer, together with questions and other cards. */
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
  const projectAndChat = { project, sessionId }
  const settings = useChatSettings(projectAndChat)
  const hidesTabBar = useShouldHideTabBar(status)
  const { harness, label } = settings.model
  const openApps = useOpenAppsScreen(sessionId)
  useApplyOneTimeParams(sessionId, settings.setImage)
  const [searchOpen, setSearchOpen] = useStateWithResetKey(sessionId, false)
  const closeSearch = useStableCallback(() => setSearchOpen(false))

  const openNextChat = useOpenNextChat(project)
  const goBack = () => {
    Keyboard.dismiss()
    if (project.container || router.canGoBack()) leaveScreen()
    else openNextChat()
  }
  useLeaveUnstartedChat(
    sessionId,
    { isStarting: startingMessage !== undefined, isVisibleAndIdle: focused && !status.busy },
    goBack,
  )
  // The computer may still be creating a chat that the user is already deleting or archiving. This can take minutes.
  useLeaveScreenWhen(startingMessage?.start?.removal !== undefined)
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
        status.archivedAt ? t('Archived') : (projectIdUnlessPlaceholder(project) && project.name) || label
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
          projectAndChat={projectAndChat}
          sessionId={sessionId}
          settings={settings}
          status={status}
          focused={focused}
          onOpenApps={openApps}
          aboveComposer={aboveComposer}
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

/** A constant, because a new element in each render would also re-render the transcript. */
const EMPTY_CHAT_GREETING = <NoMessagesNotice />

/**
 * Returns the chat's status. Until the first message has arrived, errors are ignored, because the computer doesn't know
 * the chat yet.
 */
function useChatStatus(sessionId: string, startingMessage?: OutgoingMessage): ConversationStatus {
  const status = useConversation(sessionId)
  if (!startingMessage) return status
  // The computer may have created the chat, but its agent can't be stopped before it has received the message.
  const isSending = startingMessage.state === 'sending' && !status.busy
  return { ...status, ...(isSending && { known: false, busy: true }), error: null }
}

/**
 * Leaves the screen of a new chat if its first message was refused or withdrawn, even if the computer has already
 * created the chat.
 */
function useLeaveUnstartedChat(
  sessionId: string,
  { isStarting, isVisibleAndIdle }: { isStarting: boolean; isVisibleAndIdle: boolean },
  leave: () => void,
): void {
  const workspace = useWorkspaceStore()
  const readIsEmpty = () => workspace.turns(sessionId).turns.length === 0
  const isEmpty = useSyncExternalStore(workspace.subscribe, readIsEmpty, readIsEmpty)
  const [wasStarting, setWasStarting] = useStateWithResetKey(sessionId, false)
  // Once the chat has turns, it has started. It can still be empty for a moment when its first message is sent again.
  if (isStarting !== wasStarting && (isStarting || !isEmpty)) setWasStarting(isStarting)
  const latestLeave = useStableCallback(leave)
  const shouldLeave = wasStarting && !isStarting && isVisibleAndIdle && isEmpty
  useEffect(() => {
    if (shouldLeave) latestLeave()
  }, [shouldLeave, latestLeave])
}
