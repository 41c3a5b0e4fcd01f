import { createContext, use, useSyncExternalStore } from 'react'
import type { AppsSnapshot, AppsStore } from './appsStore'

export const AppsContext = createContext<AppsStore | null>(null)

/**
 * Returns the store with its actions. Unlike `useApps`, this hook doesn't rerender the component when the lists change.
 */
export function useAppsStore(): AppsStore {
  const store = use(AppsContext)
  if (!store) throw new Error('useApps needs an AppsProvider')
  return store
}

export function useApps(): AppsSnapshot {
  const { subscribe, snapshot } = useAppsStore()
  return useSyncExternalStore(subscribe, snapshot, snapshot)
}
