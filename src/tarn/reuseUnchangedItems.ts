// When a list is received again, these functions keep the previous object of each item that hasn't changed. Code that
// compares by identity then redraws only real changes.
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

/**
 * Returns the current list if the new one has exactly the same items. Compares from the end, where lists usually
 * change.
 */
export function sameList<List extends readonly unknown[]>(
  currentList: List | undefined,
  newList: List,
): List {
  if (!currentList || currentList.length !== newList.length) return newList
  for (let index = newList.length - 1; index >= 0; index--)
    if (currentList[index] !== newList[index]) return newList
  return currentList
}
