// Filters a list while the user types, best first.
import { asSearched } from '@/i18n/asSearched'

/** The start of the name counts most, then any part of it, then the description. Ties keep their order. */
export function ranked<Item>(
  items: readonly Item[],
  query: string,
  textsOf: (item: Item) => readonly [name: string, description: string],
): readonly Item[] {
  const words = asSearched(query.trim())
  if (!words) return items
  const ranks: [Item[], Item[], Item[]] = [[], [], []]
  for (const item of items) {
    const [name, description] = textsOf(item).map(asSearched) as [string, string]
    if (name.startsWith(words)) ranks[0].push(item)
    else if (name.includes(words)) ranks[1].push(item)
    else if (description.includes(words)) ranks[2].push(item)
  }
  return ranks.flat()
}
