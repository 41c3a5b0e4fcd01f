// Provisional: what was said in a chat, as it streams, above its composer, until the real chat takes this address.
import { useLocalSearchParams } from 'expo-router'
import { FlatList, View } from 'react-native'
import { Composer } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { useConnection } from '@/features/connection/useConnection'
import { Markdown } from '@/features/markdown/Markdown'
import { outgoing, useDraftKey, useOutgoing } from '@/features/sessions/outgoing'
import { useChatMessages } from '@/features/sessions/useChatMessages'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import type { Turn } from '@/tarn/conversation/types'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { outboxTurns } from '@/tarn/outgoing/deliveredMessages'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'

export function PlainChat() {
  const { sessionId } = useLocalSearchParams<{ sessionId: string }>()
  const { sessions } = useWorkspace()
  const { busy, error } = useConversation(sessionId)
  const { turns, hasOlder, loadOlder } = useConversationTurns(sessionId)
  const { pageTop, bottom } = useSessionInsets()
  const shown = [...turns, ...outboxTurns(useOutgoing(sessionId), turns)]
  return (
    <SessionScreen
      title={sessions.find(({ id }) => id === sessionId)?.title}
      busy={busy}
      composer={<PlainComposer conversationId={sessionId} busy={busy} />}
    >
      <FlatList
        inverted
        style={{ flex: 1 }}
        contentContainerStyle={{
          paddingHorizontal: space.lg,
          paddingBottom: pageTop,
          paddingTop: bottom,
        }}
        data={shown.toReversed()}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => <PlainTurn turn={item} />}
        onEndReached={hasOlder ? () => void loadOlder() : undefined}
      />
      {error && <AppText tone="danger">{error}</AppText>}
    </SessionScreen>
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

function PlainTurn({ turn }: { turn: Turn }) {
  return (
    <View style={{ paddingVertical: space.sm, gap: space.sm }}>
      {turn.items.map(item => {
        if (item.type === 'user') {
          return (
            <AppText key={item.id} tone={item.pending ? 'faint' : 'accent'}>
              {item.text}
            </AppText>
          )
        }
        return item.type === 'text' ? (
          <Markdown key={item.id} text={item.text} streaming={item.streaming} animate={item.streaming} />
        ) : null
      })}
    </View>
  )
}
