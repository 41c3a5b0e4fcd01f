// The address of an open chat.
import { Redirect } from 'expo-router'
import { chatPlace } from '@/features/sessions/chatPlace'
import { UnknownPlace } from '@/features/sessions/UnknownPlace'
import { useInWorkspace, useOpenChat } from '@/features/sessions/useWorkspace'
import { takeSwappedChatTitle } from '@/features/shell/navigate'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { ComingChat } from './ComingChat'
import { ChatScreen } from './screen/ChatScreen'

export function ChatRoute() {
  const { projectId = '', sessionId, title } = useAddressParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.routeProjects)
  // Whoever names a chat, as links and cards do, seldom knows where it belongs.
  const own = useOpenChat(sessionId)?.projectId
  const project =
    projects.find(({ id, container }) => id === own && !container) ?? chatPlace(projects, projectId)
  if (!sessionId) return <Redirect href="/" />
  if (!project) {
    return (
      <ComingChat>
        <UnknownPlace instead="/" />
      </ComingChat>
    )
  }
  // A chat that took another one's place on the screen has no address of its own yet.
  const swapped = takeSwappedChatTitle(sessionId)
  return <ChatScreen project={project} sessionId={sessionId} title={swapped.found ? swapped.title : title} />
}
