// Composer of a room. Questions from its members and queued messages are shown above the text field.

import { QuestionCard } from '@/features/chat/questions/QuestionCard'
import { useMoveOrphanedAnswersToDraft } from '@/features/chat/questions/useStoredQuestionAnswers'
import { useMentionCandidates } from '@/features/chat/screen/useMentionCandidates'
import { ComposerSeamsProvider } from '@/features/composer/api/ComposerSeamsProvider'
import { Composer } from '@/features/composer/Composer'
import { messageCompositionFor, useDraftValue } from '@/features/composer/messageCompositionHooks'
import { QueueStrip } from '@/features/composer/QueueStrip'
import type { SlashCommand } from '@/features/composer/slash/slashCommands'
import { useConnection } from '@/features/connection/useConnection'
import { trackChatTitle } from '@/features/sessions/chatDialogTitles'
import { outgoingMessageManager, useChatDraftKey, useQueued } from '@/features/sessions/outgoingMessages'
import { useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import { stopRequestKey } from '@/tarn/adapter/pendingStops'
import type { RoomMember } from '@/tarn/adapter/workspaceCatalog'
import type { AppMention } from '@/tarn/appChatReference'
import { isApprovalPrompt } from '@/tarn/conversation/question'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { type RoomMessageDraft, roomConversationId, roomQueueId } from '@/tarn/outgoing/roomMessages'
import type { PendingRoomQuestion, RoomView } from '@/tarn/tarnbots/chatRoomData'
import {
  formatMention,
  membersWithAmbiguousMention,
  mentionedMemberIds,
  missingMentions,
} from '@/tarn/tarnbots/memberMentions'
import { tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import { QuestionAuthorChip, RecipientChips } from './RecipientChips'
import { useActiveRecipients } from './useActiveRecipients'

interface RoomComposerProps {
  view: RoomView
  /** True if the screen of the room is focused. */
  active: boolean
  /** Ids of the members that the user has chosen. `useActiveRecipients` omits those that no longer apply. */
  chosenIds: readonly string[]
  onChoose: (memberIds: string[]) => void
  onSend: (draft: RoomMessageDraft) => Promise<void>
  onStop: () => Promise<unknown>
}

export function RoomComposer({ view, active, chosenIds, onChoose, onSend, onStop }: RoomComposerProps) {
  const t = useT()
  const { command, connected } = useConnection()
  const { id: roomId, name, projectId, members, working, question, responder, deliveries } = view
  // New messages are queued while members are working. A member who waits for the user doesn't count, or the messages
  // would wait forever.
  const shouldQueue = question ? deliveries.some(({ state }) => state === 'running') : working
  const queueId = roomQueueId(roomId)
  const draftKey = useChatDraftKey(roomConversationId(roomId))
  const queued = useQueued(queueId)
  // Only one question is shown. If another member is waiting, too, a typed answer may belong to that member's question.
  const hasHiddenQuestion = deliveries.some(
    ({ state, threadId }) => state === 'waiting' && threadId !== question?.conversationId,
  )
  const openPrompt = hasHiddenQuestion ? undefined : question?.prompt
  useMoveOrphanedAnswersToDraft(queueId, question === null ? null : openPrompt, draftKey)
  const sendNow = (id: string) => {
    const formatTitle = trackChatTitle(name)
    const onFailure = (failure: unknown) => tell(t('Couldn’t send'), plainFailure(failure), formatTitle)
    void outgoingMessageManager.queue.sendQueuedNow(id, onSend, onFailure)
  }
  const ambiguousIds = useAmbiguousMemberIds(draftKey, members)
  const [recipientIds, setRecipientIds] = useActiveRecipients(chosenIds, members, ambiguousIds, onChoose)
  // A message that couldn't be sent returns to the text field, possibly in front of text that the user has typed since.
  // Combine the recipients of both.
  const restoreRecipients = useStableCallback((previousIds: readonly string[]) =>
    setRecipientIds([...new Set([...previousIds, ...recipientIds])]),
  )
  // If only mentioned members answer in this room, chips for all members are shown below the text field.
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
          // The user has declined an approval and is about to write what to do instead. Address this message to the
          // member who has asked.
          onWriteInstead={() => askingMember && setRecipientIds([askingMember.id])}
        />
      )}
      {!showsChipsBelow && chips}
      <QueueStrip
        queued={queued}
        waitsForUser={!shouldQueue}
        onSendNow={connected ? sendNow : null}
        onRemove={id => outgoingMessageManager.queue.removeQueued(id)}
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
        uploads={composerUploads(command, projectId || roomId, outgoingMessageManager)}
        mentionCandidates={useMentionCandidates(undefined, members)}
        onMention={({ category, label, value: memberId }, inSentence) => {
          if (category !== 'bot' || !memberId) return null
          const mention = formatMention(label.trim())
          // Select the member, unless the mention is enough. It is enough within a sentence, if no other member has the
          // same name.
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
          outgoingMessageManager.queue.enqueue(queueId, text, attachments, appMention, {
            picked: recipientIds,
            missingMentions: missingMentions(text, members, recipientIds),
          })
        }}
        onStop={onStop}
        stopKey={stopRequestKey('room', roomId)}
      />
      {showsChipsBelow && chips}
    </>
  )
}

const NO_COMMANDS: readonly SlashCommand[] = []

/** Ids of members who share a name that the draft mentions. The text alone doesn't tell which of them is meant. */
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
  /** Called when the user has declined an approval and wants to write what to do instead. */
  onWriteInstead: () => void
}

function MemberQuestion({ inboxKey, question, onWriteInstead }: MemberQuestionProps) {
  const t = useT()
  const { conversationId, prompt } = question
  const card = (
    <QuestionCard
      key={conversationId}
      conversationId={conversationId}
      // Rooms don't count their questions. The request id in `prompt` is enough to give each question a new card.
      prompt={{ ...prompt, displayId: 0 }}
      hostConversationId={inboxKey}
    />
  )
  // A message to the room doesn't answer a question. But after declining an approval, the user can write there what the
  // member should do instead.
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
