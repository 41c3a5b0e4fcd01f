// Where the screen that opened a picture says that it can be shown from directly. That address may come from an
// agent's text: the computer's credential goes with it only to the computer's own pictures.
import { useConnection } from '@/features/connection/useConnection'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { sourceAt, type UriSource } from '@/tarn/media/computerAddresses'
import { getViewerMeta } from '../viewerMeta'

export function usePreviewSource(file: MediaFile): UriSource | null {
  const { pairing } = useConnection()
  const uri = getViewerMeta(file.id)?.previewUri
  return uri ? sourceAt(uri, pairing?.identity) : null
}
