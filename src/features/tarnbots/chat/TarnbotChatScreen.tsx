// The chat with one Tarnbot, in its own colour.
import { useIsFocused, useRouter } from 'expo-router'
import { useEffect, useMemo } from 'react'
import { appChatTarget } from '@/features/apps/appChatSelection'
import { useSeesRuns } from '@/features/automations/unseenRuns'
import { ConversationCards, useConversationWay, useNeedsRoom } from '@/features/chat/screen/ConversationCards'
import { useMentionCandidates } from '@/features/chat/screen/mentionCandidates'
import { SessionTranscript } from '@/features/chat/screen/SessionTranscript'
import { useChatEdits } from '@/features/chat/screen/useChatEdits'
import { useOpenApps } from '@/features/chat/screen/useOpenApps'
import { useStripBelow } from '@/features/chat/screen/useStripBelow'
import { Composer } from '@/features/composer/Composer'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import { useConnectionBelow } from '@/features/connection/ConnectionBand'
import { useConnection, useTarnbotTools } from '@/features/connection/useConnection'
import { useNothingSaved } from '@/features/connection/useConnectionLine'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { markTarnbotRead, markTarnbotSeen } from '@/features/roster/unread'
import { useDraftKey } from '@/features/sessions/outgoing'
import { sayInChat, useChatMessages } from '@/features/sessions/useChatMessages'
import { useConversation } from '@/features/sessions/useConversation'
import {
  type ConversationStatus,
  tarnbotConversationId,
  useInWorkspace,
  useWorkspaceStore,
} from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { TarnbotChoose } from '@/features/transcript/cards/TarnbotChoices'
import { useT } from '@/i18n'
import type { SessionSummary, Tarnbot } from '@/tarn/adapter/records'
import { useAppActive } from '@/ui/activity/appActive'
import { PlainPage } from '@/ui/navigation/PlainPage'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { AccentOverride } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { confirmDeleteTarnbot, confirmRestart } from '../texts'
import { useLeaveGoneTarnbot, useTarnbot, useTarnbotActs } from '../useTarnbot'
import { EmptySession } from './EmptySession'
import { TarnbotMenu } from './TarnbotMenu'
import { useTarnbotAccent } from './tarnbotAccent'
import { useTarnbotCommands } from './useTarnbotCommands'

export function TarnbotRoute() {
  const { tarnbotId = '' } = useAddressParams<{ tarnbotId?: string }>()
  const tarnbot = useTarnbot(tarnbotId)
  useDrawerSwipe()
  useLeaveGoneTarnbot(tarnbotId, tarnbot !== undefined)
  const below = useConnectionBelow()
  const nothingSaved = useNothingSaved()
  if (tarnbot) return <TarnbotChat key={tarnbotId} tarnbot={tarnbot} />
  return <SessionScreen {...below}>{nothingSaved && <PlainPage title={nothingSaved} />}</SessionScreen>
}

