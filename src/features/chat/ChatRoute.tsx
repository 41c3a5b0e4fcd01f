// The address of an open chat.
import { type Href, Redirect } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { useConnectionStore } from '@/features/connection/useConnection'
import { chatPlace, chatUrlPath } from '@/features/sessions/chatPlace'
import { UnknownProjectRedirect } from '@/features/sessions/UnknownProjectRedirect'
import { useChatSummary, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { extractChatTarget, takeSwappedChatTitle } from '@/features/shell/navigate'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { ChatPlaceholder } from './ChatPlaceholder'
import { ChatScreen } from './screen/ChatScreen'

export function ChatRoute() {
  const { projectId = '', sessionId, title } = useRouteParams<Record<string, string>>()
  const projects = useWorkspaceSelector(workspace => workspace.routeProjects)
  // Whoever names a chat, as links and cards do, seldom knows where it belongs.
  const listedProjectId = useChatSummary(sessionId)?.projectId
  const { subscribe, value } = useConnectionStore()
  const readAddress = () => chatUrlPath(value().catalog, sessionId ?? '', { projectId })
  const address = useSyncExternalStore(subscribe, readAddress, readAddress)
  const targetProjectId = extractChatTarget(address)?.projectId
  if (!sessionId) return <Redirect href="/" />
  // Here it would have the menu of an ordinary chat, and "Delete" would leave a Tarnbot or hub without a voice.
  if (!targetProjectId) return <Redirect href={address as Href} />
  const project =
    projects.find(({ id, container }) => id === listedProjectId && !container) ??
    chatPlace(projects, targetProjectId)
  if (!project) {
    return (
      <ChatPlaceholder>
        <UnknownProjectRedirect redirectTo="/" />
      </ChatPlaceholder>
    )
  }
  // A chat that took another one's place on the screen has no address of its own yet.
  const swapped = takeSwappedChatTitle(sessionId)
  return <ChatScreen project={project} sessionId={sessionId} title={swapped.found ? swapped.title : title} />
}
