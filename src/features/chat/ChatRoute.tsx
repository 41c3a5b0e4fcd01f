// The address of an open chat.
import { Redirect } from 'expo-router'
import { chatPlace } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { takeSwappedChatTitle } from './navigate'
import { ChatScreen } from './screen/ChatScreen'

export function ChatRoute() {
  const { projectId = '', sessionId, title } = useAddressParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.routeProjects)
  const project = chatPlace(projects, projectId)
  if (!project || !sessionId) return <Redirect href="/" />
  // A chat that took another one's place on the screen has no address of its own yet.
  const swapped = takeSwappedChatTitle(sessionId)
  return <ChatScreen project={project} sessionId={sessionId} title={swapped.found ? swapped.title : title} />
}
