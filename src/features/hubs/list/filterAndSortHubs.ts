// Filters and sorts the list of hubs, which are projects whose coordinator directs other agents.
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import type { Hub } from '@/tarn/hubs/hubProjects'

export type HubFilter = 'all' | 'pinned' | 'archived'

interface HubListFilters {
  filter: HubFilter
  query: string
  isPinned: (hubId: string) => boolean
}

/**
 * Pinned hubs come first, then the most recently changed ones. Archived hubs are included only with the filter
 * "archived".
 */
export function filterAndSortHubs(hubs: readonly Hub[], { filter, query, isPinned }: HubListFilters): Hub[] {
  const normalizedQuery = normalizeForSearch(query.trim())
  const collator = new Intl.Collator()
  return hubs
    .filter(
      ({ id, name, archivedAt }) =>
        (filter === 'archived') === Boolean(archivedAt) &&
        (filter !== 'pinned' || isPinned(id)) &&
        normalizeForSearch(name).includes(normalizedQuery),
    )
    .sort(
      (a, b) =>
        Number(isPinned(b.id)) - Number(isPinned(a.id)) ||
        b.updatedAt - a.updatedAt ||
        collator.compare(a.name, b.name),
    )
}
