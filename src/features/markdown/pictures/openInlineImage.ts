// Shows one picture of a text in the image viewer.
import { t } from '@/i18n'
import { fromHere } from '@/ui/navigation/fromHere'
import type { TextPlace } from '../contexts'
import { pictureFile, pictureSource } from './pictureSource'

/** Never fails. */
export async function openInlineImage(src: string, alt: string, scope: TextPlace | null): Promise<void> {
  const file = pictureFile(src, alt, scope)
  if (!file) return
  const goOn = fromHere()
  try {
    const [{ openImages }, { setViewerMeta }] = await Promise.all([
      import('@/features/media/openFile'),
      import('@/features/media/viewerMeta'),
    ])
    if (pictureSource(src, scope).from !== 'computer') {
      const meta = { fileId: file.id, previewUri: file.id }
      setViewerMeta(new Map([[file.id, meta]]), [meta])
    }
    goOn(() => openImages([{ ...file, name: file.name || t('Picture') }], 0))
  } catch {
    // Before the first screen stands there is nothing to show it on.
  }
}
