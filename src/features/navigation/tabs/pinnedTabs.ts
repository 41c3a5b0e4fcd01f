// The places that stand in the tab bar between the chats and the menu: one list for the phone, whichever computer it
// is paired with.
import { isPlace, type PlaceId } from '@/features/shell/places/places'
import { keptChoice, useKept } from '@/platform/keptChoice'

export type { TabId } from '@/features/shell/places/places'

export const TABS_STORAGE_KEY = 'tarn.mobile.tabs'
/** The chats and the menu. */
export const FIXED_TAB_COUNT = 2
export const MAX_PINNED_TABS = 2
export const MAX_TAB_SLOTS = FIXED_TAB_COUNT + MAX_PINNED_TABS
export const DEFAULT_TABS: readonly PlaceId[] = ['space', 'computer']

type Tabs = readonly PlaceId[]

/** Whatever was stored: what is no place, and what is one too many, goes. */
export function normalizeTabs(tabs: unknown): PlaceId[] {
  if (!Array.isArray(tabs)) return []
  return [...new Set(tabs.filter(isPlace))].slice(0, MAX_PINNED_TABS)
}

export function pinTab(tabs: Tabs, id: string): PlaceId[] {
  return normalizeTabs([...tabs, id])
}

export function unpinTab(tabs: Tabs, id: string): PlaceId[] {
  return normalizeTabs(tabs.filter(tab => tab !== id))
}

export function reorderTabs(tabs: Tabs, from: number, to: number): PlaceId[] {
  const order = normalizeTabs(tabs)
  const moved = order[from]
  if (!moved || !order[to]) return order
  order.splice(from, 1)
  order.splice(to, 0, moved)
  return order
}

export function moveTab(tabs: Tabs, id: PlaceId, direction: 'left' | 'right'): PlaceId[] {
  const from = normalizeTabs(tabs).indexOf(id)
  return reorderTabs(tabs, from, from + (direction === 'left' ? -1 : 1))
}

export function isPinned(tabs: Tabs, id: string): boolean {
  return tabs.some(tab => tab === id)
}

export function tabsFull(tabs: Tabs): boolean {
  return tabs.length >= MAX_PINNED_TABS
}

export function totalTabSlots(tabs: Tabs): number {
  return Math.min(MAX_TAB_SLOTS, FIXED_TAB_COUNT + normalizeTabs(tabs).length)
}

interface PinnedTabs {
  tabs: Tabs
  full: boolean
  totalSlots: number
  maxSlots: number
  pinned: (id: string) => boolean
  /** False when there is no room. */
  pin: (id: string) => boolean
  unpin: (id: string) => void
  move: (id: PlaceId, direction: 'left' | 'right') => void
  reorder: (from: number, to: number) => void
}

const changes: Pick<PinnedTabs, 'pin' | 'unpin' | 'move' | 'reorder'> = {
  pin(id) {
    const { tabs } = kept.latest()
    if (isPinned(tabs, id)) return true
    if (tabsFull(tabs)) return false
    setTabs(pinTab(tabs, id))
    return true
  },
  unpin: id => setTabs(unpinTab(kept.latest().tabs, id)),
  move: (id, direction) => setTabs(moveTab(kept.latest().tabs, id, direction)),
  reorder: (from, to) => setTabs(reorderTabs(kept.latest().tabs, from, to)),
}

function recordOf(tabs: Tabs): PinnedTabs {
  return {
    tabs,
    full: tabsFull(tabs),
    totalSlots: totalTabSlots(tabs),
    maxSlots: MAX_TAB_SLOTS,
    pinned: id => isPinned(tabs, id),
    ...changes,
  }
}

// The bar is never painted with other tabs than its own: they are read while its first frame is drawn.
const kept = keptChoice(
  TABS_STORAGE_KEY,
  // A text is no list that was damaged, but nothing at all.
  saved => (typeof saved === 'string' ? null : recordOf(normalizeTabs(saved))),
  recordOf(normalizeTabs(DEFAULT_TABS)),
  ({ tabs }) => tabs,
)

export function setTabs(tabs: Tabs): void {
  kept.set(recordOf(normalizeTabs(tabs)))
}

export function resetTabs(): void {
  setTabs(DEFAULT_TABS)
}

/** The same record until the list changes. */
export const currentTabs = kept.get

export const useTabs = (): PinnedTabs => useKept(kept)[0]
