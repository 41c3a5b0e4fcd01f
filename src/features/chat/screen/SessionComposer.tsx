// The composer of an open chat, under the cards that wait for the user: a question, a reached limit, what is queued.
import { QueueStrip } from '@/features/composer/QueueStrip'
import { useConnection } from '@/features/connection/useConnection'
import { outgoing, useQuarantinedOutgoing } from '@/features/sessions/outgoing'
import { useSessionErrorNotice } from '@/features/sessions/sessionErrors'
import { useChatMessages } from '@/features/sessions/useChatMessages'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { UsageLimitCard } from '@/features/usage/UsageLimitCard'
import { t } from '@/i18n'
import type { AppMention } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { useStableCallback } from '@/ui/useStableCallback'
import { type ChatComposerProps, ComposerStack } from './ComposerStack'
import { asImageRequest } from './imageMode'
import { useScopedState } from './scopedState'

interface SessionComposerProps extends ChatComposerProps {
  sessionId: string
  status: ConversationStatus
}

export function SessionComposer({ sessionId, status, ...shared }: SessionComposerProps) {
  const { place, settings } = shared
  const { busy, usageLimit } = status
  const { command, connected } = useConnection()
  const stop = useInWorkspace(workspace => workspace.stop)
  const { image, setImage } = settings
  const chat = useChatMessages(sessionId, busy, text => asImageRequest(text, image))
  const onSend = useStableCallback(
    async (text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
      await chat.onSend(text, attachments, appMention)
      setImage(null)
    },
  )
  const onQueue = useStableCallback(
    (text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
      chat.onQueue(text, attachments, appMention)
      setImage(null)
    },
  )
  return (
    <ComposerStack
      {...shared}
      way={{
        onSend,
        onQueue,
        busy,
        queues: chat.queues,
        onStop: () => stop(sessionId),
        sendsOffline: true,
        inboxKey: sessionId,
        uploads: composerUploads(command, sessionId, outgoing),
        notice: useComposerNotice(sessionId),
      }}
    >
      {usageLimit && (
        <UsageLimitCard
          key={sessionId}
          conversationId={sessionId}
          projectId={place.project.id}
          state={usageLimit}
          onSwitchModel={() => settings.setSheet('model')}
        />
      )}
      <QueueStrip
        queued={chat.queued}
        canSendNow={connected}
        onSendNow={chat.steer}
        onRemove={chat.removeQueued}
      />
    </ComposerStack>
  )
}

/** What the user should know before writing on: an error that ended the work, or messages kept for another computer. */
function useComposerNotice(sessionId: string) {
  const error = useSessionErrorNotice(sessionId)
  const quarantined = useQuarantinedOutgoing()
  const [seen, setSeen] = useScopedState(sessionId, false)
  if (error || !quarantined || seen) return error
  return {
    text: t('Pending messages were kept for their original computer. They will not send automatically.'),
    dismiss: () => setSeen(true),
  }
}
