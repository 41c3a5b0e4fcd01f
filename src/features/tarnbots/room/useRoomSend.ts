// The way of a message into a room: like any other it waits in the outbox until the computer has it.
import { useLayoutEffect, useRef, useState } from 'react'
import { outgoing, useOutgoing } from '@/features/sessions/outgoing'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { notYetIn, roomConversationId } from '@/tarn/outgoing/roomMessages'
import { addressedText, mentionedMembers } from '@/tarn/tarnbots/mentions'
import type { RoomView } from '@/tarn/tarnbots/rooms'
import type { KnownRoom, RoomReader } from './roomReader'

export interface RoomWords {
  /** Of a message that was queued. */
  id?: string
  text: string
  attachments: readonly Attachment[]
}

/** It is safe when this returns. Rejects when the computer refuses it; it is back in the room's draft then. */
export function sayInRoom(
  { id: roomId, members, entries }: RoomView,
  { id, text, attachments }: RoomWords,
  pickedIds: readonly string[],
): Promise<void> {
  const after = entries.at(-1)?.id
  const picked = [...new Set([...pickedIds, ...mentionedMembers(text, members)])]
  return outgoing.outbox.submitMessage({
    ...(id !== undefined && { id }),
    conversationId: roomConversationId(roomId),
    text: addressedText(text, members, picked),
    attachments,
    ...(picked.length > 0 && { picked }),
    ...(after !== undefined && { after }),
  })
}

const NONE: readonly OutgoingMessage[] = []

/** What the room doesn't show yet. One that has arrived stays until the room was read again. */
export function useOnTheirWay(
  roomId: string,
  { view, refresh }: Pick<RoomReader, 'refresh'> & KnownRoom,
): readonly OutgoingMessage[] {
  const waiting = useOutgoing(roomConversationId(roomId))
  const before = useRef(waiting)
  const [arrived, setArrived] = useState(NONE)
  useLayoutEffect(() => {
    // What was not being sent was taken back.
    const left = before.current.filter(
      ({ id, state }) => state === 'sending' && !waiting.some(each => each.id === id),
    )
    before.current = waiting
    if (left.length === 0) return
    setArrived(now => [...now, ...left])
    void refresh().then(() => setArrived(now => now.filter(message => !left.includes(message))))
  }, [waiting, refresh])
  return notYetIn(view?.entries ?? [], [...arrived, ...waiting])
}
