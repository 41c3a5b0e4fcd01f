// A message that the user has sent to a room, but that the room doesn't show yet. Until the computer has the message,
// it can still be canceled.
import { View } from 'react-native'
import {
  OutboxCancel,
  outgoingMessageManager,
  useOutgoingFilesByTurnId,
} from '@/features/sessions/outgoingMessages'
import { UserAttachmentGrid } from '@/features/transcript/cards/UserAttachmentGrid'
import { PendingLine } from '@/features/transcript/rows/PendingLine'
import type { RoomMember } from '@/tarn/adapter/workspaceCatalog'
import { outboxTurnId } from '@/tarn/outgoing/outboxTurns'
import { OwnMessageBubble } from './RoomBubble'
import type { UnshownRoomMessage } from './usePendingRoomMessages'

const cancelMessage = (id: string) => outgoingMessageManager.outbox.cancelOutgoing(id)

interface PendingRoomMessageProps extends UnshownRoomMessage {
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
        {pending && <PendingLine id={outboxTurnId(id)} state={pending} files={local} />}
      </View>
    </OutboxCancel>
  )
}
