// What can be added to the message.
import { t } from '@/i18n'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import { attach } from '../attaching/attach'
import { useClipboardImage } from '../attaching/clipboardImage'
import { cameraAllowed, type Picker, pasteImage, pickFiles, pickPhotos, takePhoto } from '../attaching/pick'
import type { Composition } from '../composition'

export interface PlusMenuProps {
  composition: Composition
  open: boolean
  onClose: () => void
}

export function PlusMenu({ composition, open, onClose }: PlusMenuProps) {
  const canPaste = useClipboardImage()
  const add = (picker: Picker) => () => attach(composition, picker)
  const photograph = async () => {
    if (await cameraAllowed()) await attach(composition, takePhoto)
  }
  return (
    <ChoiceSheet
      open={open}
      onClose={onClose}
      title={t('Add photos, files or apps')}
      sections={[
        [
          { label: t('Camera'), icon: 'camera', onPress: photograph },
          { label: t('Photos'), icon: 'image', onPress: add(pickPhotos) },
          { label: t('Files'), icon: 'file', onPress: add(pickFiles) },
          ...(canPaste ? [{ label: t('Paste Image'), icon: 'copy' as const, onPress: add(pasteImage) }] : []),
        ],
      ]}
    />
  )
}
