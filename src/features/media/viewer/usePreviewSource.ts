// Returns the URL from which an image can be shown directly, if the previous screen has provided one. An agent may have
// written this URL, so the credential is sent only for images on the paired computer.
import type { UriSource } from '@/tarn/media/computerUrls'
import { resolveMediaDownloadSource } from '@/tarn/media/jobFiles'
import { useMediaClient } from '../useMediaClient'
import type { PictureInViewer } from './pictureVersions'

/** Null if the image has to be requested from the computer. */
export function usePreviewSource({ file, meta }: PictureInViewer): UriSource | null {
  const client = useMediaClient()
  return meta.previewUri ? resolveMediaDownloadSource(file, meta, client) : null
}
