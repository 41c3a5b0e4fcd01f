// The composer of a room, under what waits for the user there.
import { ScrollView } from 'react-native'
import { QuestionCard } from '@/features/chat/questions/QuestionCard'
import { useMentionCandidates } from '@/features/chat/screen/mentionCandidates'
import { Composer } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import { useConnection } from '@/features/connection/useConnection'
import { outgoing, useDraftKey, useQueued } from '@/features/sessions/outgoing'
import { useQueueRunner } from '@/features/sessions/useChatMessages'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { AppMention } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import type { RoomView } from '@/tarn/tarnbots/rooms'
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
  onSend: (text: string, attachments: readonly Attachment[]) => Promise<void>
  onStop: () => Promise<unknown>
}

export function RoomComposer({ view, active, picked, onPick, onSend, onStop }: RoomComposerProps) {
  const t = useT()
  const { command, connected } = useConnection()
  const { id: roomId, projectId, members, working, question, responder } = view
  const queueId = `tarnbot-room:${roomId}`
  const draftKey = useDraftKey(`room:${roomId}`)
  const queued = useQueued(queueId)
  const sendQueued = ({ text, attachments }: { text: string; attachments: readonly Attachment[] }) =>
    onSend(text, attachments)
  useQueueRunner({ conversationId: queueId, busy: working, draftKey, send: sendQueued })
  const refused = (failure: unknown) => tell(t('Couldn’t send'), plainFailure(failure))
  const toggle = (memberId: string) => {
    haptics.selection()
    onPick(picked.includes(memberId) ? picked.filter(id => id !== memberId) : [...picked, memberId])
  }
  // Where only those answer who are asked, everybody can be asked with a tap.
  const offered = responder === 'mentions' ? members : members.filter(({ id }) => picked.includes(id))
  return (
    <>
      {question && (
        <ComposerSeamsProvider inboxKey={queueId} focusHint={t('Tell Tarn what to do instead…')}>
          <QuestionCard
            key={question.conversationId}
            conversationId={question.conversationId}
            prompt={{ ...question.prompt, displayId: 0 }}
          />
        </ComposerSeamsProvider>
      )}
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
        onSendNow={connected ? id => void outgoing.queue.sendQueuedNow(id, sendQueued, refused) : null}
        onRemove={id => outgoing.queue.removeQueued(id)}
      />
      <Composer
        draftKey={draftKey}
        inboxKey={queueId}
        active={active}
        compact
        placeholder={t('Message the group…')}
        busy={working}
        queues={working || queued.length > 0}
        uploads={composerUploads(command, projectId || roomId, outgoing)}
        mentionCandidates={useMentionCandidates(undefined, members)}
        onSend={onSend}
        onQueue={(text: string, attachments: readonly Attachment[], appMention?: AppMention) =>
          outgoing.queue.enqueue(queueId, text, attachments, appMention)
        }
        onStop={onStop}
      />
    </>
  )
}
