// Whom the next message into each room asks. Leaving a room doesn't forget it; ending the app does.
import { useState } from 'react'

const chosenIdsByRoom = new Map<string, readonly string[]>()

export function useChosenRecipients(
  roomId: string,
): [readonly string[], (memberIds: readonly string[]) => void] {
  const [chosenIds, setChosenIds] = useState(chosenIdsByRoom.get(roomId) ?? [])
  const choose = (memberIds: readonly string[]) => {
    if (memberIds.length > 0) chosenIdsByRoom.set(roomId, memberIds)
    else chosenIdsByRoom.delete(roomId)
    setChosenIds(memberIds)
  }
  return [chosenIds, choose]
}
