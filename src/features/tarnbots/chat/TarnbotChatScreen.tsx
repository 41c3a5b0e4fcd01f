// Chat with one Tarnbot, in the Tarnbot's own accent color.
import { useIsFocused, useRouter } from 'expo-router'
import { useEffect, useMemo } from 'react'
import { appChatTarget } from '@/features/apps/appChatSelection'
import { useMarkTaskRunsRead } from '@/features/automations/unreadRuns'
import {
  CardsAboveComposer,
  useConversationComposerProps,
  useShouldHideTabBar,
} from '@/features/chat/screen/CardsAboveComposer'
import { SessionTranscript } from '@/features/chat/screen/SessionTranscript'
import { useHandleImageEditRequests } from '@/features/chat/screen/useHandleImageEditRequests'
import { useHeaderStrip } from '@/features/chat/screen/useHeaderStrip'
import { useMentionCandidates } from '@/features/chat/screen/useMentionCandidates'
import { useOpenAppsScreen } from '@/features/chat/screen/useOpenAppsScreen'
import { ComposerSeamsProvider } from '@/features/composer/api/ComposerSeamsProvider'
import { Composer } from '@/features/composer/Composer'
import { useConnectionBelow } from '@/features/connection/ConnectionBanner'
import { useConnection, useTarnbotTools } from '@/features/connection/useConnection'
import { useNotAvailableOfflineMessage } from '@/features/connection/useConnectionLine'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { markTarnbotReadUntil, markTarnbotSeen } from '@/features/roster/unreadTarnbots'
import { useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { sendMessageToChat, useChatSendActions } from '@/features/sessions/useChatSendActions'
import { useConversation, useIsConversationSynced } from '@/features/sessions/useConversation'
import {
  type ConversationStatus,
  tarnbotConversationId,
  useWorkspaceSelector,
  useWorkspaceStore,
} from '@/features/sessions/useWorkspace'
import { useDrawerSwipe } from '@/features/shell/drawer/drawerActions'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { TarnbotChoose } from '@/features/transcript/cards/TarnbotChoices'
import { useT } from '@/i18n'
import type { SessionSummary, Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import { useAppActive } from '@/ui/activity/appActive'
import { FullPageNotice } from '@/ui/navigation/FullPageNotice'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { AccentOverride } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { confirmDeleteTarnbot, confirmRestart } from '../tarnbotTexts'
import { useCloseDeletedTarnbotChat, useTarnbot, useTarnbotActions } from '../useTarnbot'
import { EmptySession } from './EmptySession'
import { TarnbotMenu } from './TarnbotMenu'
import { useTarnbotAccent } from './useTarnbotAccent'
import { useTarnbotSlashCommands } from './useTarnbotSlashCommands'

/**
 * Looks up the Tarnbot for the id in the route. As long as there is none, it shows an empty frame,
 * with a notice if there is an offline message. All hooks run before the early return, so their
 * order stays the same when the Tarnbot appears or disappears.
 */
export function TarnbotRoute() {
  const { tarnbotId = '' } = useRouteParams<{ tarnbotId?: string }>()
  const tarnbot = useTarnbot(tarnbotId)
  useDrawerSwipe()
  useCloseDeletedTarnbotChat(tarnbotId, tarnbot !== undefined)
  const below = useConnectionBelow()
  const offlineMessage = useNotAvailableOfflineMessage()
  // The key remounts the chat when the route changes to another Tarnbot, so that no component
  // state carries over from one chat to the next.
  if (tarnbot) return <TarnbotChat key={tarnbotId} tarnbot={tarnbot} />
  return (
    <SessionScreen {...below}>{offlineMessage && <FullPageNotice title={offlineMessage} />}</SessionScreen>
  )
}

/**
 * Reads the conversation's status once and hands it to the header, the transcript and the
 * composer, so that they agree within a render. The header and composer are props of
 * SessionScreen, outside its children, which is why the accent is set twice.
 */
function TarnbotChat({ tarnbot }: { tarnbot: Tarnbot }) {
  const t = useT()
  const router = useRouter()
  const { id: tarnbotId, name, mascot, color, status: tarnbotStatus, asking = NO_CHATS } = tarnbot
  const conversationId = tarnbotConversationId(tarnbotId)
  const focused = useIsFocused()
  const status = useConversation(conversationId)
  const shouldHideTabBar = useShouldHideTabBar(status)
  const accent = useTarnbotAccent(tarnbot)
  // Decides what the header offers. With the tools, the name opens the details and a menu can
  // reset or delete the Tarnbot. Without them, the name does nothing and a settings button takes
  // the menu's place.
  const hasTools = useTarnbotTools()
  const runAction = useTarnbotActions(tarnbotId)
  useHandleImageEditRequests(conversationId, status)
  // Both conditions count: a chat that is covered by another screen, or open while the app is in
  // the background, keeps its messages unread.
  useMarkAsRead(tarnbot, useAppActive() && focused)
  useMarkTaskRunsRead(conversationId, tarnbot.chatId, focused)

  // Depends on the three values instead of the Tarnbot object, so a new object with the same name,
  // mascot and color changes neither agent nor the greeting built from it.
  const agent = useMemo(() => ({ name, mascot, color }), [name, mascot, color])
  const greeting = useMemo(() => <EmptySession tarnbot={agent} />, [agent])
  // TarnbotChoose provides this to the transcript, so that a choice made there is sent as a
  // message to this conversation.
  const sendChoice = useStableCallback((text: string) => sendMessageToChat(conversationId, status, text, []))
  const openApps = useOpenAppsScreen(tarnbotId, 'bot')
  const openDetails = () => router.push({ pathname: '/tarnbot-profile/[tarnbotId]', params: { tarnbotId } })
  // useHeaderStrip is called inside the JSX, which works only because nothing returns before it.
  // The avatar shows a working Tarnbot as idle.
  return (
    <SessionScreen
      {...useHeaderStrip(focused && !shouldHideTabBar, conversationId, status.error, asking)}
      pill={{
        icon: (
          <TarnbotAvatar
            icon={mascot}
            color={color}
            size={28}
            status={tarnbotStatus === 'working' ? 'idle' : tarnbotStatus}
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
                onReset={() => void confirmRestart(name, () => void runAction('tarnbot.reset'))}
                onDelete={() => void confirmDeleteTarnbot(name, () => void runAction('tarnbot.delete'))}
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
      hidesTabBar={shouldHideTabBar}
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
        <TarnbotChoose value={sendChoice}>
          <ComposerSeamsProvider inboxKey={conversationId}>
            <SessionTranscript
              sessionId={conversationId}
              // On the computer, each Tarnbot is a project with the same id.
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

/**
 * One shared list, so that a Tarnbot without asking chats passes the same array to the header
 * strip in every render. A literal in the default would be a new array each time.
 */
const NO_CHATS: readonly SessionSummary[] = []

/** Marks everything that the Tarnbot writes as read while its chat is on the screen. */
function useMarkAsRead(tarnbot: Tarnbot, isVisible: boolean): void {
  const computerId = useConnection().computer?.id
  // Until the chat is synced, it may lack messages that the list of Tarnbots already contains.
  const isSynced = useIsConversationSynced(tarnbotConversationId(tarnbot.id))
  // Runs again for each new Tarnbot object, so messages that reach the list while the chat is
  // visible are marked too.
  useEffect(() => {
    if (isVisible && isSynced) markTarnbotSeen(computerId, tarnbot)
  }, [isVisible, isSynced, computerId, tarnbot])
  // The chat receives a new reply a moment before the list of Tarnbots. Also mark the newest turn as read, so that the
  // reply isn't unread if the user leaves right away.
  const workspace = useWorkspaceStore()
  // The effect below needs only the id. With the whole Tarnbot as a dependency, it would subscribe
  // again at every update of the list.
  const { id } = tarnbot
  useEffect(() => {
    if (!isVisible) return
    const markNewestTurnRead = () => {
      // An empty chat has no last turn, and a turn may lack a completion time. In both cases
      // nothing is marked until a later change of the workspace.
      const completedAt = workspace.turns(tarnbotConversationId(id)).turns.at(-1)?.completedAt
      if (completedAt) markTarnbotReadUntil(computerId, id, completedAt)
    }
    // The subscription only reports later changes, so the turn that is already there is handled
    // first. Returning the result of subscribe ends the marking when the chat is hidden or closed.
    markNewestTurnRead()
    return workspace.subscribe(markNewestTurnRead)
  }, [isVisible, computerId, id, workspace])
}

interface TarnbotComposerProps {
  tarnbot: Tarnbot
  conversationId: string
  status: ConversationStatus
  focused: boolean
  onOpenApps: () => void
}

/**
 * Rendered inside AccentOverride, so its hooks and children are below the Tarnbot's accent color.
 */
function TarnbotComposer(props: TarnbotComposerProps) {
  const { tarnbot, conversationId, status, focused, onOpenApps } = props
  const t = useT()
  // Only the first project is used, for the cards and the mention candidates. It is undefined if
  // the Tarnbot has no projects.
  const { id: tarnbotId, name, projectIds } = tarnbot
  const fingerprint = useConnection().computer?.id
  const tarnbots = useWorkspaceSelector(workspace => workspace.tarnbots)
  // Leaves out the Tarnbot itself, so that it isn't offered as a mention in its own chat.
  const otherTarnbots = useMemo(() => tarnbots.filter(({ id }) => id !== tarnbotId), [tarnbots, tarnbotId])
  // The cards and the composer props share this one object, so both send through the same actions.
  const chat = useChatSendActions(conversationId, status)
  const composerProps = useConversationComposerProps(conversationId, status, chat)
  return (
    <>
      <CardsAboveComposer
        conversationId={conversationId}
        projectId={projectIds[0]}
        status={status}
        sendActions={chat}
      />
      <Composer
        {...composerProps}
        {...useTarnbotSlashCommands(tarnbot, focused)}
        draftKey={useChatDraftKey(conversationId)}
        appTarget={appChatTarget(fingerprint, tarnbotId)}
        active={focused}
        compact
        placeholder={t('Message {name}…', { name })}
        mentionCandidates={useMentionCandidates(projectIds[0], otherTarnbots)}
        options={{ onApps: onOpenApps }}
      />
    </>
  )
}
