// Provisional: what was said in a chat, as it streams, above its composer, until the real chat takes this address.
import { useLocalSearchParams } from 'expo-router'
import { View } from 'react-native'
import { Composer } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { useConnection } from '@/features/connection/useConnection'
import { outgoing, useDraftKey, useOutgoing } from '@/features/sessions/outgoing'
import { useChatMessages } from '@/features/sessions/useChatMessages'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { SessionScreen } from '@/features/shell/frame/screenChrome'
import { TranscriptConversationId } from '@/features/transcript/contexts'
import { Transcript, type TranscriptProps } from '@/features/transcript/list/Transcript'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { outboxTurns } from '@/tarn/outgoing/deliveredMessages'
import { AppText } from '@/ui/text/AppText'
import { TranscriptActionsProvider } from './TranscriptActionsProvider'
import { useTranscriptActions } from './transcriptActions'

/**
 * Joins the loaded turns with those of the outbox and shows them as one transcript, with the
 * chat's error below. The session id from the route keys the turns, the outbox, the composer's
 * draft and the actions, so these parts belong to the same chat. `busy` is read once here and
 * handed to the frame, the composer and the transcript, which therefore agree on it. The retry
 * action doesn't come as a prop: `PlainTranscript` reads it below the provider.
 */
export function PlainChat() {
  const { sessionId } = useLocalSearchParams<{ sessionId: string }>()
  const { sessions } = useWorkspace()
  const { busy, error } = useConversation(sessionId)
  const { turns, hasOlder, loadOlder } = useConversationTurns(sessionId)
  // Outbox turns go last, so a message still on its way stands below what the chat already has.
  const shown = [...turns, ...outboxTurns(useOutgoing(sessionId), turns)]
  return (
    <SessionScreen
      title={sessions.find(({ id }) => id === sessionId)?.title}
      busy={busy}
      composer={<PlainComposer conversationId={sessionId} busy={busy} />}
    >
      <TranscriptActionsProvider conversationId={sessionId}>
        <TranscriptConversationId value={sessionId}>
          <PlainTranscript
            sessionId={sessionId}
            turns={shown}
            busy={busy}
            hasOlder={hasOlder}
            loadOlder={loadOlder}
          />
        </TranscriptConversationId>
      </TranscriptActionsProvider>
      {error && <AppText tone="danger">{error}</AppText>}
    </SessionScreen>
  )
}

/**
 * The strip and the composer share one `useChatMessages`, so what `onQueue` adds and what the
 * strip shows come from the same state. Sending a queued message at once needs a connection,
 * whereas the composer also takes messages offline.
 */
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

/**
 * A component of its own, so that the hook runs below `TranscriptActionsProvider`. `PlainChat`
 * renders that provider and therefore stands above it, where its value can't be read. Without
 * actions, `onRetry` is undefined.
 */
function PlainTranscript(props: TranscriptProps) {
  return <Transcript {...props} onRetry={useTranscriptActions()?.retry} />
}
