// What is being written in each chat, as the composer's parts read it. Each part is drawn again only when what it
// reads has changed: a keystroke reaches the field and nothing else.
import { useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { outgoing } from '@/features/sessions/outgoing'
import type { Stop } from '@/tarn/clock'
import { type UploadState, uploadSummary } from '@/tarn/outgoing/uploads'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useStableCallback } from '@/ui/useStableCallback'
import { Composition, type CompositionState } from './composition'

const compositions = new Map<string, Composition>()

export function compositionFor(draftKey: string): Composition {
  const composition = compositions.get(draftKey) ?? new Composition(draftKey, outgoing)
  compositions.set(draftKey, composition)
  return composition
}

/**
 * What stands around the field follows it one frame later: neither a letter nor a message that leaves waits for the
 * composer to change its shape. Not as a transition: a reply that streams would put that off for seconds, and "Stop"
 * would stand where "Send" is due. Another chat's composition is there at once.
 */
function useAfterText<Value>(
  composition: Composition,
  subscribe: (listener: () => void) => Stop,
  read: () => Value,
): Value {
  const [held, hold] = useState(() => ({ composition, value: read() }))
  const readNow = useStableCallback(read)
  useLayoutEffect(() => {
    let stopWaiting: Stop | null = null
    const show = () => {
      stopWaiting = null
      const value = readNow()
      hold(now => (now.composition === composition && now.value === value ? now : { composition, value }))
      return value
    }
    let shown = show()
    const stopListening = subscribe(() => {
      if (stopWaiting || readNow() === shown) return
      stopWaiting = afterPaint(() => {
        shown = show()
      })
    })
    return () => {
      stopWaiting?.()
      stopListening()
    }
  }, [composition, subscribe, readNow])
  return held.composition === composition ? held.value : read()
}

export function useCompositionState(composition: Composition): CompositionState {
  return useAfterText(composition, composition.subscribe, composition.now)
}

/**
 * Reads text or files; the result must stay the same until they change. `select` must not take the composition from
 * around it: the compiler would keep the one of another chat as long as both are empty.
 */
export function useWritten<Result>(
  composition: Composition,
  select: (composition: Composition) => Result,
): Result {
  return useAfterText(composition, outgoing.drafts.subscribe, () => select(composition))
}

/** For the field itself. */
export function useWrittenNow<Result>(
  composition: Composition,
  select: (composition: Composition) => Result,
): Result {
  const read = () => select(composition)
  return useSyncExternalStore(outgoing.drafts.subscribe, read, read)
}

export function useUploadState(attachmentId: string): UploadState | undefined {
  const read = () => outgoing.uploads.uploadStateOf(attachmentId)
  return useSyncExternalStore(outgoing.uploads.subscribe, read, read)
}

/** How many of these files are still on their way. */
export function useUploadsLeft(attachmentIds: readonly string[]): number {
  const read = () => uploadSummary(attachmentIds.map(id => outgoing.uploads.uploadStateOf(id))).uploading
  return useSyncExternalStore(outgoing.uploads.subscribe, read, read)
}
