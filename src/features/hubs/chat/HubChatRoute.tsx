// Route of a chat in a hub: with the hub's coordinator, or with one of its workers.
import { ChatScreen } from '@/features/chat/screen/ChatScreen'
import { useChatSummary } from '@/features/sessions/useWorkspace'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { type UseHubResult, useHub } from '../useHub'
import { CoordinatorChat } from './CoordinatorChat'
import { HubChatPlaceholder } from './HubChatPlaceholder'
import { HubOverviewButton } from './HubOverviewButton'
import { useHubSummary } from './useHubSummary'
import { usePlaceholderProject } from './usePlaceholderProject'

export function HubChatRoute() {
  const { hubId = '', threadId, title } = useRouteParams<Record<string, string>>()
  const hub = useHub(hubId)
  const summary = useHubSummary(hubId, hub)
  if (threadId) return <WorkerChat hubId={hubId} hub={hub} threadId={threadId} title={title} />
  if (!summary) return <HubChatPlaceholder hub={hub} title={title} />
  return <CoordinatorChat key={hubId} hubId={hubId} hub={hub} summary={summary} />
}

interface WorkerChatProps {
  hubId: string
  hub: UseHubResult
  threadId: string
  title?: string
}

/** Chat with a worker. It can be shown before the hub has loaded, and after the hub was deleted. */
function WorkerChat({ hubId, hub: { overview, isDeleted }, threadId, title }: WorkerChatProps) {
  const thread = useChatSummary(threadId) ?? overview?.threads.find(({ id }) => id === threadId)
  return (
    <ChatScreen
      // File names in the chat refer to the repository that the worker works in.
      project={usePlaceholderProject(thread?.projectId ?? hubId, overview?.name, overview?.coordinatorColor)}
      sessionId={threadId}
      // Once the hub has loaded, ignore the `title` parameter. Any website can link to this page, with any title.
      title={thread?.title || (overview ? overview.name : title)}
      headerAction={
        isDeleted ? undefined : (
          <HubOverviewButton hubId={hubId} hasWaitingChat={overview?.needsYou ?? false} />
        )
      }
    />
  )
}
