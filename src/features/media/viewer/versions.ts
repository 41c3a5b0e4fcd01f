// The versions of one picture: what it was made from, and what was made of it.
import type { MediaFile } from '@/tarn/files/mediaRef'
import { isAbsolutePath } from '@/tarn/files/paths'
import { jobToMediaFile } from '@/tarn/media/jobFiles'
import type { MediaJob } from '@/tarn/media/jobs'
import { type MediaClient, mediaJobPreviewUrl } from '@/tarn/media/mediaClient'
import type { ViewerMeta } from '../viewerMeta'

export interface ViewedPicture {
  file: MediaFile
  meta: ViewerMeta
}

/** Another project, or a copy of this one, may have a picture at the same path. */
export function uniquePictureId({ id, ref }: MediaFile): string {
  if (!('path' in ref) || isAbsolutePath(ref.path)) return id
  return [ref.projectId, ref.worktreePath, id].join('\n')
}

/** Those that the screen which opened the viewer knows; the picture alone when it is none of them. */
export function findProvidedVersions(
  picture: ViewedPicture,
  pictures: readonly ViewedPicture[],
  versions: readonly ViewerMeta[],
): readonly ViewedPicture[] {
  const known = versions.flatMap(({ fileId }) => pictures.find(({ file }) => file.id === fileId) ?? [])
  return known.includes(picture) ? known : [picture]
}

/** Stays the same for all versions of a picture, whichever of them was opened. */
export function originalPictureId([first]: readonly ViewedPicture[]): string {
  return first ? (first.meta.jobId ?? uniquePictureId(first.file)) : ''
}

/** With the results that the service has brought since. */
export function addResults(
  versions: readonly ViewedPicture[],
  results: readonly MediaJob[],
  client: MediaClient | null,
): readonly ViewedPicture[] {
  const isKnown = (job: MediaJob) => versions.some(({ meta }) => meta.jobId === job.jobId)
  const newJobs = results.filter(job => !isKnown(job))
  return newJobs.length === 0
    ? versions
    : [...versions, ...newJobs.map(job => pictureFromJob(job, originalPictureId(versions), client))]
}

function pictureFromJob(job: MediaJob, originalId: string, client: MediaClient | null): ViewedPicture {
  const { jobId, parentJobId, prompt, modelId, conversationId } = job
  return {
    file: jobToMediaFile(job),
    meta: {
      fileId: jobId,
      jobId,
      parentJobId: parentJobId ?? originalId,
      prompt,
      modelId,
      ...(conversationId && { conversationId }),
      ...(client && { previewUri: mediaJobPreviewUrl(client, job) }),
    },
  }
}
