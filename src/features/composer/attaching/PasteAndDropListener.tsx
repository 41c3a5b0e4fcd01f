// Attaches pasted and dropped files to the visible chat. A separate component, so that the composer doesn't rerender
// whenever a sheet covers it.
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
