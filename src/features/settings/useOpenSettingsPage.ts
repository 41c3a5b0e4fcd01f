// Leads to another page of the settings. Pages about new chats follow the project that the settings were opened for.
import { useRouter } from 'expo-router'
import { useRouteParams } from '@/ui/navigation/useRouteParams'

export function useOpenSettingsPage() {
  const router = useRouter()
  const { projectId } = useRouteParams<{ projectId?: string }>()
  return (pathname: string, params?: Record<string, string>) =>
    router.push({ pathname, params: { ...(projectId && { projectId }), ...params } })
}
