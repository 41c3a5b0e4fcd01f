// Lists that are told again and again. What says the same keeps the object that is held, and an unchanged list
// stays the very same one: whoever compares by identity redraws only for real changes.
import { structuralEqual } from './structuralEqual'

export function sameItems<Item extends { id: string }>(currentItems: Item[], newItems: Item[]): Item[] {
  const known = new Map(currentItems.map(item => [item.id, item]))
  return sameList(
    currentItems,
    newItems.map(item => {
      const before = known.get(item.id)
      return before && structuralEqual(before, item) ? before : item
    }),
  )
}

/** The held list when the fresh one has the very same items. Looked through from the end, where lists change. */
export function sameList<List extends readonly unknown[]>(
  currentList: List | undefined,
  newList: List,
): List {
  if (!currentList || currentList.length !== newList.length) return newList
  for (let index = newList.length - 1; index >= 0; index--)
    if (currentList[index] !== newList[index]) return newList
  return currentList
}
