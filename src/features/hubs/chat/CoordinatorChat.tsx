// The chat with a hub's coordinator: any other chat, with the hub in its header and the work it caused under what the
// user said.
import { useRouter } from 'expo-router'
import { useMemo, useState } from 'react'
import { ChatScreen } from '@/features/chat/screen/ChatScreen'
import { useOutgoing, useQueued } from '@/features/sessions/outgoing'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { openConversationFromPage } from '@/features/shell/navigate'
import { UnderUserMessage } from '@/features/transcript/contexts'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { ProjectSettingsSheet } from '../settings/ProjectSettingsSheet'
import { settingsData } from '../settings/settingsData'
import type { Hub } from '../useHub'
import { HubMenu } from './HubMenu'
import { useHubPlace } from './hubPlace'
import { OverviewButton } from './OverviewButton'
import { HubGreeting, StarterDock } from './StarterPrompts'
import type { HubFace } from './useHubFace'
import { ProjectWorkLines, ProjectWorkLinesContext } from './workLines/ProjectWorkLines'
import { useWorkLines } from './workLines/useWorkLines'

interface CoordinatorChatProps {
  hubId: string
  hub: Hub
  face: HubFace
}

export function CoordinatorChat({ hubId, hub, face }: CoordinatorChatProps) {
  const router = useRouter()
  const [settingsOpen, setSettingsOpen] = useState(false)
  const { overview, refresh, onNews } = hub
  const { name, icon, color, goal, chatId } = face
  const lines = useWorkLines(hubId, chatId, onNews)
  const work = useMemo(
    () =>
      lines && {
        lines,
        open: ({ workerThreadId, title }: { workerThreadId?: string; title: string }) => {
          if (!workerThreadId) return
          const params = { hubId, threadId: workerThreadId, title }
          openConversationFromPage({ pathname: '/hub-chat/[hubId]', params })
        },
      },
    [lines, hubId],
  )
  // The transcript is drawn again whenever this is another one.
  const greeting = useMemo(
    () => <HubGreeting name={name} icon={icon} color={color} goal={goal} chatId={chatId} />,
    [name, icon, color, goal, chatId],
  )
  const begins = useBegins(chatId)
  return (
    <ProjectWorkLinesContext value={work}>
      <UnderUserMessage value={ProjectWorkLines}>
        <ChatScreen
          project={useHubPlace(hubId, name, color)}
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
          headerAction={<OverviewButton hubId={hubId} needsYou={overview?.needsYou ?? false} />}
          greeting={greeting}
          aboveComposer={begins ? <StarterDock chatId={chatId} /> : undefined}
        />
      </UnderUserMessage>
      <FromFirstOpening open={settingsOpen}>
        {() => (
          <ProjectSettingsSheet
            open={settingsOpen}
            data={settingsData(hubId, overview)}
            error={hub.error}
            onClose={() => setSettingsOpen(false)}
            onUpdated={refresh}
            onDeleted={() => router.replace('/hubs')}
          />
        )}
      </FromFirstOpening>
    </ProjectWorkLinesContext>
  )
}

/** Only the coordinator has spoken, and it waits for nothing but a first word of the user. */
function useBegins(chatId: string): boolean {
  const { busy, question } = useConversation(chatId, false)
  const { turns } = useConversationTurns(chatId)
  const unsent = useOutgoing(chatId).length + useQueued(chatId).length
  const isSaid = turns.some(({ items }) => items.some(({ type }) => type === 'user'))
  return turns.length > 0 && !isSaid && unsent === 0 && !busy && !question
}
