// What another screen wants of the chat that it opens: a picture, or a first text that the user can change before
// sending it. Each wish is taken from the address once.
import { useRouter } from 'expo-router'
import { useEffect } from 'react'
import { useChatDraftKey } from '@/features/sessions/outgoing'
import { CLEARED_ONE_TIME_CHAT_PARAMS } from '@/features/shell/navigate'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { useStableCallback } from '@/ui/useStableCallback'
import type { ImageGenerationMode } from './imageMode'

export function useApplyOneShotParams(
  sessionId: string | undefined,
  setImage: (mode: ImageGenerationMode) => void,
): void {
  const router = useRouter()
  const draftKey = useChatDraftKey(sessionId)
  const params = useRouteParams<Record<string, string>>()
  const { createImage, setupAutomation, setupPrompt, setupTemplateId } = params
  const wantsImage = createImage === '1'
  const wantsRoutine = setupAutomation === '1'
  const applyParams = useStableCallback(async () => {
    if (wantsImage) setImage({ ratio: 'auto', choosing: false })
    if (!wantsRoutine) return
    // Its templates are no part of the start.
    const { insertTaskSetupPrompt } = await import('./insertTaskSetupPrompt')
    insertTaskSetupPrompt(draftKey, setupPrompt, setupTemplateId)
  })
  const clearParams = useStableCallback(() => router.setParams(CLEARED_ONE_TIME_CHAT_PARAMS))
  useEffect(() => {
    if (!wantsImage && !wantsRoutine) return
    let stop: (() => void) | null = () => {}
    // In the first moment of a page the browser's address doesn't follow, and a reload would wish it once more.
    const clearParamsAfterPaint = () => {
      if (stop) stop = afterPaint(clearParams)
    }
    // What couldn't be loaded is wished again by a reload.
    applyParams().then(clearParamsAfterPaint, () => {})
    return () => {
      stop?.()
      stop = null
    }
  }, [wantsImage, wantsRoutine, applyParams, clearParams])
}
