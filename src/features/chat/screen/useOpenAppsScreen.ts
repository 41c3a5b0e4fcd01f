// The apps screen, opened from a chat: what is chosen there goes into this chat's message.
import { type Href, useRoutePath, useRouter } from 'expo-router'
import { appChatTarget, browseForChat } from '@/features/apps/appChatSelection'
import { useComputerId } from '@/features/connection/useConnection'
import { useStableCallback } from '@/ui/useStableCallback'

/** Of the chat or Tarnbot with that id; without one, of a chat that has yet to begin. */
export function useOpenAppsScreen(conversationId?: string, kind: 'thread' | 'bot' = 'thread'): () => void {
  const router = useRouter()
  const fingerprint = useComputerId()
  // It also says in which project, and in which copy of it, a new chat will work.
  const returnPath = useRoutePath()
  return useStableCallback(() => {
    const target = appChatTarget(fingerprint, conversationId, kind)
    if (!fingerprint || !target) return router.push('/apps')
    const fromChat = browseForChat(fingerprint, target, returnPath as Href)
    router.push({ pathname: '/apps', params: { fromChat } })
  })
}
