// The main pages that are pinned to the tab bar, between the chat tab and the menu. There is one list per phone,
// whichever computer it is paired with.
import { type DestinationId, isDestinationId } from '@/features/shell/places/navigationDestinations'
import { storedPreference, usePreference } from '@/platform/storedPreference'

export type { TabId } from '@/features/shell/places/navigationDestinations'

export const TABS_STORAGE_KEY = 'tarn.mobile.tabs'
/** Number of tabs that are always there: the chat tab and the menu. */
export const FIXED_TAB_COUNT = 2
export const MAX_PINNED_TABS = 2
export const MAX_TAB_SLOTS = FIXED_TAB_COUNT + MAX_PINNED_TABS
export const DEFAULT_TABS: readonly DestinationId[] = ['space', 'computer']

type Tabs = readonly DestinationId[]

/** Accepts any stored value. Drops unknown places, duplicates and surplus tabs. */
export function normalizeTabs(storedValue: unknown): DestinationId[] {
  if (!Array.isArray(storedValue)) return []
  return [...new Set(storedValue.filter(isDestinationId))].slice(0, MAX_PINNED_TABS)
}

export function pinTab(pinnedPlaceIds: Tabs, placeId: string): DestinationId[] {
  return normalizeTabs([...pinnedPlaceIds, placeId])
}

export function unpinTab(pinnedPlaceIds: Tabs, placeId: string): DestinationId[] {
  return normalizeTabs(pinnedPlaceIds.filter(tab => tab !== placeId))
}

export function reorderTabs(pinnedPlaceIds: Tabs, fromIndex: number, toIndex: number): DestinationId[] {
  const order = normalizeTabs(pinnedPlaceIds)
  const moved = order[fromIndex]
  if (!moved || !order[toIndex]) return order
  order.splice(fromIndex, 1)
  order.splice(toIndex, 0, moved)
  return order
}

export function moveTab(
  pinnedPlaceIds: Tabs,
  placeId: DestinationId,
  direction: 'left' | 'right',
): DestinationId[] {
  const from = normalizeTabs(pinnedPlaceIds).indexOf(placeId)
  return reorderTabs(pinnedPlaceIds, from, from + (direction === 'left' ? -1 : 1))
}

export function isPinned(pinnedPlaceIds: Tabs, placeId: string): boolean {
  return pinnedPlaceIds.some(tab => tab === placeId)
}

export function tabsFull(pinnedPlaceIds: Tabs): boolean {
  return pinnedPlaceIds.length >= MAX_PINNED_TABS
}

export function totalTabSlots(pinnedPlaceIds: Tabs): number {
  return Math.min(MAX_TAB_SLOTS, FIXED_TAB_COUNT + normalizeTabs(pinnedPlaceIds).length)
}

interface PinnedTabs {
  tabs: Tabs
  full: boolean
  totalSlots: number
  maxSlots: number
  pinned: (id: string) => boolean
  /** Returns false if there is no free slot. */
  pin: (id: string) => boolean
  unpin: (id: string) => void
  move: (id: DestinationId, direction: 'left' | 'right') => void
  reorder: (from: number, to: number) => void
}

const tabActions: Pick<PinnedTabs, 'pin' | 'unpin' | 'move' | 'reorder'> = {
  pin(id) {
    const { tabs } = storedPinnedTabs.readLatest()
    if (isPinned(tabs, id)) return true
    if (tabsFull(tabs)) return false
    setTabs(pinTab(tabs, id))
    return true
  },
  unpin: id => setTabs(unpinTab(storedPinnedTabs.readLatest().tabs, id)),
  move: (id, direction) => setTabs(moveTab(storedPinnedTabs.readLatest().tabs, id, direction)),
  reorder: (from, to) => setTabs(reorderTabs(storedPinnedTabs.readLatest().tabs, from, to)),
}

function createPinnedTabs(tabs: Tabs): PinnedTabs {
  return {
    tabs,
    full: tabsFull(tabs),
    totalSlots: totalTabSlots(tabs),
    maxSlots: MAX_TAB_SLOTS,
    pinned: id => isPinned(tabs, id),
    ...tabActions,
  }
}

// Read synchronously, so that the tab bar is never painted with the wrong tabs.
const storedPinnedTabs = storedPreference(
  TABS_STORAGE_KEY,
  // A stored text that isn't valid JSON arrives here as a string. Use the default tabs then.
  saved => (typeof saved === 'string' ? null : createPinnedTabs(normalizeTabs(saved))),
  createPinnedTabs(normalizeTabs(DEFAULT_TABS)),
  ({ tabs }) => tabs,
)

export function setTabs(pinnedPlaceIds: Tabs): void {
  storedPinnedTabs.set(createPinnedTabs(normalizeTabs(pinnedPlaceIds)))
}

export function resetTabs(): void {
  setTabs(DEFAULT_TABS)
}

/** Returns the same object until the list changes. */
export const getPinnedTabs = storedPinnedTabs.get

export const useTabs = (): PinnedTabs => usePreference(storedPinnedTabs)[0]
