// The composer of a room, under what waits for the user there.
import { useAnswersToNobody } from '@/features/chat/questions/keptAnswers'
import { QuestionCard } from '@/features/chat/questions/QuestionCard'
import { useMentionCandidates } from '@/features/chat/screen/mentionCandidates'
import { Composer } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import type { SlashCommand } from '@/features/composer/slash/slashCommands'
import { compositionFor, useWritten } from '@/features/composer/useComposition'
import { useConnection } from '@/features/connection/useConnection'
import { aboutChat } from '@/features/sessions/aboutChat'
import { outgoing, useDraftKey, useQueued } from '@/features/sessions/outgoing'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import type { RoomMember } from '@/tarn/adapter/records'
import { stopKey } from '@/tarn/adapter/stops'
import type { AppMention } from '@/tarn/appChatReference'
import { isApproval } from '@/tarn/conversation/question'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { type RoomWords, roomConversationId, roomQueueId } from '@/tarn/outgoing/roomMessages'
import { doubtfulMembers, memberMention, mentionedMembers } from '@/tarn/tarnbots/mentions'
import type { RoomQuestion, RoomView } from '@/tarn/tarnbots/rooms'
import { tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import { Asker, RecipientChips } from './RecipientChips'
import { usePicked } from './usePicked'

interface RoomComposerProps {
  view: RoomView
  /** The screen around it is the focused one. */
  active: boolean
  /** The members who are to answer the next message. */
  chosen: readonly string[]
  onChoose: (memberIds: string[]) => void
  onSend: (words: RoomWords) => Promise<void>
  onStop: () => Promise<unknown>
}

export function RoomComposer({ view, active, chosen, onChoose, onSend, onStop }: RoomComposerProps) {
  const t = useT()
  const { command, connected } = useConnection()
  const { id: roomId, name, projectId, members, working, question, responder, deliveries } = view
  // Behind a member who waits for the user, a message would wait for ever.
  const holdsMessages = question ? deliveries.some(({ state }) => state === 'running') : working
  const queueId = roomQueueId(roomId)
  const draftKey = useDraftKey(roomConversationId(roomId))
  const queued = useQueued(queueId)
  useAnswersToNobody(queueId, question === null ? null : question?.prompt, draftKey)
  const sendNow = (id: string) => {
    const titled = aboutChat(name)
    const refused = (failure: unknown) => tell(t('Couldn’t send'), plainFailure(failure), titled)
    void outgoing.queue.sendQueuedNow(id, onSend, refused)
  }
  const doubtful = useDoubtful(draftKey, members)
  const [picked, onPick] = usePicked(chosen, members, doubtful, onChoose)
  // The message is back in the field, perhaps before the beginning of the next one.
  const pickAgain = useStableCallback((asked: readonly string[]) =>
    onPick([...new Set([...asked, ...picked])]),
  )
  // Where only those answer who are asked, everybody can be asked with a tap under the message field.
  const picksBelow = responder === 'mentions'
  const offered = picksBelow
    ? members
    : members.filter(({ id }) => picked.includes(id) || doubtful.includes(id))
  const chips = <RecipientChips members={offered} picked={picked} onPick={onPick} />
  const asker = deliveries.find(({ threadId }) => threadId === question?.conversationId)?.member
  return (
    <>
      {asker && <Asker member={asker} />}
      {question && (
        <MemberQuestion
          inboxKey={queueId}
          question={question}
          // It is the one who has to know what to do instead.
          onInstead={() => asker && onPick([asker.id])}
        />
      )}
      {!picksBelow && chips}
      <QueueStrip
        queued={queued}
        rests={!holdsMessages}
        onSendNow={connected ? sendNow : null}
        onRemove={id => outgoing.queue.removeQueued(id)}
      />
      <Composer
        draftKey={draftKey}
        inboxKey={queueId}
        aboutChat={() => aboutChat(name)}
        active={active}
        compact
        placeholder={t('Message the group…')}
        busy={working}
        asked={question !== null}
        queues={holdsMessages || queued.length > 0}
        uploads={composerUploads(command, projectId || roomId, outgoing)}
        mentionCandidates={useMentionCandidates(undefined, members)}
        onMention={({ category, label, value: memberId }, inSentence) => {
          if (category !== 'bot' || !memberId) return null
          const mention = memberMention(label.trim())
          // A name asks for as long as it stands in a sentence, but may belong to two of them.
          const asks = inSentence && mentionedMembers(mention, members).includes(memberId)
          if (!asks && !picked.includes(memberId)) onPick([...picked, memberId])
          return mention
        }}
        slashCommands={NO_COMMANDS}
        onSend={async (text, attachments) => {
          onPick([])
          try {
            await onSend({ text, attachments, picked })
          } catch (failure) {
            pickAgain(picked)
            throw failure
          }
        }}
        sendsOffline
        onQueue={(text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
          onPick([])
          outgoing.queue.enqueue(queueId, text, attachments, appMention, picked)
        }}
        onStop={onStop}
        stopKey={stopKey('room', roomId)}
      />
      {picksBelow && chips}
    </>
  )
}

const NO_COMMANDS: readonly SlashCommand[] = []

/** Their ids, as long as the message that is being written could mean either of them. */
function useDoubtful(draftKey: string, members: readonly RoomMember[]): readonly string[] {
  const ids = useWritten(compositionFor(draftKey), ({ text }) =>
    doubtfulMembers(text, members)
      .map(({ id }) => id)
      .join('\n'),
  )
  return ids ? ids.split('\n') : []
}

interface MemberQuestionProps {
  inboxKey: string
  question: RoomQuestion
  /** The user said no, and is about to say what to do instead. */
  onInstead: () => void
}

function MemberQuestion({ inboxKey, question, onInstead }: MemberQuestionProps) {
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
    <ComposerSeamsProvider
      inboxKey={inboxKey}
      focusHint={t('Tell Tarn what to do instead…')}
      onFocus={onInstead}
    >
      {card}
    </ComposerSeamsProvider>
  )
}
