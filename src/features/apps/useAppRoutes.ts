// The ways between the apps' screens. The project, and a browse that began in a chat, are carried along all of them.
import { useRouter } from 'expo-router'
import { useMemo } from 'react'
import { useAddressParams } from '@/ui/navigation/useAddressParams'

interface AppRoutes {
  openItem(id: string): void
  /** In place of the screen that shows. */
  showItemInstead(id: string): void
  addConnector(): void
  addMarketplace(): void
}

export function useAppRoutes() {
  const router = useRouter()
  const { fromChat, projectId } = useAddressParams<{ fromChat?: string; projectId?: string }>()
  return useMemo((): AppRoutes => {
    const along = { ...(fromChat && { fromChat }), ...(projectId && { projectId }) }
    return {
      openItem: id => router.push({ pathname: '/apps/item', params: { id, ...along } }),
      showItemInstead: id => router.replace({ pathname: '/apps/item', params: { id, ...along } }),
      addConnector: () => router.push({ pathname: '/apps/add', params: along }),
      addMarketplace: () => router.push({ pathname: '/apps/add', params: { mode: 'marketplace', ...along } }),
    }
  }, [router, fromChat, projectId])
}
