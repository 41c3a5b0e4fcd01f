// The composer of a room, under what waits for the user there.

import { QuestionCard } from '@/features/chat/questions/QuestionCard'
import { useMoveOrphanedAnswersToDraft } from '@/features/chat/questions/useStoredAnswers'
import { useMentionCandidates } from '@/features/chat/screen/useMentionCandidates'
import { Composer } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import type { SlashCommand } from '@/features/composer/slash/slashCommands'
import { messageCompositionFor, useDraftValue } from '@/features/composer/useComposition'
import { useConnection } from '@/features/connection/useConnection'
import { outgoingContent, useChatDraftKey, useQueued } from '@/features/sessions/outgoing'
import { trackChatTitle } from '@/features/sessions/trackChatTitle'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { stopRequestKey } from '@/tarn/adapter/pendingStops'
import type { RoomMember } from '@/tarn/adapter/records'
import type { AppMention } from '@/tarn/appChatReference'
import { isApprovalPrompt } from '@/tarn/conversation/question'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { type RoomMessageDraft, roomConversationId, roomQueueId } from '@/tarn/outgoing/roomMessages'
import {
  formatMention,
  membersWithAmbiguousMention,
  mentionedMemberIds,
} from '@/tarn/tarnbots/memberMentions'
import type { PendingRoomQuestion, RoomView } from '@/tarn/tarnbots/tarnbotRooms'
import { tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import { QuestionAuthorChip, RecipientChips } from './RecipientChips'
import { useActiveRecipients } from './useActiveRecipients'

interface RoomComposerProps {
  view: RoomView
  /** The screen around it is the focused one. */
  active: boolean
  /** The members who are to answer the next message. */
  chosenIds: readonly string[]
  onChoose: (memberIds: string[]) => void
  onSend: (draft: RoomMessageDraft) => Promise<void>
  onStop: () => Promise<unknown>
}

export function RoomComposer({ view, active, chosenIds, onChoose, onSend, onStop }: RoomComposerProps) {
  const t = useT()
  const { command, connected } = useConnection()
  const { id: roomId, name, projectId, members, working, question, responder, deliveries } = view
  // Behind a member who waits for the user, a message would wait for ever.
  const shouldQueue = question ? deliveries.some(({ state }) => state === 'running') : working
  const queueId = roomQueueId(roomId)
  const draftKey = useChatDraftKey(roomConversationId(roomId))
  const queued = useQueued(queueId)
  useMoveOrphanedAnswersToDraft(queueId, question === null ? null : question?.prompt, draftKey)
  const sendNow = (id: string) => {
    const formatTitle = trackChatTitle(name)
    const onFailure = (failure: unknown) => tell(t('Couldn’t send'), plainFailure(failure), formatTitle)
    void outgoingContent.queue.sendQueuedNow(id, onSend, onFailure)
  }
  const ambiguousIds = useAmbiguousMemberIds(draftKey, members)
  const [recipientIds, setRecipientIds] = useActiveRecipients(chosenIds, members, ambiguousIds, onChoose)
  // The message is back in the field, perhaps before the beginning of the next one.
  const restoreRecipients = useStableCallback((previousIds: readonly string[]) =>
    setRecipientIds([...new Set([...previousIds, ...recipientIds])]),
  )
  // Where only those answer who are asked, everybody can be asked with a tap under the message field.
  const showsChipsBelow = responder === 'mentions'
  const chipMembers = showsChipsBelow
    ? members
    : members.filter(({ id }) => recipientIds.includes(id) || ambiguousIds.includes(id))
  const chips = <RecipientChips members={chipMembers} selectedIds={recipientIds} onChange={setRecipientIds} />
  const askingMember = deliveries.find(({ threadId }) => threadId === question?.conversationId)?.member
  return (
    <>
      {askingMember && <QuestionAuthorChip member={askingMember} />}
      {question && (
        <MemberQuestion
          inboxKey={queueId}
          question={question}
          // It is the one who has to know what to do instead.
          onWriteInstead={() => askingMember && setRecipientIds([askingMember.id])}
        />
      )}
      {!showsChipsBelow && chips}
      <QueueStrip
        queued={queued}
        waitsForUser={!shouldQueue}
        onSendNow={connected ? sendNow : null}
        onRemove={id => outgoingContent.queue.removeQueued(id)}
      />
      <Composer
        draftKey={draftKey}
        inboxKey={queueId}
        trackTitle={() => trackChatTitle(name)}
        active={active}
        compact
        placeholder={t('Message the group…')}
        busy={working}
        hasQuestion={question !== null}
        queues={shouldQueue || queued.length > 0}
        uploads={composerUploads(command, projectId || roomId, outgoingContent)}
        mentionCandidates={useMentionCandidates(undefined, members)}
        onMention={({ category, label, value: memberId }, inSentence) => {
          if (category !== 'bot' || !memberId) return null
          const mention = formatMention(label.trim())
          // A name asks for as long as it stands in a sentence, but may belong to two of them.
          const isAddressedInText = inSentence && mentionedMemberIds(mention, members).includes(memberId)
          if (!isAddressedInText && !recipientIds.includes(memberId))
            setRecipientIds([...recipientIds, memberId])
          return mention
        }}
        slashCommands={NO_COMMANDS}
        onSend={async (text, attachments) => {
          setRecipientIds([])
          try {
            await onSend({ text, attachments, picked: recipientIds })
          } catch (failure) {
            restoreRecipients(recipientIds)
            throw failure
          }
        }}
        sendsOffline
        onQueue={(text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
          setRecipientIds([])
          outgoingContent.queue.enqueue(queueId, text, attachments, appMention, recipientIds)
        }}
        onStop={onStop}
        stopKey={stopRequestKey('room', roomId)}
      />
      {showsChipsBelow && chips}
    </>
  )
}

const NO_COMMANDS: readonly SlashCommand[] = []

/** Their ids, as long as the message that is being written could mean either of them. */
function useAmbiguousMemberIds(draftKey: string, members: readonly RoomMember[]): readonly string[] {
  const ids = useDraftValue(messageCompositionFor(draftKey), ({ text }) =>
    membersWithAmbiguousMention(text, members)
      .map(({ id }) => id)
      .join('\n'),
  )
  return ids ? ids.split('\n') : []
}

interface MemberQuestionProps {
  inboxKey: string
  question: PendingRoomQuestion
  /** The user said no, and is about to say what to do instead. */
  onWriteInstead: () => void
}

function MemberQuestion({ inboxKey, question, onWriteInstead }: MemberQuestionProps) {
  const t = useT()
  const { conversationId, prompt } = question
  const card = (
    <QuestionCard
      key={conversationId}
      conversationId={conversationId}
      prompt={{ ...prompt, displayId: 0 }}
      hostConversationId={inboxKey}
    />
  )
  // What is said in the room answers no question; after a no it tells the member what to do.
  if (!isApprovalPrompt(prompt)) return card
  return (
    <ComposerSeamsProvider
      inboxKey={inboxKey}
      focusHint={t('Tell Tarn what to do instead…')}
      onFocus={onWriteInstead}
    >
      {card}
    </ComposerSeamsProvider>
  )
}
