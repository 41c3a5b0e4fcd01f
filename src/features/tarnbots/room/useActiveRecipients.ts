import { useState } from 'react'

/**
 * Returns the ids of the members who should answer the next message, and a function to change them. Omits former
 * members from `chosenIds`. `ambiguousIds` are members who share a mentioned name, for example two called Ann for
 * "@Ann". They are also omitted when the text no longer mentions that name.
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
