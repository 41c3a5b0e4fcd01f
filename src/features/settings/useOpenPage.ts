// Leads to another page of the settings. Pages about new chats follow the project that the settings were opened for.
import { useLocalSearchParams, useRouter } from 'expo-router'

export function useOpenPage() {
  const router = useRouter()
  const { projectId } = useLocalSearchParams<{ projectId?: string }>()
  return (pathname: string, params?: Record<string, string>) =>
    router.push({ pathname, params: { ...(projectId && { projectId }), ...params } })
}
