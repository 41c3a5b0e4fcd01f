// What the user said in a room and the computer doesn't have yet. It can still be taken back.
import { View } from 'react-native'
import { OutboxCancel, outgoing, useOutgoingFiles } from '@/features/sessions/outgoing'
import { UserAttachmentGrid } from '@/features/transcript/cards/UserAttachmentGrid'
import { PendingLine } from '@/features/transcript/rows/PendingLine'
import type { RoomMember } from '@/tarn/adapter/records'
import type { Pending } from '@/tarn/conversation/types'
import { outboxTurnId } from '@/tarn/outgoing/deliveredMessages'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { OwnBubble } from './RoomBubble'

/**
 * Defined outside the component, so the context value stays the same function across renders.
 */
const cancel = (id: string) => outgoing.outbox.cancelOutgoing(id)

interface BubbleOnItsWayProps {
  message: OutgoingMessage
  pending: Pending
  members: readonly RoomMember[]
}

/**
 * Puts the attachments, the text and the pending line under one OutboxCancel, which hands `cancel`
 * to what is inside. The bubble gets no files, because the grid above it already shows them.
 */
export function BubbleOnItsWay({ message, pending, members }: BubbleOnItsWayProps) {
  const { id, conversationId, text } = message
  // Files are looked up by the outbox turn id, not the message id. Only a missing entry falls back
  // to the message's own attachments; an empty list counts as found.
  const local = useOutgoingFiles(conversationId).get(outboxTurnId(id)) ?? message.attachments
  return (
    <OutboxCancel value={cancel}>
      <View style={{ marginTop: 16 }}>
        {local.length > 0 && <UserAttachmentGrid local={local} />}
        <OwnBubble entry={{ text, files: [] }} members={members} />
        <PendingLine id={outboxTurnId(id)} state={pending} files={local} />
      </View>
    </OutboxCancel>
  )
}
