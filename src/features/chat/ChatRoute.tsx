// Route of an open chat.
import { type Href, Redirect } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { useConnectionStore } from '@/features/connection/useConnection'
import { chatPlace, chatUrlPath } from '@/features/sessions/chatProject'
import { UnknownProjectRedirect } from '@/features/sessions/UnknownProjectRedirect'
import { useChatSummary, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { extractChatTarget, takeSwappedChatTitle } from '@/features/shell/chatNavigation'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { ChatPlaceholder } from './ChatPlaceholder'
import { ChatScreen } from './screen/ChatScreen'

export function ChatRoute() {
  const { projectId = '', sessionId, title } = useRouteParams<Record<string, string>>()
  const projects = useWorkspaceSelector(workspace => workspace.routeProjects)
  // Links and cards often open a chat without knowing its project, so take the project from the workspace's list.
  const listedProjectId = useChatSummary(sessionId)?.projectId
  const { subscribe, value } = useConnectionStore()
  const readAddress = () => chatUrlPath(value().catalog, sessionId ?? '', { projectId })
  const address = useSyncExternalStore(subscribe, readAddress, readAddress)
  const targetProjectId = extractChatTarget(address)?.projectId
  if (!sessionId) return <Redirect href="/" />
  // This chat belongs to a Tarnbot or hub, so redirect to that page. The menu here offers "Delete", which would leave
  // the Tarnbot or hub without its chat.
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
  // A chat that has just replaced another one on this screen has no title in its route yet.
  const swapped = takeSwappedChatTitle(sessionId)
  return <ChatScreen project={project} sessionId={sessionId} title={swapped.found ? swapped.title : title} />
}
