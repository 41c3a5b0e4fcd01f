// The composer of an open chat, under the cards that wait for the user: a question, a reached limit, what is queued.
import { QueueStrip } from '@/features/composer/QueueStrip'
import { ComposerSeamsProvider } from '@/features/composer/seams/ComposerSeams'
import { useConnection } from '@/features/connection/useConnection'
import { outgoing, useQuarantinedOutgoing } from '@/features/sessions/outgoing'
import { useSessionErrorNotice } from '@/features/sessions/sessionErrors'
import { useChatMessages } from '@/features/sessions/useChatMessages'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { UsageLimitCard } from '@/features/usage/UsageLimitCard'
import { getLanguage, t } from '@/i18n'
import type { AppMention } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { approvalMessage } from '@/tarn/words/approval'
import { approvalOf } from '../questions/approval'
import { QuestionCard } from '../questions/QuestionCard'
import { type ChatComposerProps, ComposerStack } from './ComposerStack'
import { asImageRequest, spendImageMode } from './imageMode'

interface SessionComposerProps extends ChatComposerProps {
  sessionId: string
  status: ConversationStatus
}

export function SessionComposer({ sessionId, status, ...shared }: SessionComposerProps) {
  const { place, settings } = shared
  const { known, busy, question, usageLimit } = status
  const { command } = useConnection()
  const stop = useInWorkspace(workspace => workspace.stop)
  const { image, setImage } = settings
  const chat = useChatMessages(sessionId, status, text => asImageRequest(text, image))
  const onSend = (text: string, attachments: readonly Attachment[], appMention?: AppMention) =>
    spendImageMode(chat.onSend(text, attachments, appMention), image, setImage)
  const onQueue = (text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
    chat.onQueue(text, attachments, appMention)
    setImage(null)
  }
  const approval = question && approvalOf(question)
  return (
    <ComposerStack
      {...shared}
      way={{
        onSend,
        onQueue,
        busy,
        queues: chat.queues,
        ...(approval
          ? { lockedReason: approvalMessage(getLanguage(), 'chat.composer.placeholder.resolveApproval') }
          : // A chat that is just being started can't be stopped yet.
            known && { onStop: () => stop(sessionId) }),
        sendsOffline: true,
        inboxKey: sessionId,
        uploads: composerUploads(command, sessionId, outgoing),
        notice: useComposerNotice(sessionId, usageLimit !== null),
      }}
    >
      {question && (
        <ComposerSeamsProvider inboxKey={sessionId} focusHint={t('Tell Tarn what to do instead…')}>
          <QuestionCard key={sessionId} conversationId={sessionId} prompt={question} />
        </ComposerSeamsProvider>
      )}
      {usageLimit && (
        <UsageLimitCard
          key={sessionId}
          conversationId={sessionId}
          projectId={place.project.id}
          state={usageLimit}
          onSwitchModel={() => settings.setSheet('model')}
        />
      )}
      <QueueStrip queued={chat.queued} onSendNow={chat.steer} onRemove={chat.removeQueued} />
    </ComposerStack>
  )
}

/** What the user should know before writing on: an error that ended the work, or messages kept for another computer. */
function useComposerNotice(sessionId: string, isLimited: boolean) {
  // A reached limit has a card of its own.
  const error = useSessionErrorNotice(isLimited ? undefined : sessionId)
  const quarantined = useQuarantinedOutgoing()
  if (error || !quarantined) return error
  return {
    text: t('Pending messages were kept for their original computer. They will not send automatically.'),
    dismiss: () => outgoing.outbox.noteQuarantined(),
  }
}
