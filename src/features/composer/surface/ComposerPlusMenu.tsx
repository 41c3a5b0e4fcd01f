// Opens the plus sheet for the composer, and adds what the user chooses to the message.
import { useRouter } from 'expo-router'
import { useEffect, useRef } from 'react'
import { setPlusOpen } from '../api/composerSheetState'
import {
  type AttachmentPicker,
  cameraAllowed,
  pasteImage,
  pickFiles,
  pickPhotos,
  takePhoto,
} from '../attaching/attachmentPickers'
import { useHasClipboardImage } from '../attaching/clipboardImage'
import { attach } from '../attaching/composerAttachments'
import type { MessageComposition } from '../messageComposition'
import { PlusSheet, type PlusSheetOptions } from './PlusSheet'

interface ComposerPlusMenuProps {
  composition: MessageComposition
  open: boolean
  options?: PlusSheetOptions
  onClose: () => void
  /** Called when the sheet was closed and nothing else has opened. */
  onDismiss: () => void
}

export function ComposerPlusMenu({ composition, open, options, onClose, onDismiss }: ComposerPlusMenuProps) {
  const router = useRouter()
  const canPaste = useHasClipboardImage()
  const hasChosen = useRef(false)
  useEffect(() => {
    setPlusOpen(open)
    return () => setPlusOpen(false)
  }, [open])

  const close = () => {
    onClose()
    // The chosen action runs later in the same event and sets `hasChosen`, so check it only afterwards.
    queueMicrotask(() => {
      if (!hasChosen.current) onDismiss()
      hasChosen.current = false
    })
  }
  const choose = (act: () => void) => () => {
    hasChosen.current = true
    act()
  }
  const { permission } = options ?? {}
  // Open the permissions after `onDismiss` has focused the text field. They close its keyboard, and focus the field
  // again when they are closed.
  const openPermissions = permission?.onPress && (() => queueMicrotask(() => permission.onPress?.()))
  const add = (picker: AttachmentPicker) => () => void attach(composition, picker)
  const openCamera = async () => {
    if (await cameraAllowed()) await attach(composition, takePhoto)
  }
  return (
    <PlusSheet
      open={open}
      onClose={close}
      options={{
        ...options,
        ...(permission && { permission: { ...permission, onPress: openPermissions } }),
        onApps: choose(options?.onApps ?? (() => router.push('/apps'))),
      }}
      onCamera={choose(openCamera)}
      onPhotos={choose(add(pickPhotos))}
      onFiles={choose(add(pickFiles))}
      onPaste={canPaste ? add(pasteImage) : undefined}
      onSkills={choose(() =>
        composition.setState({
          mentionsOpenedFromMenu: true,
          selectedRowId: null,
          keyboardRequest: { visible: true },
        }),
      )}
    />
  )
}
