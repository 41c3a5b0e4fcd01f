// What another screen wants of the chat that it opens: a picture, or a first text that the user can change before
// sending it. Each wish is taken from the address once.
import { useRouter } from 'expo-router'
import { useEffect } from 'react'
import { useDraftKey } from '@/features/sessions/outgoing'
import { ONE_SHOT } from '@/features/shell/navigate'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { useStableCallback } from '@/ui/useStableCallback'
import type { ImageMode } from './imageMode'

export function useRouteWishes(sessionId: string | undefined, setImage: (mode: ImageMode) => void): void {
  const router = useRouter()
  const draftKey = useDraftKey(sessionId)
  const params = useAddressParams<Record<string, string>>()
  const { createImage, setupAutomation, setupPrompt, setupTemplateId } = params
  const wantsImage = createImage === '1'
  const wantsRoutine = setupAutomation === '1'
  const fulfil = useStableCallback(async () => {
    if (wantsImage) setImage({ ratio: 'auto', choosing: false })
    if (!wantsRoutine) return
    // Its templates are no part of the start.
    const { beginRoutine } = await import('./routineStarter')
    beginRoutine(draftKey, setupPrompt, setupTemplateId)
  })
  const forget = useStableCallback(() => router.setParams(ONE_SHOT))
  useEffect(() => {
    if (!wantsImage && !wantsRoutine) return
    let stop: (() => void) | null = () => {}
    // In the first moment of a page the browser's address doesn't follow, and a reload would wish it once more.
    const forgetSoon = () => {
      if (stop) stop = afterPaint(forget)
    }
    // What couldn't be loaded is wished again by a reload.
    fulfil().then(forgetSoon, () => {})
    return () => {
      stop?.()
      stop = null
    }
  }, [wantsImage, wantsRoutine, fulfil, forget])
}
