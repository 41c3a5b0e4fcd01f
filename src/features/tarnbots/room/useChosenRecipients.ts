// The members who were chosen to answer the next message in each room. They stay chosen when the user leaves the room,
// but not when the app is closed.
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
