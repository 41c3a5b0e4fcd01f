// Where the screen that opened a picture says that it can be shown from directly. That address may come from an
// agent's text: the computer's credential goes with it only to the computer's own pictures.
import type { UriSource } from '@/tarn/media/computerUrls'
import { resolveMediaDownloadSource } from '@/tarn/media/jobFiles'
import { useMediaClient } from '../useMediaClient'
import type { ViewedPicture } from './versions'

/** Null for a picture that only the computer can find. */
export function usePreviewSource({ file, meta }: ViewedPicture): UriSource | null {
  const client = useMediaClient()
  return meta.previewUri ? resolveMediaDownloadSource(file, meta, client) : null
}
