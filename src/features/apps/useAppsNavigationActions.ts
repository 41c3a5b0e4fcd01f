// Navigation between the apps screens. Passes on the project, and the chat from which the user came.
import { useRouter } from 'expo-router'
import { useMemo } from 'react'
import { useRouteParams } from '@/ui/navigation/useRouteParams'

/**
 * Builds the moves between the apps screens on top of the router. The hook reads `fromChat` and
 * `projectId` from the current route and merges them into the params of each move, so the next
 * screen can read them in the same way. The actions keep their identity until the router or one of
 * the two params changes.
 */
interface AppsNavigationActions {
  openItem(id: string): void
  /** Replaces the current screen. */
  replaceWithItem(id: string): void
  openAddConnector(): void
  openAddMarketplace(): void
}

export function useAppsNavigationActions() {
  const router = useRouter()
  const { fromChat, projectId } = useRouteParams<{ fromChat?: string; projectId?: string }>()
  return useMemo((): AppsNavigationActions => {
    // A missing or empty value adds no key: with only `projectId` set to "p1", the result is `{
    // projectId: 'p1' }`.
    const sharedParams = { ...(fromChat && { fromChat }), ...(projectId && { projectId }) }
    return {
      openItem: id => router.push({ pathname: '/apps/item', params: { id, ...sharedParams } }),
      replaceWithItem: id => router.replace({ pathname: '/apps/item', params: { id, ...sharedParams } }),
      openAddConnector: () => router.push({ pathname: '/apps/add', params: sharedParams }),
      openAddMarketplace: () =>
        router.push({ pathname: '/apps/add', params: { mode: 'marketplace', ...sharedParams } }),
    }
  }, [router, fromChat, projectId])
}
