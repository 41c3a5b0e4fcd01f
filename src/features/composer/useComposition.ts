// What is being written in each chat, as the composer's parts read it. Each part is drawn again only when what it
// reads has changed: a keystroke reaches the field and nothing else.
import { useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { outgoingContent } from '@/features/sessions/outgoing'
import type { Stop } from '@/tarn/clock'
import { type UploadState, uploadSummary } from '@/tarn/outgoing/uploads'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useStableCallback } from '@/ui/useStableCallback'
import { MessageComposition, type MessageCompositionState } from './messageComposition'

const compositions = new Map<string, MessageComposition>()

export function messageCompositionFor(draftKey: string): MessageComposition {
  const composition = compositions.get(draftKey) ?? new MessageComposition(draftKey, outgoingContent)
  compositions.set(draftKey, composition)
  return composition
}

/**
 * What stands around the field follows it one frame later: neither a letter nor a message that leaves waits for the
 * composer to change its shape. Not as a transition: a reply that streams would put that off for seconds, and "Stop"
 * would stand where "Send" is due. Another chat's composition is there at once.
 */
function useValueAfterPaint<Value>(
  composition: MessageComposition,
  subscribe: (listener: () => void) => Stop,
  read: () => Value,
): Value {
  const [current, setCurrent] = useState(() => ({ composition, value: read() }))
  const readNow = useStableCallback(read)
  useLayoutEffect(() => {
    let stopWaiting: Stop | null = null
    const update = () => {
      stopWaiting = null
      const value = readNow()
      setCurrent(now =>
        now.composition === composition && now.value === value ? now : { composition, value },
      )
      return value
    }
    let shown = update()
    const stopListening = subscribe(() => {
      if (stopWaiting || readNow() === shown) return
      stopWaiting = afterPaint(() => {
        shown = update()
      })
    })
    return () => {
      stopWaiting?.()
      stopListening()
    }
  }, [composition, subscribe, readNow])
  return current.composition === composition ? current.value : read()
}

export function useMessageCompositionState(composition: MessageComposition): MessageCompositionState {
  return useValueAfterPaint(composition, composition.subscribe, composition.getState)
}

/**
 * Reads text or files; the result must stay the same until they change. `select` must not take the composition from
 * around it: the compiler would keep the one of another chat as long as both are empty.
 */
export function useDraftValue<Result>(
  composition: MessageComposition,
  select: (composition: MessageComposition) => Result,
): Result {
  return useValueAfterPaint(composition, outgoingContent.drafts.subscribe, () => select(composition))
}

/** For the field itself. */
export function useDraftValueNow<Result>(
  composition: MessageComposition,
  select: (composition: MessageComposition) => Result,
): Result {
  const read = () => select(composition)
  return useSyncExternalStore(outgoingContent.drafts.subscribe, read, read)
}

export function useAttachmentUploadState(attachmentId: string): UploadState | undefined {
  const read = () => outgoingContent.uploads.uploadStateOf(attachmentId)
  return useSyncExternalStore(outgoingContent.uploads.subscribe, read, read)
}

/** How many of these files are still on their way. */
export function useUploadingAttachmentCount(attachmentIds: readonly string[]): number {
  const read = () =>
    uploadSummary(attachmentIds.map(id => outgoingContent.uploads.uploadStateOf(id))).uploading
  return useSyncExternalStore(outgoingContent.uploads.subscribe, read, read)
}
