// Carries messages and files into the conversations of the workspace's computer.

import { showOwnCopies } from '@/features/media/ownCopies'
import { t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import type { Courier } from '@/tarn/outgoing/courier'
import { messageIdsIn } from '@/tarn/outgoing/deliveredMessages'
import { tell } from '@/ui/dialogs/dialogQueue'
import type { ConversationOperations } from './useWorkspace'
import type { WorkspaceCore } from './workspaceCore'

type Sending = Pick<ConversationOperations, 'sendMessage' | 'startSession'>

export function courierOf(core: WorkspaceCore, { sendMessage, startSession }: Sending): Courier {
  const { connection, conversations, outgoing } = core
  return {
    isOnline: () => connection.value().connected,
    onChange(listener) {
      const stops = [connection.subscribe(listener), conversations.subscribe(listener)]
      return () => {
        for (const stop of stops) stop()
      }
    },
    uploadWay: conversationId => composerUploads(connection.value().command, conversationId, outgoing),
    cancelUpload: ({ id }) => core.command('attachment.cancel', { attachmentId: id }),
    send({ id, conversationId, text, attachments, appMention, start, steer }, retry, mayLeave) {
      showOwnCopies(connection.value().deviceKey, attachments, outgoing.files)
      const options = { messageId: id, ...(appMention && { appMention }), ...(retry && { retry }) }
      if (!start) {
        const joined = { ...options, ...(steer && { dispatchMode: 'steer' as const }) }
        return sendMessage(conversationId, text, attachments, joined, mayLeave)
      }
      const chat = { ...start.choice, ...options, threadId: conversationId }
      return startSession(start.projectId ?? '', text, chat, attachments, mayLeave)
    },
    hasArrived: ({ id, conversationId }) =>
      messageIdsIn(conversations.get(conversationId).turns ?? []).has(id),
    chats() {
      const { connected, catalogIsCurrent, catalog } = connection.value()
      return connected && catalogIsCurrent ? catalog.sessions : null
    },
    isThere: conversationId => core.command('conversation.isThere', { conversationId }),
    onRefused: failure => tell(t('Couldn’t send'), plainFailure(failure)),
  }
}
