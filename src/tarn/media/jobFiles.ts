// The results of the media service's jobs as files that viewers, players and other apps take, and where each of them
// is fetched from.
import { extensionForMimeType, extensionOf } from '../files/fileKind'
import type { MediaFile } from '../files/mediaRef'
import { isComputerImagePath, type UriSource, uriSourceForUntrustedUri } from './computerUrls'
import { promptForDisplay } from './edits/editPrompts'
import { isVideoJob, type MediaJob } from './jobs'
import { type MediaClient, mediaAssetPath, uriSourceForTrustedUri } from './mediaClient'

const MAX_NAME_CHARS = 36

/** Turns leave ids of their own where a job's would stand: those name nothing that the media service has. */
export function isMediaJobId(id: string | undefined): id is string {
  return id !== undefined && /^tarn_[\w-]{1,128}$/.test(id)
}

/** Named after what was asked for. */
export function jobToMediaFile(job: MediaJob): MediaFile & { mimeType: string } {
  const { jobId, prompt, assets: [first] = [] } = job
  const isVideo = isVideoJob(job)
  const mimeType = first?.contentType || (isVideo ? 'video/mp4' : 'image/png')
  const extension = extensionForMimeType(mimeType.replace(/\/jpg$/i, '/jpeg')) || (isVideo ? 'mp4' : 'png')
  // By whole letters: half of one can't be shown.
  const title = [...promptForDisplay(prompt.trim())].slice(0, MAX_NAME_CHARS).join('').trim() || jobId
  return {
    id: jobId,
    // A sentence may well hold a point, or end in the name of some other file.
    name: extensionOf(title) === extension ? title : `${title}.${extension}`,
    mimeType,
    ref: { path: first?.downloadPath ?? mediaAssetPath(jobId) },
  }
}

/** What is known of a picture besides its file. */
interface PictureOrigin {
  /** Where it can be shown from directly. An agent may have written it. */
  previewUri?: string
  jobId?: string
}

/** Where a picture is fetched from to be saved, shared or changed; null when only the computer can tell. */
export function resolveMediaDownloadSource(
  file: MediaFile | null,
  { previewUri = '', jobId }: PictureOrigin,
  client: MediaClient | null,
): UriSource | null {
  const isServiceResult = isMediaJobId(jobId)
  if (/^https?:\/\//i.test(previewUri))
    return isServiceResult
      ? uriSourceForTrustedUri(client, previewUri)
      : uriSourceForUntrustedUri(previewUri, client ?? undefined)
  const path = file && 'path' in file.ref ? file.ref.path : ''
  if (client && isComputerImagePath(path)) return uriSourceForTrustedUri(client, client.origin + path)
  if (client && isServiceResult) return uriSourceForTrustedUri(client, client.origin + mediaAssetPath(jobId))
  return previewUri ? { uri: previewUri, headers: {} } : null
}
