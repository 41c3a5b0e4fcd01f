// The composer of an open chat, under the cards that wait for the user.
import { type ReactElement, useEffect } from 'react'
import { useChatMessages } from '@/features/sessions/useChatMessages'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import type { AppMention } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { markOpen } from '@/ui/perf/openProbe'
import { type ChatComposerProps, ComposerStack } from './ComposerStack'
import { ConversationCards, useConversationWay } from './ConversationCards'
import { asImageRequest, spendImageMode } from './imageMode'

interface SessionComposerProps extends ChatComposerProps {
  sessionId: string
  status: ConversationStatus
  /** What else stands above the field. */
  above?: ReactElement
}

export function SessionComposer({ sessionId, status, above, ...shared }: SessionComposerProps) {
  const { place, settings } = shared
  const { image, setImage } = settings
  const chat = useChatMessages(sessionId, status, text => asImageRequest(text, image))
  const onSend = (text: string, attachments: readonly Attachment[], appMention?: AppMention) =>
    spendImageMode(chat.onSend(text, attachments, appMention), image, setImage)
  const onQueue = (text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
    chat.onQueue(text, attachments, appMention)
    setImage(null)
  }
  const way = useConversationWay(sessionId, status, chat)
  useEffect(() => markOpen('composer-remount'), [])
  return (
    <ComposerStack {...shared} way={{ ...way, onSend, onQueue }}>
      {above}
      <ConversationCards
        conversationId={sessionId}
        projectId={place.project.id}
        status={status}
        chat={chat}
        onSwitchModel={() => settings.setSheet('model')}
      />
    </ComposerStack>
  )
}
