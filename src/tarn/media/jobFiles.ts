// The results of the media service's jobs as files that viewers, players and other apps take, and where each of them
// is fetched from.
import { extensionFor, extensionOf } from '../files/kinds'
import type { MediaFile } from '../files/mediaRef'
import { isPictureAddress, sourceAt, type UriSource } from './computerAddresses'
import { wordsOfOrder } from './edits/imageEdit'
import { isVideoJob, type MediaJob } from './jobs'
import { type MediaClient, mediaAssetPath, mediaSourceAt } from './mediaClient'

const LONGEST_NAME = 36

/** Turns leave ids of their own where a job's would stand: those name nothing that the media service has. */
export function isMediaJobId(id: string | undefined): id is string {
  return id !== undefined && /^tarn_[\w-]{1,128}$/.test(id)
}

/** Named after what was asked for. */
export function jobToMediaFile(job: MediaJob): MediaFile & { mimeType: string } {
  const { jobId, prompt, assets: [first] = [] } = job
  const isVideo = isVideoJob(job)
  const mimeType = first?.contentType || (isVideo ? 'video/mp4' : 'image/png')
  const extension = extensionFor(mimeType.replace(/\/jpg$/i, '/jpeg')) || (isVideo ? 'mp4' : 'png')
  // By whole letters: half of one can't be shown.
  const words = [...wordsOfOrder(prompt.trim())].slice(0, LONGEST_NAME).join('').trim() || jobId
  return {
    id: jobId,
    // A sentence may well hold a point, or end in the name of some other file.
    name: extensionOf(words) === extension ? words : `${words}.${extension}`,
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
  const ofService = isMediaJobId(jobId)
  if (/^https?:\/\//i.test(previewUri))
    return ofService ? mediaSourceAt(client, previewUri) : sourceAt(previewUri, client ?? undefined)
  const path = file && 'path' in file.ref ? file.ref.path : ''
  if (client && isPictureAddress(path)) return mediaSourceAt(client, client.origin + path)
  if (client && ofService) return mediaSourceAt(client, client.origin + mediaAssetPath(jobId))
  return previewUri ? { uri: previewUri, headers: {} } : null
}
