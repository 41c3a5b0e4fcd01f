// Provisional: what was said in a chat, as it streams, above its composer, until the real chat takes this address.
import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { FlatList, View } from 'react-native'
import { Composer } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { useConnection } from '@/features/connection/useConnection'
import { outgoing, useDraftKey, useOutgoing } from '@/features/sessions/outgoing'
import { useChatMessages } from '@/features/sessions/useChatMessages'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { TurnOutcomeOverlay, type TurnOverlay } from '@/features/transcript/cards/TurnOutcomeOverlay'
import { TranscriptConversationId } from '@/features/transcript/contexts'
import { prepareTurnsForDisplay } from '@/features/transcript/list/prepareTurns'
import { SessionErrorSheet } from '@/features/transcript/sheets/SessionErrorSheet'
import { TranscriptTurn } from '@/features/transcript/TranscriptTurn'
import type { NoticeItem, Turn } from '@/tarn/conversation/types'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { outboxTurns } from '@/tarn/outgoing/deliveredMessages'
import { AppText } from '@/ui/text/AppText'
import { useStableCallback } from '@/ui/useStableCallback'
import { TranscriptActionsProvider } from './TranscriptActionsProvider'
import { useTranscriptActions } from './transcriptActions'

export function PlainChat() {
  const { sessionId } = useLocalSearchParams<{ sessionId: string }>()
  const { sessions } = useWorkspace()
  const { busy, error } = useConversation(sessionId)
  const { turns, hasOlder, loadOlder } = useConversationTurns(sessionId)
  const { pageTop, bottom } = useSessionInsets()
  const { turns: shown, overlays } = prepareTurnsForDisplay([
    ...turns,
    ...outboxTurns(useOutgoing(sessionId), turns),
  ])
  return (
    <SessionScreen
      title={sessions.find(({ id }) => id === sessionId)?.title}
      busy={busy}
      composer={<PlainComposer conversationId={sessionId} busy={busy} />}
    >
      <TranscriptActionsProvider conversationId={sessionId}>
        <TranscriptConversationId value={sessionId}>
          <FlatList
            inverted
            style={{ flex: 1 }}
            contentContainerStyle={{
              paddingBottom: pageTop,
              paddingTop: bottom,
            }}
            data={shown.toReversed()}
            keyExtractor={({ id }) => id}
            renderItem={({ item, index }) => (
              <PlainRow turn={item} overlay={overlays.get(item.id)} latest={index === 0} />
            )}
            onEndReached={hasOlder ? () => void loadOlder() : undefined}
          />
        </TranscriptConversationId>
      </TranscriptActionsProvider>
      {error && <AppText tone="danger">{error}</AppText>}
    </SessionScreen>
  )
}

function PlainRow({ turn, overlay, latest }: { turn: Turn; overlay?: TurnOverlay; latest: boolean }) {
  const actions = useTranscriptActions()
  const [error, setError] = useState<NoticeItem>()
  const [explains, setExplains] = useState(false)
  const explain = useStableCallback((notice: NoticeItem) => {
    setError(notice)
    setExplains(true)
  })
  return (
    <View>
      <TranscriptTurn turn={turn} latest={latest} retryOffered={overlay !== undefined} onError={explain} />
      <TurnOutcomeOverlay overlay={overlay} onError={explain} onRetry={actions?.retry} />
      {error && (
        <SessionErrorSheet message={error.text} isPresented={explains} onDismiss={() => setExplains(false)} />
      )}
    </View>
  )
}

function PlainComposer({ conversationId, busy }: { conversationId: string; busy: boolean }) {
  const { command, connected } = useConnection()
  const { stop } = useWorkspace()
  const { queued, queues, onSend, onQueue, steer, removeQueued } = useChatMessages(conversationId, busy)
  return (
    <View>
      <QueueStrip queued={queued} canSendNow={connected} onSendNow={steer} onRemove={removeQueued} />
      <Composer
        draftKey={useDraftKey(conversationId)}
        inboxKey={conversationId}
        uploads={composerUploads(command, conversationId, outgoing)}
        busy={busy}
        queues={queues}
        sendsOffline
        onSend={onSend}
        onQueue={onQueue}
        onStop={() => stop(conversationId)}
      />
    </View>
  )
}
