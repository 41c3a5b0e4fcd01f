// Turns results of the media service into files for viewers, players and other apps, and determines where to download
// them.
import { extensionForMimeType, extensionOf } from '../files/fileKind'
import type { MediaFile } from '../files/mediaRef'
import { authorizeUriIfComputerFile, isMediaAssetOrLocalFile, type UriSource } from './computerUrls'
import { formatPromptForDisplay } from './edits/editPrompts'
import { authorizeMediaServiceUri, type MediaClient, mediaAssetPath } from './mediaClient'
import { isVideoJob, type MediaJob } from './mediaGenerationShapes'

const MAX_NAME_CHARS = 36

/**
 * Whether the id belongs to a job of the media service. Pictures in a chat may have other ids, which the service
 * doesn't know.
 */
export function isMediaJobId(id: string | undefined): id is string {
  return id !== undefined && /^tarn_[\w-]{1,128}$/.test(id)
}

/** The file is named after the job's prompt. */
export function jobToMediaFile(job: MediaJob): MediaFile & { mimeType: string } {
  const { jobId, prompt, assets: [first] = [] } = job
  const isVideo = isVideoJob(job)
  const mimeType = first?.contentType || (isVideo ? 'video/mp4' : 'image/png')
  const extension = extensionForMimeType(mimeType.replace(/\/jpg$/i, '/jpeg')) || (isVideo ? 'mp4' : 'png')
  // Split the text into whole characters, so that an emoji isn't cut in half.
  const title = [...formatPromptForDisplay(prompt.trim())].slice(0, MAX_NAME_CHARS).join('').trim() || jobId
  return {
    id: jobId,
    // Add the extension unless the title already ends with it. Any other ending isn't an extension, because the title
    // is a prompt and not a file name.
    name: extensionOf(title) === extension ? title : `${title}.${extension}`,
    mimeType,
    ref: { path: first?.downloadPath ?? mediaAssetPath(jobId) },
  }
}

/** What is known about a picture besides its file. */
interface PictureOrigin {
  /** An address that can be displayed directly. It may have been written by an agent. */
  previewUri?: string
  jobId?: string
}

/** Returns the address from which to download a picture, or null if only the computer can find the picture. */
export function resolveMediaDownloadSource(
  file: MediaFile | null,
  { previewUri = '', jobId }: PictureOrigin,
  client: MediaClient | null,
): UriSource | null {
  const isServiceResult = isMediaJobId(jobId)
  if (/^https?:\/\//i.test(previewUri))
    return isServiceResult
      ? authorizeMediaServiceUri(client, previewUri)
      : authorizeUriIfComputerFile(previewUri, client ?? undefined)
  const path = file && 'path' in file.ref ? file.ref.path : ''
  if (client && isMediaAssetOrLocalFile(path)) return authorizeMediaServiceUri(client, client.origin + path)
  if (client && isServiceResult)
    return authorizeMediaServiceUri(client, client.origin + mediaAssetPath(jobId))
  return previewUri ? { uri: previewUri, headers: {} } : null
}
