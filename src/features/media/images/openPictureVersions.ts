// Opens an image from the gallery in the viewer, together with its other versions.
import { jobToMediaFile } from '@/tarn/media/jobFiles'
import { type MediaClient, mediaJobPreviewUrl } from '@/tarn/media/mediaClient'
import type { MediaJob } from '@/tarn/media/mediaGenerationShapes'
import { buildVersionChain } from '@/tarn/media/versionChain'
import { openImages } from '../openFile'
import type { ViewerMeta } from '../viewedImageMetadata'

export function openPictureVersions(
  client: MediaClient,
  jobs: readonly MediaJob[],
  pressedJob: MediaJob,
): void {
  const { jobId } = pressedJob
  const versions = buildVersionChain(jobs, jobId)
  // A failed or running job has no versions. Open it alone.
  const chain = versions.length > 0 ? versions : [pressedJob]
  const metas = chain.map((job): ViewerMeta => {
    const previewUri = mediaJobPreviewUrl(client, job)
    const { parentJobId, conversationId, prompt, modelId } = job
    return {
      fileId: job.jobId,
      jobId: job.jobId,
      prompt,
      modelId,
      ...(parentJobId && { parentJobId }),
      ...(conversationId && { conversationId }),
      ...(previewUri && { previewUri }),
    }
  })
  openImages(
    chain.map(jobToMediaFile),
    chain.findIndex(job => job.jobId === jobId),
    { metas, asVersions: true },
  )
}
