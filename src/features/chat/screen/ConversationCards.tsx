// What stands above the composer of an open conversation and waits for the user: a question, a reached limit, what is
// queued. And how that conversation sends.
import type { ComposerProps } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import { useConnection } from '@/features/connection/useConnection'
import { useAboutChat } from '@/features/sessions/aboutChat'
import { outgoing, useDraftKey, useQuarantinedOutgoing } from '@/features/sessions/outgoing'
import { useSessionErrorNotice } from '@/features/sessions/sessionErrors'
import type { ChatMessages } from '@/features/sessions/useChatMessages'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { UsageLimitCard } from '@/features/usage/UsageLimitCard'
import { getLanguage, t } from '@/i18n'
import { stopKey } from '@/tarn/adapter/stops'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { approvalMessage } from '@/tarn/words/approval'
import { useIsLow, useIsShort } from '@/ui/windowShape'
import { approvalOf } from '../questions/approval'
import { useAnswersToNobody } from '../questions/keptAnswers'
import { QuestionCard } from '../questions/QuestionCard'

interface ConversationCardsProps {
  conversationId: string
  projectId?: string
  status: ConversationStatus
  chat: ChatMessages
  /** Opens the model picker unless given. */
  onSwitchModel?: () => void
}

export function ConversationCards(props: ConversationCardsProps) {
  const { conversationId, projectId, status, chat, onSwitchModel } = props
  const { question, usageLimit } = status
  useAnswersToNobody(conversationId, status.known ? question : undefined, useDraftKey(conversationId))
  return (
    <>
      {question && (
        <ComposerSeamsProvider inboxKey={conversationId} focusHint={t('Tell Tarn what to do instead…')}>
          <QuestionCard key={conversationId} conversationId={conversationId} prompt={question} />
        </ComposerSeamsProvider>
      )}
      {usageLimit && (
        <UsageLimitCard
          key={conversationId}
          conversationId={conversationId}
          projectId={projectId}
          state={usageLimit}
          onSwitchModel={onSwitchModel}
        />
      )}
      <QueueStrip
        queued={chat.queued}
        rests={chat.rests}
        onSendNow={chat.steer}
        onRemove={chat.removeQueued}
      />
    </>
  )
}

/** What waits for the user doesn't fit beside the tab bar. A limit may stand for hours: only a turned phone makes way. */
export function useNeedsRoom({ question, usageLimit }: ConversationStatus): boolean {
  const isShort = useIsShort()
  const isLow = useIsLow()
  return (isShort && question !== null) || (isLow && usageLimit !== null)
}

export function useConversationWay(
  conversationId: string,
  { known, busy, question, usageLimit }: ConversationStatus,
  { onSend, onQueue, queues }: ChatMessages,
): Omit<ComposerProps, 'draftKey'> {
  const { command } = useConnection()
  const stop = useInWorkspace(workspace => workspace.stop)
  const notice = useComposerNotice(conversationId, usageLimit !== null)
  const approval = question && approvalOf(question)
  return {
    onSend,
    onQueue,
    busy,
    asked: Boolean(question),
    queues,
    ...(approval
      ? { lockedReason: approvalMessage(getLanguage(), 'chat.composer.placeholder.resolveApproval') }
      : // A chat that is just being started can't be stopped yet.
        known && { onStop: () => stop(conversationId), stopKey: stopKey('chat', conversationId) }),
    sendsOffline: true,
    aboutChat: useAboutChat(conversationId),
    inboxKey: conversationId,
    uploads: composerUploads(command, conversationId, outgoing),
    notice,
  }
}

/** What the user should know before writing on: an error that ended the work, or messages kept for another computer. */
function useComposerNotice(conversationId: string, isLimited: boolean) {
  // A reached limit has a card of its own.
  const error = useSessionErrorNotice(isLimited ? undefined : conversationId)
  const quarantined = useQuarantinedOutgoing()
  if (error || !quarantined) return error
  return {
    text: t('Pending messages were kept for their original computer. They will not send automatically.'),
    isNews: true,
    dismiss: () => outgoing.outbox.noteQuarantined(),
  }
}
