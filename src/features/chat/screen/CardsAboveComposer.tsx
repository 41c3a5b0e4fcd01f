// What stands above the composer of an open conversation and waits for the user: a question, a reached limit, what is
// queued. And how that conversation sends.
import type { ComposerProps } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import { useConnection } from '@/features/connection/useConnection'
import { outgoingContent, useChatDraftKey, useQuarantinedOutgoing } from '@/features/sessions/outgoing'
import { useSessionErrorNotice } from '@/features/sessions/sessionErrors'
import { useTrackChatTitle } from '@/features/sessions/trackChatTitle'
import type { ChatMessageControls } from '@/features/sessions/useChatMessageControls'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { UsageLimitCard } from '@/features/usage/UsageLimitCard'
import { getLanguage, t } from '@/i18n'
import { stopRequestKey } from '@/tarn/adapter/pendingStops'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { approvalMessage } from '@/tarn/words/approvalCardTexts'
import { useIsShortWindow, useIsWindowTooShortForTabBar } from '@/ui/windowShape'
import { approvalOf } from '../questions/approval'
import { QuestionCard } from '../questions/QuestionCard'
import { useMoveOrphanedAnswersToDraft } from '../questions/useStoredAnswers'

interface CardsAboveComposerProps {
  conversationId: string
  projectId?: string
  status: ConversationStatus
  chat: ChatMessageControls
  /** Opens the model picker unless given. */
  onSwitchModel?: () => void
}

export function CardsAboveComposer(props: CardsAboveComposerProps) {
  const { conversationId, projectId, status, chat, onSwitchModel } = props
  const { question, usageLimit } = status
  useMoveOrphanedAnswersToDraft(
    conversationId,
    status.known ? question : undefined,
    useChatDraftKey(conversationId),
  )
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
        waitsForUser={chat.isIdle}
        onSendNow={chat.steer}
        onRemove={chat.removeQueued}
      />
    </>
  )
}

/** What waits for the user doesn't fit beside the tab bar. A limit may stand for hours: only a turned phone makes way. */
export function useShouldHideTabBar({ question, usageLimit }: ConversationStatus): boolean {
  const isShort = useIsWindowTooShortForTabBar()
  const isLow = useIsShortWindow()
  return (isShort && question !== null) || (isLow && usageLimit !== null)
}

export function useConversationComposerProps(
  conversationId: string,
  { known, busy, question, usageLimit }: ConversationStatus,
  { onSend, onQueue, queues }: ChatMessageControls,
): Omit<ComposerProps, 'draftKey'> {
  const { command } = useConnection()
  const stop = useWorkspaceSelector(workspace => workspace.stop)
  const notice = useComposerNotice(conversationId, usageLimit !== null)
  const approval = question && approvalOf(question)
  return {
    onSend,
    onQueue,
    busy,
    hasQuestion: Boolean(question),
    queues,
    ...(approval
      ? { lockedReason: approvalMessage(getLanguage(), 'chat.composer.placeholder.resolveApproval') }
      : // A chat that is just being started can't be stopped yet.
        known && { onStop: () => stop(conversationId), stopKey: stopRequestKey('chat', conversationId) }),
    sendsOffline: true,
    trackTitle: useTrackChatTitle(conversationId),
    inboxKey: conversationId,
    uploads: composerUploads(command, conversationId, outgoingContent),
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
    isInfo: true,
    dismiss: () => outgoingContent.outbox.acknowledgeMessagesForOtherComputers(),
  }
}
