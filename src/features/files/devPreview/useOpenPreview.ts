// Opens the live page of a server that an agent named in a text.
import { router } from 'expo-router'
import { agreeToPreview } from '@/features/media/agreedPreviews'
import { askAhead } from '@/features/media/askedAhead'
import { useAsker } from '@/features/media/useMediaSource'
import { isLoopbackUrl } from '@/tarn/files/loopback'
import { localPreviewRouteParams } from '@/tarn/files/openTarget'
import { useStableCallback } from '@/ui/useStableCallback'

/** `threadId` is the chat in which it was named. */
export function useOpenPreview(threadId: string): (url: string) => void {
  const asker = useAsker()
  return useStableCallback(url => {
    agreeToPreview(url)
    if (isLoopbackUrl(url)) askAhead(asker, 'media.localPreviewSession', { url })
    router.push({ pathname: '/preview', params: localPreviewRouteParams(url, threadId) })
  })
}
