// The user's messages that a room doesn't show yet. Like all messages, they wait in the outbox until the computer has
// them.
import { useLayoutEffect, useRef, useState } from 'react'
import { outgoingMessageManager, useOutgoing } from '@/features/sessions/outgoingMessages'
import type { PendingMessageState } from '@/tarn/conversation/conversationTypes'
import { pendingStateOf } from '@/tarn/outgoing/outboxTurns'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { roomConversationId, unshownRoomMessages } from '@/tarn/outgoing/roomMessages'
import { toComputerTime } from '@/ui/time/computerClock'
import type { TarnbotRoomState, TarnbotRoomStore } from './tarnbotRoomStore'

export interface UnshownRoomMessage {
  readonly message: OutgoingMessage
  /** Null if the computer has the message. */
  readonly pending: PendingMessageState | null
}

const NO_MESSAGES: readonly OutgoingMessage[] = []
const { recalled } = outgoingMessageManager.outbox

/**
 * Returns the messages that `view` doesn't contain yet. A delivered message is included until the room has been loaded
 * again.
 */
export function usePendingRoomMessages(
  roomId: string,
  { view, reloadUntilLoaded }: Pick<TarnbotRoomStore, 'reloadUntilLoaded'> & Pick<TarnbotRoomState, 'view'>,
): readonly UnshownRoomMessage[] {
  const outboxMessages = useOutgoing(roomConversationId(roomId))
  const previousMessages = useRef(outboxMessages)
  const [deliveredMessages, setDeliveredMessages] = useState(NO_MESSAGES)
  useLayoutEffect(() => {
    // A message that was being sent when it left the outbox was delivered, unless the user canceled it.
    const newlyDelivered = previousMessages.current.filter(
      ({ id, state }) =>
        state === 'sending' && !outboxMessages.some(each => each.id === id) && !recalled.find(id),
    )
    previousMessages.current = outboxMessages
    if (newlyDelivered.length === 0) return
    setDeliveredMessages(now => [...now, ...newlyDelivered])
    void reloadUntilLoaded().then(() =>
      setDeliveredMessages(now => now.filter(message => !newlyDelivered.includes(message))),
    )
  }, [outboxMessages, reloadUntilLoaded])
  const unshownMessages = unshownRoomMessages(
    view?.entries ?? [],
    [...deliveredMessages, ...outboxMessages],
    toComputerTime,
  )
  const undeliveredMessages = unshownMessages.filter(message => !deliveredMessages.includes(message))
  return unshownMessages.map(message => ({
    message,
    pending: deliveredMessages.includes(message) ? null : pendingStateOf(undeliveredMessages, message),
  }))
}
