// Opens a page from a development server whose URL an agent mentioned.
import { router } from 'expo-router'
import { allowLocalPreview } from '@/features/media/allowedLocalPreviews'
import { prefetch } from '@/features/media/prefetch'
import { usePairedComputer } from '@/features/media/useMediaSource'
import { localPreviewRouteParams } from '@/tarn/files/fileToOpen'
import { isLoopbackUrl } from '@/tarn/files/loopback'
import { useStableCallback } from '@/ui/useStableCallback'

/** `threadId` is the chat that contains the URL. */
export function useOpenDevServerPreview(threadId: string): (url: string) => void {
  const pairedComputer = usePairedComputer()
  return useStableCallback(url => {
    allowLocalPreview(url)
    if (isLoopbackUrl(url)) prefetch(pairedComputer, 'media.localPreviewSession', { url })
    router.push({ pathname: '/preview', params: localPreviewRouteParams(url, threadId) })
  })
}
