// The messages of a room that are on their way: like any others they wait in the outbox until the computer has them.
import { useLayoutEffect, useRef, useState } from 'react'
import { useOutgoing } from '@/features/sessions/outgoing'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { roomConversationId, unshownRoomMessages } from '@/tarn/outgoing/roomMessages'
import type { RoomViewState, RoomViewStore } from './roomViewStore'

const NO_MESSAGES: readonly OutgoingMessage[] = []

/** What the room doesn't show yet. One that has arrived stays until the room was read again. */
export function usePendingRoomMessages(
  roomId: string,
  { view, refresh }: Pick<RoomViewStore, 'refresh'> & RoomViewState,
): readonly OutgoingMessage[] {
  const outboxMessages = useOutgoing(roomConversationId(roomId))
  const previousMessages = useRef(outboxMessages)
  const [deliveredMessages, setDeliveredMessages] = useState(NO_MESSAGES)
  useLayoutEffect(() => {
    // What was not being sent was taken back.
    const newlyDelivered = previousMessages.current.filter(
      ({ id, state }) => state === 'sending' && !outboxMessages.some(each => each.id === id),
    )
    previousMessages.current = outboxMessages
    if (newlyDelivered.length === 0) return
    setDeliveredMessages(now => [...now, ...newlyDelivered])
    void refresh().then(() =>
      setDeliveredMessages(now => now.filter(message => !newlyDelivered.includes(message))),
    )
  }, [outboxMessages, refresh])
  return unshownRoomMessages(view?.entries ?? [], [...deliveredMessages, ...outboxMessages])
}
