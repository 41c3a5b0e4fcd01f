// What is pasted or dropped goes to the chat in front. It draws nothing, so that no composer is drawn anew for a sheet that
// comes to lie over it.
import { useEffect } from 'react'
import { COMPOSER_INPUT_ID } from '@/features/shell/frame/sessionLayout'
import { onPasteOrDrop } from '@/platform/pasteAndDrop'
import { useIsVisible } from '@/ui/consent/coveringWindows'
import type { MessageComposition } from '../messageComposition'
import { attach } from './attachFiles'
import { createPastedOrDroppedFilesPicker } from './attachmentPickers'

export function PasteAndDropListener({
  composition,
  enabled,
}: {
  composition: MessageComposition
  enabled: boolean
}) {
  const isInFront = useIsVisible() && enabled
  useEffect(() => {
    if (!isInFront) return
    return onPasteOrDrop(
      COMPOSER_INPUT_ID,
      (files, isWriting) => void attach(composition, createPastedOrDroppedFilesPicker(files), !isWriting),
    )
  }, [composition, isInFront])
  return null
}
