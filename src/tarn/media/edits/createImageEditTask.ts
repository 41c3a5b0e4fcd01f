// An edit by the computer's media service, from the request to the finished picture. Edits cost money, so a retry
// repeats an earlier request that may still succeed, instead of starting a new job.
import { t } from '@/i18n'
import type { ImageEditRequest } from '../imageEditRequest'
import { type MediaClient, mediaJobPreviewUrl } from '../mediaClient'
import { generateOrEditMedia, waitForMediaJob } from '../mediaEdits'
import { IMAGE_EDIT_FAILED_TEXT, isMediaRequestOutcomeUnknown, isMediaSignInNeeded } from '../mediaErrors'
import type { MediaJob } from '../mediaGenerationShapes'
import type { IdempotencyKeyStore } from './idempotencyKeyStore'
import { ImageEditFailedError, type ImageEditTask } from './imageEditRunner'

export const EDIT_POLL_MS = 1500
/** Loading the original picture takes at most this time, unless the phone sleeps in the meantime. */
const MAX_PREPARATION_MS = 180_000

interface ServiceEditOptions extends Pick<ImageEditTask, 'versionId' | 'serializedEdit'> {
  client: MediaClient
  keys: IdempotencyKeyStore
  /** Creates the request, without its idempotency key. */
  prepare: () => Promise<ImageEditRequest>
  /** Called when the service has accepted the job. */
  onStarted: () => void
}

export function createImageEditTask({
  versionId,
  serializedEdit,
  client,
  keys,
  prepare,
  onStarted,
}: ServiceEditOptions): ImageEditTask {
  let request: ImageEditRequest | null = null
  let job: MediaJob | null = null
  const run = async () => {
    const { clock } = client.phone
    const requestedAt = clock.now()
    try {
      if (!job) {
        request ??= { ...(await prepare()), idempotencyKey: keys.getOrCreateKey(serializedEdit) }
        // The time limit for starting the job begins now. If the phone has slept, it began earlier and is over.
        const hasSlept = clock.now() - requestedAt > MAX_PREPARATION_MS
        job = await generateOrEditMedia(client, request, undefined, hasSlept ? requestedAt : clock.now())
        onStarted()
      }
      const finishedJob = await waitForMediaJob(client, job, { pollMs: EDIT_POLL_MS })
      const hasResult =
        finishedJob.status !== 'failed_terminal' && mediaJobPreviewUrl(client, finishedJob) !== ''
      if (!hasResult) throw new ImageEditFailedError(finishedJob.errorMessage || t(IMAGE_EDIT_FAILED_TEXT))
      keys.deleteKey(serializedEdit)
      return finishedJob
    } catch (failure) {
      if (!isMediaRequestOutcomeUnknown(failure)) {
        // The edit has failed for good, so delete its idempotency key. Keep the key if an earlier job may still be using
        // it: if there was no request, or if the computer is signed out of its account, because the job continues.
        if (request && !isMediaSignInNeeded(failure)) keys.deleteKey(serializedEdit)
        request = null
        job = null
      }
      throw failure
    }
  }
  return { versionId, serializedEdit, run, hasStarted: () => job !== null }
}
