// Attaches pasted and dropped files to the visible chat. A separate component, so that the composer doesn't rerender
// whenever a sheet covers it.
import { useEffect } from 'react'
import { COMPOSER_INPUT_ID } from '@/features/shell/frame/sessionScreenLayout'
import { onPasteOrDrop } from '@/platform/pasteAndDrop'
import { useIsVisible } from '@/ui/consent/screenVisibility'
import type { MessageComposition } from '../messageComposition'
import { createPasteOrDropPicker } from './attachmentPickers'
import { attach } from './composerAttachments'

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
      (files, isTypingElsewhere) =>
        void attach(composition, createPasteOrDropPicker(files), !isTypingElsewhere),
    )
  }, [composition, isInFront])
  return null
}
