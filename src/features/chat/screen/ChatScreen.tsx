// An open chat with an agent. It hands its header and its composer to the frame and draws the page between them.

import { useIsFocused, useRouter } from 'expo-router'
import { type ReactElement, useEffect, useSyncExternalStore } from 'react'
import { Keyboard } from 'react-native'
import { useSeesRuns } from '@/features/automations/unseenRuns'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import { useStartingMessage } from '@/features/sessions/outgoing'
import { useConversation } from '@/features/sessions/useConversation'
import { type ConversationStatus, useOpenChat, useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { openNewChat } from '@/features/shell/navigate'
import { TranscriptViewChanges } from '@/features/transcript/contexts'
import { NothingSaid } from '@/features/transcript/list/TranscriptLoading'
import { t } from '@/i18n'
import type { Project } from '@/tarn/adapter/records'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useStableCallback } from '@/ui/useStableCallback'
import { SessionMenu } from '../menu/SessionMenu'
import { useNeedsRoom } from './ConversationCards'
import { projectIdOf } from './chatPlaces'
import { useChatSettings } from './chatSettings'
import { SessionComposer } from './SessionComposer'
import { SessionTranscript } from './SessionTranscript'
import { useScopedState } from './scopedState'
import { useChatEdits } from './useChatEdits'
import { useOpenApps } from './useOpenApps'
import { useOpenProbe } from './useOpenProbe'
import { useRouteWishes } from './useRouteWishes'
import { useStripBelow } from './useStripBelow'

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
  useOpenProbe(sessionId)
  const router = useRouter()
  const focused = useIsFocused()
  useDrawerSwipe()
  const session = useOpenChat(sessionId)
  const worktreePath = session?.worktreePath
  const starting = useStartingMessage(sessionId)
  const status = useChatStatus(sessionId, starting)
  useChatEdits(sessionId, status)
  useSeesRuns(sessionId, sessionId, focused)
  const place = { project, sessionId }
  const settings = useChatSettings(place)
  const needsRoom = useNeedsRoom(status)
  const { harness, label } = settings.model
  const openApps = useOpenApps(sessionId)
  useRouteWishes(sessionId, settings.setImage)
  const [searchOpen, setSearchOpen] = useScopedState(sessionId, false)
  const closeSearch = useStableCallback(() => setSearchOpen(false))

  const goBack = () => {
    Keyboard.dismiss()
    if (project.container || router.canGoBack()) leaveScreen()
    else openNewChat({ projectId: project.id })
  }
  useLeaveGoneStart(
    sessionId,
    { isStarting: starting !== undefined, isHere: focused && !status.busy },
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
      {...useStripBelow(focused && !needsRoom, sessionId, status.error)}
      leading={{ icon: 'back', label: t('Back'), onPress: goBack }}
      title={session?.title ?? title ?? t('Chat')}
      subtitle={status.archived ? t('Archived') : (projectIdOf(project) && project.name) || label}
      center={center}
      busy={status.busy && !status.question}
      hidesTabBar={needsRoom}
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
          place={place}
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
            greeting={status.known && !status.busy ? (greeting ?? NOTHING_SAID) : undefined}
          />
        </TranscriptViewChanges>
      </ComposerSeamsProvider>
    </SessionScreen>
  )
}

/** The transcript is drawn again whenever this is another one. */
const NOTHING_SAID = <NothingSaid />

/** A chat that is just being started works already, and that the computer doesn't know it yet is no error. */
function useChatStatus(sessionId: string, starting?: OutgoingMessage): ConversationStatus {
  const status = useConversation(sessionId)
  return starting ? { ...status, busy: status.busy || starting.state === 'sending', error: null } : status
}

/** A first message that was refused or taken back leaves no chat to stay in, though the computer may have made it. */
function useLeaveGoneStart(
  sessionId: string,
  { isStarting, isHere }: { isStarting: boolean; isHere: boolean },
  leave: () => void,
): void {
  const workspace = useWorkspaceStore()
  const readIsEmpty = () => workspace.turns(sessionId).turns.length === 0
  const isEmpty = useSyncExternalStore(workspace.subscribe, readIsEmpty, readIsEmpty)
  const [wasStarting, setWasStarting] = useScopedState(sessionId, false)
  if (isStarting && !wasStarting) setWasStarting(true)
  const latestLeave = useStableCallback(leave)
  const leaves = wasStarting && !isStarting && isHere && isEmpty
  useEffect(() => {
    if (leaves) latestLeave()
  }, [leaves, latestLeave])
}