function TarnbotChat({ tarnbot }: { tarnbot: Tarnbot }) {
  const t = useT()
  const router = useRouter()
  const { id: tarnbotId, name, mascot, color, status: state, asking = NONE } = tarnbot
  const conversationId = tarnbotConversationId(tarnbotId)
  const focused = useIsFocused()
  const status = useConversation(conversationId)
  const needsRoom = useNeedsRoom(status)
  const accent = useTarnbotAccent(tarnbot)
  const hasTools = useTarnbotTools()
  const act = useTarnbotActs(tarnbotId)
  useChatEdits(conversationId, status)
  useSeen(tarnbot, useAppActive() && focused)
  useSeesRuns(conversationId, tarnbot.chatId, focused)

  const agent = useMemo(() => ({ name, mascot, color }), [name, mascot, color])
  const greeting = useMemo(() => <EmptySession tarnbot={agent} />, [agent])
  const choose = useStableCallback((text: string) => sayInChat(conversationId, status, text, []))
  const openApps = useOpenApps(tarnbotId, 'bot')
  const openDetails = () => router.push({ pathname: '/tarnbot-profile/[tarnbotId]', params: { tarnbotId } })
  return (
    <SessionScreen
      {...useStripBelow(focused && !needsRoom, conversationId, status.error, asking)}
      pill={{
        icon: (
          <TarnbotAvatar
            icon={mascot}
            color={color}
            size={28}
            status={state === 'working' ? 'idle' : state}
          />
        ),
        label: name || t({ en: 'Assistant', zh: '助手' }),
        ...(hasTools && { onPress: openDetails }),
      }}
      {...(hasTools
        ? {
            trailing: (
              <TarnbotMenu
                onDetails={openDetails}
                onReset={() => void confirmRestart(name, () => void act('tarnbot.reset'))}
                onDelete={() => void confirmDeleteTarnbot(name, () => void act('tarnbot.delete'))}
              />
            ),
          }
        : {
            action: {
              icon: 'settings',
              label: t('Settings'),
              onPress: () => router.push('/settings'),
            },
          })}
      hidesTabBar={needsRoom}
      composer={
        <AccentOverride value={accent}>
          <TarnbotComposer
            tarnbot={tarnbot}
            conversationId={conversationId}
            status={status}
            focused={focused}
            onOpenApps={openApps}
          />
        </AccentOverride>
      }
    >
      <AccentOverride value={accent}>
        <TarnbotChoose value={choose}>
          <ComposerSeamsProvider inboxKey={conversationId}>
            <SessionTranscript
              sessionId={conversationId}
              projectId={tarnbotId}
              busy={status.busy}
              failed={status.error !== null}
              agent={agent}
              greeting={status.known ? greeting : undefined}
            />
          </ComposerSeamsProvider>
        </TarnbotChoose>
      </AccentOverride>
    </SessionScreen>
  )
}

const NONE: readonly SessionSummary[] = []

/** As long as its chat is on screen, whatever it says is seen as it comes. */
function useSeen(tarnbot: Tarnbot, inSight: boolean): void {
  const computerId = useConnection().computer?.id
  useEffect(() => {
    if (inSight) markTarnbotSeen(computerId, tarnbot)
  }, [inSight, computerId, tarnbot])
  // Who leaves right after the last word has read it, though the list doesn't know it yet.
  const workspace = useWorkspaceStore()
  const { id } = tarnbot
  useEffect(() => {
    if (!inSight) return
    const note = () => {
      const until = workspace.turns(tarnbotConversationId(id)).turns.at(-1)?.completedAt
      if (until) markTarnbotRead(computerId, id, until)
    }
    note()
    return workspace.subscribe(note)
  }, [inSight, computerId, id, workspace])
}

interface TarnbotComposerProps {
  tarnbot: Tarnbot
  conversationId: string
  status: ConversationStatus
  focused: boolean
  onOpenApps: () => void
}

function TarnbotComposer(props: TarnbotComposerProps) {
  const { tarnbot, conversationId, status, focused, onOpenApps } = props
  const t = useT()
  const { id: tarnbotId, name, projectIds } = tarnbot
  const fingerprint = useConnection().computer?.id
  const tarnbots = useInWorkspace(workspace => workspace.tarnbots)
  const others = useMemo(() => tarnbots.filter(({ id }) => id !== tarnbotId), [tarnbots, tarnbotId])
  const chat = useChatMessages(conversationId, status)
  const way = useConversationWay(conversationId, status, chat)
  return (
    <>
      <ConversationCards
        conversationId={conversationId}
        projectId={projectIds[0]}
        status={status}
        chat={chat}
      />
      <Composer
        {...way}
        {...useTarnbotCommands(tarnbot, focused)}
        draftKey={useDraftKey(conversationId)}
        appTarget={appChatTarget(fingerprint, tarnbotId)}
        active={focused}
        compact
        placeholder={t('Message {name}…', { name })}
        mentionCandidates={useMentionCandidates(projectIds[0], others)}
        options={{ onApps: onOpenApps }}
      />
    </>
  )
}
