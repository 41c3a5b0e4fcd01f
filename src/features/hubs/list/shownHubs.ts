// Which hubs the list shows, and in which order.
import { asSearched } from '@/i18n/asSearched'
import type { Hub } from '@/tarn/hubs/hubs'

export type HubFilter = 'all' | 'pinned' | 'archived'

interface HubView {
  filter: HubFilter
  query: string
  isPinned: (hubId: string) => boolean
}

/** Pinned ones first, then what went on last. An archived one stands only among the archived. */
export function shownHubs(hubs: readonly Hub[], { filter, query, isPinned }: HubView): Hub[] {
  const wanted = asSearched(query.trim())
  const names = new Intl.Collator()
  return hubs
    .filter(
      ({ id, name, archivedAt }) =>
        (filter === 'archived') === Boolean(archivedAt) &&
        (filter !== 'pinned' || isPinned(id)) &&
        asSearched(name).includes(wanted),
    )
    .sort(
      (a, b) =>
        Number(isPinned(b.id)) - Number(isPinned(a.id)) ||
        b.updatedAt - a.updatedAt ||
        names.compare(a.name, b.name),
    )
}
