// Filters a list while the user types, with the best matches first.
import { normalizeForSearch } from '@/i18n/normalizeForSearch'

/**
 * Names that start with the query come first, then other matches in names, then matches in descriptions. Items of the
 * same rank keep their order.
 */
export function rankMatches<Item>(
  items: readonly Item[],
  query: string,
  textsOf: (item: Item) => readonly [name: string, description: string],
): readonly Item[] {
  const normalizedQuery = normalizeForSearch(query.trim())
  if (!normalizedQuery) return items
  const ranks: [Item[], Item[], Item[]] = [[], [], []]
  for (const item of items) {
    const [name, description] = textsOf(item).map(normalizeForSearch) as [string, string]
    if (name.startsWith(normalizedQuery)) ranks[0].push(item)
    else if (name.includes(normalizedQuery)) ranks[1].push(item)
    else if (description.includes(normalizedQuery)) ranks[2].push(item)
  }
  return ranks.flat()
}
