// The cards above the composer of an open conversation: a question, a reached usage limit, and queued messages. Also
// provides the props with which this conversation's composer sends messages.

import { ComposerSeamsProvider } from '@/features/composer/api/ComposerSeamsProvider'
import type { ComposerProps } from '@/features/composer/Composer'
import { QueueStrip } from '@/features/composer/QueueStrip'
import { useConnection } from '@/features/connection/useConnection'
import { useTrackChatTitle } from '@/features/sessions/chatDialogTitles'
import {
  outgoingMessageManager,
  useChatDraftKey,
  useQuarantinedOutgoing,
} from '@/features/sessions/outgoingMessages'
import { useSessionErrorNotice } from '@/features/sessions/sessionErrorNotices'
import type { ChatSendActions } from '@/features/sessions/useChatSendActions'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { UsageLimitCard } from '@/features/usage/UsageLimitCard'
import { getLanguage, t } from '@/i18n'
import { stopRequestKey } from '@/tarn/adapter/pendingStops'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { approvalMessage } from '@/tarn/words/approvalCardTexts'
import { useIsShortWindow, useIsWindowTooShortForTabBar } from '@/ui/windowShape'
import { approvalOf } from '../questions/approvalRequest'
import { QuestionCard } from '../questions/QuestionCard'
import { useMoveOrphanedAnswersToDraft } from '../questions/useStoredQuestionAnswers'

interface CardsAboveComposerProps {
  conversationId: string
  projectId?: string
  status: ConversationStatus
  sendActions: ChatSendActions
  /** Default: opens the model picker. */
  onSwitchModel?: () => void
}

export function CardsAboveComposer(props: CardsAboveComposerProps) {
  const { conversationId, projectId, status, sendActions, onSwitchModel } = props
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
        queued={sendActions.queued}
        waitsForUser={sendActions.isIdle}
        onSendNow={sendActions.steer}
        onRemove={sendActions.removeQueued}
      />
    </>
  )
}

/**
 * Returns whether the cards need the space of the tab bar. A usage limit can last for hours, so its card hides the tab
 * bar only in landscape.
 */
export function useShouldHideTabBar({ question, usageLimit }: ConversationStatus): boolean {
  const isTooShortForTabBar = useIsWindowTooShortForTabBar()
  const isShortWindow = useIsShortWindow()
  return (isTooShortForTabBar && question !== null) || (isShortWindow && usageLimit !== null)
}

export function useConversationComposerProps(
  conversationId: string,
  { known, busy, question, usageLimit }: ConversationStatus,
  { onSend, onQueue, queues }: ChatSendActions,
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
    uploads: composerUploads(command, conversationId, outgoingMessageManager),
    notice,
  }
}

/** A notice that the user should read before writing: an error, or messages that are waiting for another computer. */
function useComposerNotice(conversationId: string, isLimited: boolean) {
  // Don't show the error of a reached usage limit here, because the limit has its own card.
  const error = useSessionErrorNotice(isLimited ? undefined : conversationId)
  const quarantined = useQuarantinedOutgoing()
  if (error || !quarantined) return error
  return {
    text: t('Pending messages were kept for their original computer. They will not send automatically.'),
    isInfo: true,
    dismiss: () => outgoingMessageManager.outbox.dismissMessagesForOtherComputers(),
  }
}
