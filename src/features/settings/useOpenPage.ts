// Leads to another page of the settings. Pages about new chats follow the project that the settings were opened for.
import { useRouter } from 'expo-router'
import { useAddressParams } from '@/ui/navigation/useAddressParams'

export function useOpenPage() {
  const router = useRouter()
  const { projectId } = useAddressParams<{ projectId?: string }>()
  return (pathname: string, params?: Record<string, string>) =>
    router.push({ pathname, params: { ...(projectId && { projectId }), ...params } })
}
