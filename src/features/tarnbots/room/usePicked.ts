import { useState } from 'react'

/**
 * Whom the next message asks, of all who were `chosen` and are still members. `doubtful` are those whom its text names
 * with a name that isn't theirs alone: of them, somebody is asked for as long as that name stands there.
 */
export function usePicked(
  chosen: readonly string[],
  members: readonly { id: string }[],
  doubtful: readonly string[],
  onChoose: (memberIds: string[]) => void,
): [picked: readonly string[], pick: (memberIds: string[]) => void] {
  const [named, setNamed] = useState(doubtful)
  if (doubtful.some(id => !named.includes(id))) setNamed([...new Set([...named, ...doubtful])])
  const pick = (memberIds: string[]) => {
    setNamed(doubtful)
    onChoose(memberIds)
  }
  const present = chosen.filter(id => members.some(member => member.id === id))
  return [present.filter(id => !named.includes(id) || doubtful.includes(id)), pick]
}
