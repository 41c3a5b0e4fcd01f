// An open chat with an agent. It hands its header and its composer to the frame and draws the page between them.
import { useIsFocused, useRouter } from 'expo-router'
import type { ReactElement } from 'react'
import { Keyboard } from 'react-native'
import { useOutgoing } from '@/features/sessions/outgoing'
import { useConversation } from '@/features/sessions/useConversation'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { t } from '@/i18n'
import type { Project } from '@/tarn/adapter/records'
import { openNewChat } from '../navigate'
import { projectIdOf } from './chatPlaces'
import { useChatSettings } from './chatSettings'
import { SessionComposer } from './SessionComposer'
import { SessionTranscript } from './SessionTranscript'
import { useOpenApps } from './useOpenApps'
import { useRouteWishes } from './useRouteWishes'

interface ChatScreenProps {
  /** One marked as `container` stands for a chat outside any project. */
  project: Project
  sessionId: string
  /** Used until the workspace knows the chat. */
  title?: string
  /** An additional button of the header, and what stands in its middle. */
  headerAction?: ReactElement
  center?: ReactElement
}

export function ChatScreen({ project, sessionId, title, headerAction, center }: ChatScreenProps) {
  const router = useRouter()
  const focused = useIsFocused()
  useDrawerSwipe()
  const session = useInWorkspace(({ sessions }) => sessions.find(({ id }) => id === sessionId))
  const status = useConversation(sessionId)
  const isStarting = useOutgoing(sessionId).some(({ start }) => start)
  const error = isStarting ? null : status.error
  const place = { project, sessionId, worktreePath: session?.worktreePath }
  const settings = useChatSettings(place)
  const openApps = useOpenApps(place)
  useRouteWishes(sessionId, settings.setImage)

  const goBack = () => {
    Keyboard.dismiss()
    if (router.canGoBack()) router.back()
    else openNewChat(project.container ? {} : { projectId: project.id })
  }
  return (
    <SessionScreen
      leading={{ icon: 'back', label: t('Back'), onPress: goBack }}
      title={session?.title ?? title ?? t('Chat')}
      subtitle={(projectIdOf(project) && project.name) || settings.model.label}
      center={center}
      busy={status.busy}
      trailing={headerAction}
      composer={
        <SessionComposer
          place={place}
          sessionId={sessionId}
          settings={settings}
          status={status}
          focused={focused}
          onOpenApps={openApps}
        />
      }
    >
      <SessionTranscript
        sessionId={sessionId}
        projectId={project.id}
        worktreePath={place.worktreePath}
        busy={status.busy}
        failed={error !== null}
      />
    </SessionScreen>
  )
}
