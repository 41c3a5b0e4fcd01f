// An edit by the computer's media service, from the request to the picture. It is paid for: as long as an earlier
// request may still bring its picture, asking again means asking for that one.
import { t } from '@/i18n'
import type { ImageEditRequest } from '../imageEditRequest'
import type { MediaJob } from '../jobs'
import { type MediaClient, mediaJobPreviewUrl } from '../mediaClient'
import { generateOrEditMedia, waitForMediaJob } from '../mediaEdits'
import { IMAGE_EDIT_FAILED_TEXT, isMediaRequestOutcomeUnknown } from '../mediaErrors'
import type { IdempotencyKeys } from './idempotencyKeys'
import { ImageEditFailedError, type ImageEditTask } from './imageEditRunner'

export const EDIT_POLL_MS = 1500

interface ServiceEditOptions {
  description: string
  client: MediaClient
  keys: IdempotencyKeys
  prepare: () => Promise<ImageEditRequest>
  /** The service has taken it on. */
  onStarted: () => void
}

export function createImageEditTask({
  description,
  client,
  keys,
  prepare,
  onStarted,
}: ServiceEditOptions): ImageEditTask {
  let request: ImageEditRequest | null = null
  let job: MediaJob | null = null
  const run = async () => {
    const requestedAt = client.phone.clock.now()
    try {
      if (!job) {
        request ??= { ...(await prepare()), idempotencyKey: keys.getOrCreateKey(description) }
        job = await generateOrEditMedia(client, request, undefined, requestedAt)
        onStarted()
      }
      const settled = await waitForMediaJob(client, job, { pollMs: EDIT_POLL_MS })
      const hasResult = settled.status !== 'failed_terminal' && mediaJobPreviewUrl(client, settled) !== ''
      if (!hasResult) throw new ImageEditFailedError(settled.errorMessage || t(IMAGE_EDIT_FAILED_TEXT))
      keys.delete(description)
      return settled
    } catch (failure) {
      if (!isMediaRequestOutcomeUnknown(failure)) {
        // Without a request, nothing was heard of an earlier one either.
        if (request) keys.delete(description)
        request = null
        job = null
      }
      throw failure
    }
  }
  return { description, run, hasStarted: () => job !== null }
}
