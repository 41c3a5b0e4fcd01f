// Chat with the coordinator of a hub, the agent that directs the hub's workers. Each user message lists the workers
// that it has started.
import { useRouter } from 'expo-router'
import { useMemo, useState } from 'react'
import { ChatScreen } from '@/features/chat/screen/ChatScreen'
import { openConversationFromPage } from '@/features/shell/chatNavigation'
import { UserMessageFooterContext } from '@/features/transcript/transcriptContexts'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { ProjectSettingsSheet } from '../settings/ProjectSettingsSheet'
import { toProjectSettingsData } from '../settings/toProjectSettingsData'
import type { UseHubResult } from '../useHub'
import { HubMenu } from './HubMenu'
import { HubOverviewButton } from './HubOverviewButton'
import { HubGreeting, StarterPromptsAboveComposer, useIsAwaitingFirstMessage } from './StarterPrompts'
import type { HubSummary } from './useHubSummary'
import { usePlaceholderProject } from './usePlaceholderProject'
import { ProjectWorkLines, ProjectWorkLinesContext } from './workLines/ProjectWorkLines'
import { useHubWorkerAgentStore } from './workLines/useHubWorkerAgentStore'

/**
 * Builds the coordinator's chat around the shared ChatScreen and adds what only a hub has: a menu,
 * an overview button, a greeting, work lines and a settings sheet. What the chat shows comes from
 * `summary`, which may be there before `hub.overview`, so each use of the overview copes with
 * null. HubChatRoute renders this only with a summary and keys it by hub, so another hub starts
 * with fresh state and a closed sheet.
 */
interface CoordinatorChatProps {
  hubId: string
  hub: UseHubResult
  summary: HubSummary
}

export function CoordinatorChat({ hubId, hub, summary }: CoordinatorChatProps) {
  const router = useRouter()
  const [settingsOpen, setSettingsOpen] = useState(false)
  const { overview, refresh, onHubChange } = hub
  const { name, icon, color, goal, chatId } = summary
  const hubWorkerStore = useHubWorkerAgentStore(hubId, chatId, onHubChange)
  // The context value keeps its identity until the store or the hub changes. A new object on each
  // render would re-render every reader of the context. While there is no store, the value itself
  // is falsy, so readers must check it before calling `open`.
  const workLinesContext = useMemo(
    () =>
      hubWorkerStore && {
        workerStore: hubWorkerStore,
        open: ({ workerThreadId, title }: { workerThreadId?: string; title: string }) => {
          // A work line may not have a thread yet. Without this check, the route would get no
          // `threadId` and show the coordinator again.
          if (!workerThreadId) return
          const params = { hubId, threadId: workerThreadId, title }
          // `threadId` makes HubChatRoute pick the worker's chat. `title` bridges the time until
          // the thread or the hub is known.
          openConversationFromPage({ pathname: '/hub-chat/[hubId]', params })
        },
      },
    [hubWorkerStore, hubId],
  )
  // Memoized, because a new element would re-render the transcript.
  const greeting = useMemo(
    () => <HubGreeting name={name} icon={icon} color={color} goal={goal} chatId={chatId} />,
    [name, icon, color, goal, chatId],
  )
  // False while the chat has no turns, so these prompts don't appear in addition to those in the
  // greeting.
  const isAwaitingFirstMessage = useIsAwaitingFirstMessage(chatId)
  return (
    <ProjectWorkLinesContext value={workLinesContext}>
      <UserMessageFooterContext value={ProjectWorkLines}>
        <ChatScreen
          project={usePlaceholderProject(hubId, name, color)}
          sessionId={chatId}
          title={name}
          center={
            name ? (
              <HubMenu
                hubId={hubId}
                name={name}
                icon={icon}
                color={color}
                onSettings={() => setSettingsOpen(true)}
                onRenamed={() => void refresh()}
              />
            ) : undefined
          }
          headerAction={<HubOverviewButton hubId={hubId} hasWaitingChat={overview?.needsYou ?? false} />}
          greeting={greeting}
          aboveComposer={isAwaitingFirstMessage ? <StarterPromptsAboveComposer chatId={chatId} /> : undefined}
        />
      </UserMessageFooterContext>
      <MountOnFirstOpen open={settingsOpen}>
        {() => (
          <ProjectSettingsSheet
            open={settingsOpen}
            data={toProjectSettingsData(hubId, overview)}
            error={hub.error}
            onClose={() => setSettingsOpen(false)}
            onUpdated={refresh}
            onDeleted={() => router.replace('/hubs')}
          />
        )}
      </MountOnFirstOpen>
    </ProjectWorkLinesContext>
  )
}
