// The plus sheet as the composer opens it: what is chosen there ends in the message.
import { useRouter } from 'expo-router'
import { useEffect, useRef } from 'react'
import { attach } from '../attaching/attach'
import { useClipboardImage } from '../attaching/clipboardImage'
import { cameraAllowed, type Picker, pasteImage, pickFiles, pickPhotos, takePhoto } from '../attaching/pick'
import type { Composition } from '../composition'
import { setPlusOpen } from '../seams/composerOverlay'
import { PlusSheet, type PlusSheetOptions } from './PlusSheet'

interface PlusMenuProps {
  composition: Composition
  open: boolean
  options?: PlusSheetOptions
  onClose: () => void
  /** Closed, and nothing else has opened. */
  onLeft: () => void
}

export function PlusMenu({ composition, open, options, onClose, onLeft }: PlusMenuProps) {
  const router = useRouter()
  const canPaste = useClipboardImage()
  const handedOver = useRef(false)
  useEffect(() => {
    setPlusOpen(open)
    return () => setPlusOpen(false)
  }, [open])

  const close = () => {
    onClose()
    // What was chosen acts within this event, and may open a screen of its own.
    queueMicrotask(() => {
      if (!handedOver.current) onLeft()
      handedOver.current = false
    })
  }
  const handOver = (act: () => void) => () => {
    handedOver.current = true
    act()
  }
  const add = (picker: Picker) => () => void attach(composition, picker)
  const photograph = async () => {
    if (await cameraAllowed()) await attach(composition, takePhoto)
  }
  return (
    <PlusSheet
      open={open}
      onClose={close}
      options={{ ...options, onApps: handOver(options?.onApps ?? (() => router.push('/apps'))) }}
      onCamera={handOver(photograph)}
      onPhotos={handOver(add(pickPhotos))}
      onFiles={handOver(add(pickFiles))}
      onPaste={canPaste ? add(pasteImage) : undefined}
      onSkills={handOver(() =>
        composition.change({ mentionsForced: true, goneTo: null, keyboard: { wanted: true } }),
      )}
    />
  )
}
