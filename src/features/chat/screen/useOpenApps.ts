// The apps screen, opened from a chat: what is chosen there goes into this chat's message.
import { useRouter } from 'expo-router'
import { appChatTarget, browseForChat } from '@/features/apps/appChatSelection'
import { useComputerId } from '@/features/connection/useConnection'
import { chatHref } from '@/features/shell/navigate'
import { useStableCallback } from '@/ui/useStableCallback'
import type { ChatPlace } from './chatPlaces'

/**
 * The returned callback works out its target when it is pressed, not when the hook renders.
 */
export function useOpenApps({ project, sessionId }: ChatPlace): () => void {
  const router = useRouter()
  const fingerprint = useComputerId()
  return useStableCallback(() => {
    const target = appChatTarget(fingerprint, sessionId, 'thread')
    // Without a computer or a target there is no chat to add the choice to, so the apps screen
    // opens without `fromChat`.
    if (!fingerprint || !target) return router.push('/apps')
    // A chat that hasn't started has no address of its own, so '/' is used instead.
    const fromChat = browseForChat(fingerprint, target, sessionId ? chatHref(project.id, sessionId) : '/')
    router.push({ pathname: '/apps', params: { fromChat } })
  })
}
