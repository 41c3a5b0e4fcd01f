// An edit by the computer's media service, from the request to the picture. It is paid for: as long as an earlier
// request may still bring its picture, asking again means asking for that one.
import { t } from '@/i18n'
import type { ImageEditRequest } from '../imageEditRequest'
import type { MediaJob } from '../jobs'
import { type MediaClient, mediaJobPreviewUrl } from '../mediaClient'
import { generateOrEditMedia, waitForMediaJob } from '../mediaEdits'
import { EDIT_FAILED, isOutcomeUnknown } from '../mediaErrors'
import type { EditKeys } from './editKeys'
import { type Edit, EditFailed } from './imageEdits'

export const EDIT_POLL_MS = 1500

interface ServiceEdit {
  wish: string
  client: MediaClient
  keys: EditKeys
  prepare: () => Promise<ImageEditRequest>
  /** The service has taken it on. */
  onStarted: () => void
}

export function serviceEdit({ wish, client, keys, prepare, onStarted }: ServiceEdit): Edit {
  let request: ImageEditRequest | null = null
  let job: MediaJob | null = null
  const run = async () => {
    const askedAt = client.phone.clock.now()
    try {
      if (!job) {
        request ??= { ...(await prepare()), idempotencyKey: keys.of(wish) }
        job = await generateOrEditMedia(client, request, undefined, askedAt)
        onStarted()
      }
      const settled = await waitForMediaJob(client, job, { pollMs: EDIT_POLL_MS })
      const isMade = settled.status !== 'failed_terminal' && mediaJobPreviewUrl(client, settled) !== ''
      if (!isMade) throw new EditFailed(settled.errorMessage || t(EDIT_FAILED))
      keys.end(wish)
      return settled
    } catch (failure) {
      if (!isOutcomeUnknown(failure)) {
        // Without a request, nothing was heard of an earlier one either.
        if (request) keys.end(wish)
        request = null
        job = null
      }
      throw failure
    }
  }
  return { wish, run, isBegun: () => job !== null }
}
