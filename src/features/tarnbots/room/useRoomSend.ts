// The way of a message into a room. One that is sent again after a failure is the same message to the computer.
import { useRef } from 'react'
import { makeCommandId } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { outgoing } from '@/features/sessions/outgoing'
import { type Attachment, toWire } from '@/tarn/outgoing/attachments'
import { readable } from '@/tarn/outgoing/keptFiles'
import { addressedText } from '@/tarn/tarnbots/mentions'
import { roomErrorCode } from '@/tarn/tarnbots/roomErrors'
import type { RoomView } from '@/tarn/tarnbots/rooms'
import { tarnbotErrorText } from '../texts'

export function useRoomSend(picked: readonly string[]) {
  const { command } = useConnection()
  const attempt = useRef<{ signature: string; commandId: string } | null>(null)
  return async ({ id: roomId, members }: RoomView, text: string, attachments: readonly Attachment[]) => {
    const signature = JSON.stringify([roomId, text, picked, attachments.map(({ id }) => id)])
    if (attempt.current?.signature !== signature) attempt.current = { signature, commandId: makeCommandId() }
    const files = await Promise.all(attachments.map(each => readable(outgoing.files, each)))
    const message = {
      roomId,
      text: addressedText(text, members, picked),
      picked: [...picked],
      attachments: toWire(files),
    }
    try {
      await command('tarnbot.room.send', message, attempt.current.commandId)
    } catch (failure) {
      // A refusal in the computer's own code; what became of the link must stay recognisable.
      throw roomErrorCode(failure) ? new Error(tarnbotErrorText(failure)) : failure
    }
    attempt.current = null
  }
}
