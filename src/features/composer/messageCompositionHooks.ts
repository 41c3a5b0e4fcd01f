// Returns the `MessageComposition` of a chat, and has hooks that read it. A component rerenders only if the value that
// it reads has changed.
import { useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import type { Stop } from '@/tarn/clock'
import { type UploadState, uploadSummary } from '@/tarn/outgoing/uploads'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useStableCallback } from '@/ui/useStableCallback'
import { MessageComposition, type MessageCompositionState } from './messageComposition'

const compositions = new Map<string, MessageComposition>()

export function messageCompositionFor(draftKey: string): MessageComposition {
  const composition = compositions.get(draftKey) ?? new MessageComposition(draftKey, outgoingMessageManager)
  compositions.set(draftKey, composition)
  return composition
}

/**
 * Returns a changed value one frame later, so that typing doesn't have to wait for the rest of the composer. Don't use
 * a React transition: a streamed reply would delay it for seconds.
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
    let renderedValue = update()
    const stopListening = subscribe(() => {
      if (stopWaiting || readNow() === renderedValue) return
      stopWaiting = afterPaint(() => {
        renderedValue = update()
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
 * Reads the text or files of a draft. `select` must return an identical value until they change. It must use only its
 * argument, or the React compiler could keep the composition of another chat.
 */
export function useDraftValue<Result>(
  composition: MessageComposition,
  select: (composition: MessageComposition) => Result,
): Result {
  return useValueAfterPaint(composition, outgoingMessageManager.drafts.subscribe, () => select(composition))
}

/** Like `useDraftValue`, but without the delay of one frame. For the text field itself. */
export function useDraftValueNow<Result>(
  composition: MessageComposition,
  select: (composition: MessageComposition) => Result,
): Result {
  const read = () => select(composition)
  return useSyncExternalStore(outgoingMessageManager.drafts.subscribe, read, read)
}

export function useAttachmentUploadState(attachmentId: string): UploadState | undefined {
  const read = () => outgoingMessageManager.uploads.uploadStateOf(attachmentId)
  return useSyncExternalStore(outgoingMessageManager.uploads.subscribe, read, read)
}

export function useUploadingAttachmentCount(attachmentIds: readonly string[]): number {
  const read = () =>
    uploadSummary(attachmentIds.map(id => outgoingMessageManager.uploads.uploadStateOf(id))).uploading
  return useSyncExternalStore(outgoingMessageManager.uploads.subscribe, read, read)
}
