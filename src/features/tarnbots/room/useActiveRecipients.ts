import { useState } from 'react'

/**
 * Whom the next message asks, of all who were `chosenIds` and are still members. `ambiguousIds` are those whom its text names
 * with a name that isn't theirs alone: of them, somebody is asked for as long as that name stands there.
 */
export function useActiveRecipients(
  chosenIds: readonly string[],
  members: readonly { id: string }[],
  ambiguousIds: readonly string[],
  onChoose: (memberIds: string[]) => void,
): [picked: readonly string[], pick: (memberIds: string[]) => void] {
  const [everAmbiguousIds, setEverAmbiguousIds] = useState(ambiguousIds)
  if (ambiguousIds.some(id => !everAmbiguousIds.includes(id)))
    setEverAmbiguousIds([...new Set([...everAmbiguousIds, ...ambiguousIds])])
  const pick = (memberIds: string[]) => {
    setEverAmbiguousIds(ambiguousIds)
    onChoose(memberIds)
  }
  const presentIds = chosenIds.filter(id => members.some(member => member.id === id))
  return [presentIds.filter(id => !everAmbiguousIds.includes(id) || ambiguousIds.includes(id)), pick]
}
