// Applies one-time requests from the URL of a chat, such as turning on image mode. Each request is removed from the URL
// after it was applied.
import { useRouter } from 'expo-router'
import { useEffect } from 'react'
import { useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { EMPTY_ONE_TIME_CHAT_PARAMS } from '@/features/shell/chatNavigation'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { useStableCallback } from '@/ui/useStableCallback'
import type { ImageGenerationMode } from './imageGenerationMode'

export function useApplyOneTimeParams(
  sessionId: string | undefined,
  setImage: (mode: ImageGenerationMode) => void,
): void {
  const router = useRouter()
  const draftKey = useChatDraftKey(sessionId)
  const params = useRouteParams<Record<string, string>>()
  const { createImage, setupAutomation, setupPrompt, setupTemplateId } = params
  const wantsImage = createImage === '1'
  const wantsTaskSetup = setupAutomation === '1'
  const applyParams = useStableCallback(async () => {
    if (wantsImage) setImage({ ratio: 'auto', choosing: false })
    if (!wantsTaskSetup) return
    // Loaded on demand, because its templates aren't needed when the app starts.
    const { insertTaskSetupPrompt } = await import('./insertTaskSetupPrompt')
    insertTaskSetupPrompt(draftKey, setupPrompt, setupTemplateId)
  })
  const clearParams = useStableCallback(() => router.setParams(EMPTY_ONE_TIME_CHAT_PARAMS))
  useEffect(() => {
    if (!wantsImage && !wantsTaskSetup) return
    /** Null once the page is closed or the request has changed. */
    let stop: (() => void) | null = () => {}
    // Wait for the first paint, because browsers don't update the URL right after a page opens. A reload would then
    // apply the request again.
    const clearParamsAfterPaint = () => {
      if (stop) stop = afterPaint(clearParams)
    }
    // If loading fails, the request stays in the URL, so that a reload applies it.
    applyParams().then(clearParamsAfterPaint, () => {})
    return () => {
      stop?.()
      stop = null
    }
  }, [wantsImage, wantsTaskSetup, applyParams, clearParams])
}
