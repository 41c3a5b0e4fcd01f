// A message that the user has sent to a room, but that the computer doesn't have yet. It can still be canceled.
import { View } from 'react-native'
import {
  OutboxCancel,
  outgoingMessageManager,
  useOutgoingFilesByTurnId,
} from '@/features/sessions/outgoingMessages'
import { UserAttachmentGrid } from '@/features/transcript/cards/UserAttachmentGrid'
import { PendingLine } from '@/features/transcript/rows/PendingLine'
import type { RoomMember } from '@/tarn/adapter/workspaceCatalog'
import type { PendingMessageState } from '@/tarn/conversation/conversationTypes'
import { outboxTurnId } from '@/tarn/outgoing/outboxTurns'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { OwnMessageBubble } from './RoomBubble'

const cancelMessage = (id: string) => outgoingMessageManager.outbox.cancelOutgoing(id)

interface PendingRoomMessageProps {
  message: OutgoingMessage
  pending: PendingMessageState
  members: readonly RoomMember[]
}

export function PendingRoomMessage({ message, pending, members }: PendingRoomMessageProps) {
  const { id, conversationId, text } = message
  const local = useOutgoingFilesByTurnId(conversationId).get(outboxTurnId(id)) ?? message.attachments
  return (
    <OutboxCancel value={cancelMessage}>
      <View style={{ marginTop: 16 }}>
        {local.length > 0 && <UserAttachmentGrid local={local} />}
        <OwnMessageBubble message={{ text, files: [] }} members={members} />
        <PendingLine id={outboxTurnId(id)} state={pending} files={local} />
      </View>
    </OutboxCancel>
  )
}
