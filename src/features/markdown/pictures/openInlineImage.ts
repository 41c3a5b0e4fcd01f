// Opens a picture from a text in the image viewer.
import { t } from '@/i18n'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import type { RelativePathBase } from '../markdownContexts'
import { pictureFile, pictureSource } from './pictureSource'

/** Never throws an error. */
export async function openInlineImage(
  src: string,
  alt: string,
  pathBase: RelativePathBase | null,
): Promise<void> {
  const file = pictureFile(src, alt, pathBase)
  if (!file) return
  const ifStillHere = guardNavigation()
  try {
    const { openImages } = await import('@/features/media/openFile')
    const isOnComputer = pictureSource(src, pathBase).from === 'computer'
    const options = isOnComputer ? {} : { metas: [{ fileId: file.id, previewUri: file.id }] }
    ifStillHere(() => openImages([{ ...file, name: file.name || t('Picture') }], 0, options))
  } catch {
    // In browsers, the viewer's code can't be loaded while the computer is unavailable.
  }
}
