// Finds the versions of an image: the images that it was made from, and the edits that were made from it.
import type { MediaFile } from '@/tarn/files/mediaRef'
import { isAbsolutePath } from '@/tarn/files/paths'
import { jobToMediaFile } from '@/tarn/media/jobFiles'
import { type MediaClient, mediaJobPreviewUrl } from '@/tarn/media/mediaClient'
import type { MediaJob } from '@/tarn/media/mediaGenerationShapes'
import type { ViewerMeta } from '../viewedImageMetadata'

export interface PictureInViewer {
  file: MediaFile
  meta: ViewerMeta
}

/**
 * Returns a unique id for an image. It includes the project and the worktree, because images in different projects may
 * have the same relative path.
 */
export function uniquePictureId({ id, ref }: MediaFile): string {
  if (!('path' in ref) || isAbsolutePath(ref.path)) return id
  return [ref.projectId, ref.worktreePath, id].join('\n')
}

/**
 * Returns the image's versions, as provided by the previous screen. If the image isn't one of them, returns only the
 * image itself.
 */
export function findProvidedVersions(
  picture: PictureInViewer,
  pictures: readonly PictureInViewer[],
  versions: readonly ViewerMeta[],
): readonly PictureInViewer[] {
  const providedVersions = versions.flatMap(
    ({ fileId }) => pictures.find(({ file }) => file.id === fileId) ?? [],
  )
  return providedVersions.includes(picture) ? providedVersions : [picture]
}

/** Returns an id that all versions of an image share. It is taken from the first version. */
export function originalPictureId([first]: readonly PictureInViewer[]): string {
  return first ? (first.meta.jobId ?? uniquePictureId(first.file)) : ''
}

/** Adds the edits that the media service has finished, unless `versions` already contains them. */
export function addResults(
  versions: readonly PictureInViewer[],
  results: readonly MediaJob[],
  client: MediaClient | null,
): readonly PictureInViewer[] {
  const isKnown = (job: MediaJob) => versions.some(({ meta }) => meta.jobId === job.jobId)
  const newJobs = results.filter(job => !isKnown(job))
  return newJobs.length === 0
    ? versions
    : [...versions, ...newJobs.map(job => pictureFromJob(job, originalPictureId(versions), client))]
}

function pictureFromJob(job: MediaJob, originalId: string, client: MediaClient | null): PictureInViewer {
  const { jobId, parentJobId, prompt, modelId, conversationId } = job
  return {
    file: jobToMediaFile(job),
    meta: {
      fileId: jobId,
      jobId,
      // The service knows the parent only if it has made that image itself, for a chat.
      parentJobId: parentJobId ?? originalId,
      prompt,
      modelId,
      ...(conversationId && { conversationId }),
      ...(client && { previewUri: mediaJobPreviewUrl(client, job) }),
    },
  }
}
