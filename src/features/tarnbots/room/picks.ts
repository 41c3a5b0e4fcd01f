// Whom the next message into each room asks. Leaving a room doesn't forget it; ending the app does.
import { useState } from 'react'

const picksByRoom = new Map<string, readonly string[]>()

export function usePicks(roomId: string): [readonly string[], (memberIds: readonly string[]) => void] {
  const [picked, setPicked] = useState(picksByRoom.get(roomId) ?? [])
  const pick = (memberIds: readonly string[]) => {
    if (memberIds.length > 0) picksByRoom.set(roomId, memberIds)
    else picksByRoom.delete(roomId)
    setPicked(memberIds)
  }
  return [picked, pick]
}
