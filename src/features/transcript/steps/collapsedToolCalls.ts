// Whether the tool calls of finished work share a line, which leads to them, or have a line each.
import { useSyncExternalStore } from 'react'
import { store } from '@/platform/store'
import { createListeners } from '@/ui/listeners'

const KEY = 'toolCalls.collapsed'
const listeners = createListeners()
let collapsed: boolean | undefined

function readCollapsed(): boolean {
  if (collapsed === undefined) {
    try {
      collapsed = store.get(KEY) !== 'false'
    } catch {
      collapsed = true
    }
  }
  return collapsed
}

export function setCollapsedToolCalls(next: boolean): void {
  collapsed = next
  try {
    store.set(KEY, String(next))
  } catch {
    // The choice then holds until the app ends.
  }
  listeners.notify()
}

export function useCollapsedToolCalls() {
  return [
    useSyncExternalStore(listeners.subscribe, readCollapsed, readCollapsed),
    setCollapsedToolCalls,
  ] as const
}
