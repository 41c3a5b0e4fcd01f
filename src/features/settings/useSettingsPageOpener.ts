// Returns a function that opens a settings page. If the settings were opened for a project, passes that project on,
// because the defaults for new chats depend on it.
import { useRouter } from 'expo-router'
import { useRouteParams } from '@/ui/navigation/useRouteParams'

export function useSettingsPageOpener() {
  const router = useRouter()
  const { projectId } = useRouteParams<{ projectId?: string }>()
  return (pathname: string, params?: Record<string, string>) =>
    router.push({ pathname, params: { ...(projectId && { projectId }), ...params } })
}
