// Opens the apps screen from a chat. The apps chosen there are added to this chat's message.
import { type Href, useRoutePath, useRouter } from 'expo-router'
import { appChatTarget, browseForChat } from '@/features/apps/appChatSelection'
import { useComputerId } from '@/features/connection/useConnection'
import { useStableCallback } from '@/ui/useStableCallback'

/** `conversationId` is the id of the chat or Tarnbot. It is undefined for a chat that hasn't started. */
export function useOpenAppsScreen(conversationId?: string, kind: 'thread' | 'bot' = 'thread'): () => void {
  const router = useRouter()
  const computerId = useComputerId()
  // The path of this screen, including the project and the working copy of a new chat.
  const returnPath = useRoutePath()
  return useStableCallback(() => {
    const target = appChatTarget(computerId, conversationId, kind)
    if (!computerId || !target) return router.push('/apps')
    const fromChat = browseForChat(computerId, target, returnPath as Href)
    router.push({ pathname: '/apps', params: { fromChat } })
  })
}
