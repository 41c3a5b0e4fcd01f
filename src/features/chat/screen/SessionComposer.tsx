// The composer of an open chat, with the chat's cards above it: a question, a reached usage limit, and queued messages.
import { type ReactElement, useEffect } from 'react'
import { useChatSendActions } from '@/features/sessions/useChatSendActions'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import type { AppMention } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { markOpen } from '@/ui/perf/chatOpenTimingProbe'
import { BaseChatComposer, type ChatComposerProps } from './BaseChatComposer'
import { CardsAboveComposer, useConversationComposerProps } from './CardsAboveComposer'
import { clearImageModeOnSend, formatImageGenerationPrompt } from './imageGenerationMode'

interface SessionComposerProps extends ChatComposerProps {
  sessionId: string
  status: ConversationStatus
  /** Additional content above the text field. */
  aboveComposer?: ReactElement
}

export function SessionComposer({ sessionId, status, aboveComposer, ...shared }: SessionComposerProps) {
  const { projectAndChat, settings } = shared
  const { image, setImage } = settings
  // The formatter closes over the image mode of this render, so the text of a message is turned
  // into an image prompt according to the mode the composer was showing.
  const sendActions = useChatSendActions(sessionId, status, text => formatImageGenerationPrompt(text, image))
  // Hands the result of the send on without waiting for it, together with the mode that was in
  // force, and returns what `clearImageModeOnSend` gives, so that the composer can follow the
  // outcome.
  const onSend = (text: string, attachments: readonly Attachment[], appMention?: AppMention) =>
    clearImageModeOnSend(sendActions.onSend(text, attachments, appMention), image, setImage)
  // Unlike `onSend`, this ends the image mode at once, without looking at what becomes of the
  // queued message. The next message is then an ordinary one unless the user turns the mode on
  // again.
  const onQueue = (text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
    sendActions.onQueue(text, attachments, appMention)
    setImage(null)
  }
  const composerProps = useConversationComposerProps(sessionId, status, sendActions)
  // For measuring how fast chats open. Does nothing in released builds.
  useEffect(() => markOpen('composer-remount'), [])
  // `onSend` and `onQueue` must come after the spread. Otherwise versions from `composerProps`
  // could replace them, and the image mode would outlast the message it was meant for.
  return (
    <BaseChatComposer {...shared} composerProps={{ ...composerProps, onSend, onQueue }}>
      {aboveComposer}
      <CardsAboveComposer
        conversationId={sessionId}
        projectId={projectAndChat.project.id}
        status={status}
        sendActions={sendActions}
        onSwitchModel={() => settings.setSheet('model')}
      />
    </BaseChatComposer>
  )
}
