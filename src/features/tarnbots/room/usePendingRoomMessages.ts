// The user's messages that haven't arrived in a room yet. Like all messages, they wait in the outbox until the computer
// has them.
import { useLayoutEffect, useRef, useState } from 'react'
import { useOutgoing } from '@/features/sessions/outgoingMessages'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { roomConversationId, unshownRoomMessages } from '@/tarn/outgoing/roomMessages'
import type { TarnbotRoomState, TarnbotRoomStore } from './tarnbotRoomStore'

const NO_MESSAGES: readonly OutgoingMessage[] = []

/**
 * Returns the messages that `view` doesn't contain yet. A delivered message is included until the room has been loaded
 * again.
 */
export function usePendingRoomMessages(
  roomId: string,
  { view, refresh }: Pick<TarnbotRoomStore, 'refresh'> & TarnbotRoomState,
): readonly OutgoingMessage[] {
  const outboxMessages = useOutgoing(roomConversationId(roomId))
  const previousMessages = useRef(outboxMessages)
  const [deliveredMessages, setDeliveredMessages] = useState(NO_MESSAGES)
  useLayoutEffect(() => {
    // A message that was being sent when it left the outbox was delivered. In any other state, it was canceled.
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
