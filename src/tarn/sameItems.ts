// Lists that are told again and again. What says the same keeps the object that is held, and an unchanged list
// stays the very same one: whoever compares by identity redraws only for real changes.
import { structuralEqual } from './structuralEqual'

export function sameItems<Item extends { id: string }>(held: Item[], fresh: Item[]): Item[] {
  const known = new Map(held.map(item => [item.id, item]))
  return heldList(
    held,
    fresh.map(item => {
      const before = known.get(item.id)
      return before && structuralEqual(before, item) ? before : item
    }),
  )
}

/** The held list when the fresh one has the very same items. Looked through from the end, where lists change. */
export function heldList<List extends readonly unknown[]>(held: List | undefined, fresh: List): List {
  if (!held || held.length !== fresh.length) return fresh
  for (let place = fresh.length - 1; place >= 0; place--) if (held[place] !== fresh[place]) return fresh
  return held
}
