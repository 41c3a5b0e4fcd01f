// The address of a chat with a hub: its coordinator's, or that of one of its workers.
import { ChatScreen } from '@/features/chat/screen/ChatScreen'
import { useOpenChat } from '@/features/sessions/useWorkspace'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { type Hub, useHub } from '../useHub'
import { CoordinatorChat } from './CoordinatorChat'
import { useHubPlace } from './hubPlace'
import { OverviewButton } from './OverviewButton'
import { UnreadHub } from './UnreadHub'
import { useHubFace } from './useHubFace'

export function HubChatRoute() {
  const { hubId = '', threadId, title } = useAddressParams<Record<string, string>>()
  const hub = useHub(hubId)
  const face = useHubFace(hubId, hub)
  if (threadId) return <WorkerChat hubId={hubId} hub={hub} threadId={threadId} title={title} />
  if (!face) return <UnreadHub hub={hub} title={title} />
  return <CoordinatorChat key={hubId} hubId={hubId} hub={hub} face={face} />
}

interface WorkerChatProps {
  hubId: string
  hub: Hub
  threadId: string
  title?: string
}

/** It needs nothing of its hub to show, and goes on without it. */
function WorkerChat({ hubId, hub: { overview, isGone }, threadId, title }: WorkerChatProps) {
  const known = useOpenChat(threadId) ?? overview?.threads.find(({ id }) => id === threadId)
  return (
    <ChatScreen
      // The files that it names lie in the repository it works in.
      project={useHubPlace(known?.projectId ?? hubId, overview?.name, overview?.coordinatorColor)}
      sessionId={threadId}
      // A link on another site may lead here, but says nothing of whose chat this is.
      title={known?.title || (overview ? overview.name : title)}
      headerAction={
        isGone ? undefined : <OverviewButton hubId={hubId} needsYou={overview?.needsYou ?? false} />
      }
    />
  )
}
