// The places that stand in the tab bar between the chats and the menu: one list for the phone, whichever computer it
// is paired with.
import { useSyncExternalStore } from 'react'
import { isBuiltPlace } from '@/features/shell/places/builtPlaces'
import type { PlaceId } from '@/features/shell/places/places'
import { store } from '@/platform/store'
import { createListeners } from '@/ui/listeners'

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
  return [...new Set(tabs.filter(isBuiltPlace))].slice(0, MAX_PINNED_TABS)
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

export interface PinnedTabs {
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
    const { tabs } = current
    if (isPinned(tabs, id)) return true
    if (tabsFull(tabs)) return false
    setTabs(pinTab(tabs, id))
    return true
  },
  unpin: id => setTabs(unpinTab(current.tabs, id)),
  move: (id, direction) => setTabs(moveTab(current.tabs, id, direction)),
  reorder: (from, to) => setTabs(reorderTabs(current.tabs, from, to)),
}

const listeners = createListeners()
// Before the first frame: the bar is never painted with other tabs than its own.
let current = recordOf(readSaved())

function readSaved(): PlaceId[] {
  try {
    const saved = store.get(TABS_STORAGE_KEY)
    return normalizeTabs(saved === null ? DEFAULT_TABS : JSON.parse(saved))
  } catch {
    return normalizeTabs(DEFAULT_TABS)
  }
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

export function setTabs(tabs: Tabs): void {
  current = recordOf(normalizeTabs(tabs))
  try {
    store.set(TABS_STORAGE_KEY, JSON.stringify(current.tabs))
  } catch {
    // The choice then holds until the app ends.
  }
  listeners.notify()
}

export function resetTabs(): void {
  setTabs(DEFAULT_TABS)
}

/** The same record until the list changes. */
export const currentTabs = (): PinnedTabs => current

export function useTabs(): PinnedTabs {
  return useSyncExternalStore(listeners.subscribe, currentTabs, currentTabs)
}
