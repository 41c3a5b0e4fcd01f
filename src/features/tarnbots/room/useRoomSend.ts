// The messages of a room that are on their way: like any others they wait in the outbox until the computer has them.
import { useLayoutEffect, useRef, useState } from 'react'
import { useOutgoing } from '@/features/sessions/outgoing'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { notYetIn, roomConversationId } from '@/tarn/outgoing/roomMessages'
import type { KnownRoom, RoomReader } from './roomReader'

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
