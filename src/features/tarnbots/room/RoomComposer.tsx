// The composer of a room, under what waits for the user there.
import { ScrollView } from 'react-native'
import { useAnswersToNobody } from '@/features/chat/questions/keptAnswers'
import { QuestionCard } from '@/features/chat/questions/QuestionCard'
import { useMentionCandidates } from '@/features/chat/screen/mentionCandidates'
import { Composer } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import { useConnection } from '@/features/connection/useConnection'
import { outgoing, useDraftKey, useQueued } from '@/features/sessions/outgoing'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { stopKey } from '@/tarn/adapter/stops'
import type { AppMention } from '@/tarn/appChatReference'
import { isApproval } from '@/tarn/conversation/question'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { type RoomWords, roomConversationId, roomQueueId } from '@/tarn/outgoing/roomMessages'
import type { RoomQuestion, RoomView } from '@/tarn/tarnbots/rooms'
import { tell } from '@/ui/dialogs/dialogQueue'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { space } from '@/ui/theme/theme'

interface RoomComposerProps {
  view: RoomView
  /** The screen around it is the focused one. */
  active: boolean
  /** The members who are asked to answer the next message. */
  picked: readonly string[]
  onPick: (memberIds: string[]) => void
  onSend: (words: RoomWords) => Promise<void>
  onStop: () => Promise<unknown>
}

export function RoomComposer({ view, active, picked, onPick, onSend, onStop }: RoomComposerProps) {
  const t = useT()
  const { command, connected } = useConnection()
  const { id: roomId, projectId, members, working, question, responder, deliveries } = view
  // Behind a member who waits for the user, a message would wait for ever.
  const holdsMessages = question ? deliveries.some(({ state }) => state === 'running') : working
  const queueId = roomQueueId(roomId)
  const draftKey = useDraftKey(roomConversationId(roomId))
  const queued = useQueued(queueId)
  useAnswersToNobody(queueId, question?.prompt ?? null, draftKey)
  const refused = (failure: unknown) => tell(t('Couldn’t send'), plainFailure(failure))
  const toggle = (memberId: string) => {
    haptics.selection()
    onPick(picked.includes(memberId) ? picked.filter(id => id !== memberId) : [...picked, memberId])
  }
  // Where only those answer who are asked, everybody can be asked with a tap.
  const offered = responder === 'mentions' ? members : members.filter(({ id }) => picked.includes(id))
  return (
    <>
      {question && <MemberQuestion inboxKey={queueId} question={question} />}
      {offered.length > 0 && (
        <ScrollView
          horizontal
          testID="room-recipient-chips"
          keyboardShouldPersistTaps="handled"
          showsHorizontalScrollIndicator={false}
          style={{ flexGrow: 0 }}
          contentContainerStyle={{ gap: space.md, paddingBottom: space.md, paddingHorizontal: space.xs }}
        >
          {offered.map(({ id, name }) => (
            <PillButton
              key={id}
              label={name}
              spoken={t('Ask {name}', { name })}
              icon={picked.includes(id) ? 'check' : undefined}
              look={picked.includes(id) ? 'strong' : 'quiet'}
              on={picked.includes(id)}
              onPress={() => toggle(id)}
            />
          ))}
        </ScrollView>
      )}
      <QueueStrip
        queued={queued}
        onSendNow={connected ? id => void outgoing.queue.sendQueuedNow(id, onSend, refused) : null}
        onRemove={id => outgoing.queue.removeQueued(id)}
      />
      <Composer
        draftKey={draftKey}
        inboxKey={queueId}
        active={active}
        compact
        placeholder={t('Message the group…')}
        busy={working}
        queues={holdsMessages || queued.length > 0}
        uploads={composerUploads(command, projectId || roomId, outgoing)}
        mentionCandidates={useMentionCandidates(undefined, members)}
        onSend={async (text, attachments) => {
          onPick([])
          await onSend({ text, attachments, picked })
        }}
        sendsOffline
        onQueue={(text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
          onPick([])
          outgoing.queue.enqueue(queueId, text, attachments, appMention, picked)
        }}
        onStop={onStop}
        stopKey={stopKey('room', roomId)}
      />
    </>
  )
}

function MemberQuestion({ inboxKey, question }: { inboxKey: string; question: RoomQuestion }) {
  const t = useT()
  const { conversationId, prompt } = question
  const card = (
    <QuestionCard
      key={conversationId}
      conversationId={conversationId}
      prompt={{ ...prompt, displayId: 0 }}
      place={inboxKey}
    />
  )
  // What is said in the room answers no question; after a no it tells the member what to do.
  if (!isApproval(prompt)) return card
  return (
    <ComposerSeamsProvider inboxKey={inboxKey} focusHint={t('Tell Tarn what to do instead…')}>
      {card}
    </ComposerSeamsProvider>
  )
}
