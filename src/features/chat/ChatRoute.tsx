// The address of an open chat.
import { type Href, Redirect } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { useConnectionSource } from '@/features/connection/useConnection'
import { chatAddress, chatPlace } from '@/features/sessions/chatPlace'
import { UnknownPlace } from '@/features/sessions/UnknownPlace'
import { useInWorkspace, useOpenChat } from '@/features/sessions/useWorkspace'
import { extractChatTarget, takeSwappedChatTitle } from '@/features/shell/navigate'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { ComingChat } from './ComingChat'
import { ChatScreen } from './screen/ChatScreen'

export function ChatRoute() {
  const { projectId = '', sessionId, title } = useAddressParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.routeProjects)
  // Whoever names a chat, as links and cards do, seldom knows where it belongs.
  const own = useOpenChat(sessionId)?.projectId
  const { subscribe, value } = useConnectionSource()
  const readAddress = () => chatAddress(value().catalog, sessionId ?? '', { projectId })
  const address = useSyncExternalStore(subscribe, readAddress, readAddress)
  const place = extractChatTarget(address)?.projectId
  if (!sessionId) return <Redirect href="/" />
  // Here it would have the menu of an ordinary chat, and "Delete" would leave a Tarnbot or hub without a voice.
  if (!place) return <Redirect href={address as Href} />
  const project = projects.find(({ id, container }) => id === own && !container) ?? chatPlace(projects, place)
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
