// Has the media service make or change a picture, and waits for it. It is paid for: whatever gets lost on the way, one
// request is made once.

import { addressPart } from '@tarn/shared/addressPart'
import { removeInvisibleCharacters } from '@/i18n/visibleText'
import type { Clock } from '../clock'
import { readValue } from '../shapes/shapes'
import type { ImageEditRequest } from './imageEditRequest'
import { isMediaJobFinished, type MediaJob, mediaJobShape } from './jobs'
import type { MediaClient } from './mediaClient'
import { IMAGE_EDIT_FAILED_TEXT, isMediaRequestOutcomeUnknown, TarnMediaError } from './mediaErrors'
import { MEDIA_JOBS_PATH, resolveCapableImageModelId } from './mediaHistory'
import { type MediaRequestOptions, readMediaJson } from './readMediaJson'

const MAX_PROMPT_CHARS = 8000
export const MEDIA_POLL_MS = 3000
export const MEDIA_JOB_TIMEOUT_MS = 600_000
/** A computer that is away longer than this is told of to the user, who asks again when he likes. */
const START_TIMEOUT_MS = 60_000

/**
 * Starts a job. Where no answer comes, it is asked for again under the same key, so that the service doesn't begin a
 * second one. `requestedAt` is when the user asked for it. The caller who tries again after a failure with `isMediaRequestOutcomeUnknown` sends the same key as well.
 */
export async function generateOrEditMedia(
  client: MediaClient,
  request: ImageEditRequest,
  signal?: AbortSignal,
  requestedAt = client.phone.clock.now(),
): Promise<MediaJob> {
  const prompt = removeInvisibleCharacters(request.prompt).trim()
  if (!prompt || prompt.length > MAX_PROMPT_CHARS)
    throw new TarnMediaError(IMAGE_EDIT_FAILED_TEXT, 'invalid_request')
  const { clock, newId } = client.phone
  const idempotencyKey = request.idempotencyKey?.trim() || newId()
  for (;;) {
    // A phone that slept meanwhile doesn't begin hours later what its user has given up.
    if (clock.now() - requestedAt >= START_TIMEOUT_MS + MEDIA_POLL_MS)
      throw new TarnMediaError(IMAGE_EDIT_FAILED_TEXT, 'start_timeout')
    try {
      const modelId = await resolveCapableImageModelId(client, request.modelId, signal)
      const body = jobRequestBody({ ...request, prompt, modelId, idempotencyKey })
      return await requestJob(client, MEDIA_JOBS_PATH, { body, signal })
    } catch (failure) {
      if (!isMediaRequestOutcomeUnknown(failure) || clock.now() - requestedAt >= START_TIMEOUT_MS)
        throw failure
    }
    await waitMs(clock, MEDIA_POLL_MS, signal)
  }
}

function jobRequestBody(request: ImageEditRequest): object {
  const { prompt, modelId, idempotencyKey, aspectRatio, referenceImages, parentJobId, conversationId } =
    request
  const { maskImage, background, outputFormat } = request
  return {
    prompt,
    modelId,
    idempotencyKey,
    ...(aspectRatio && aspectRatio !== 'auto' && { aspectRatio }),
    ...(referenceImages?.length && { referenceImages }),
    ...(maskImage && { maskImage }),
    ...(background && { background }),
    ...(outputFormat && { outputFormat }),
    ...(parentJobId && conversationId && { parentJobId }),
    ...(conversationId && { conversationId }),
  }
}

export function getMediaJob(client: MediaClient, jobId: string, signal?: AbortSignal): Promise<MediaJob> {
  return requestJob(client, `${MEDIA_JOBS_PATH}/${addressPart(jobId)}`, { signal })
}

async function requestJob(
  client: MediaClient,
  path: string,
  options: MediaRequestOptions,
): Promise<MediaJob> {
  const job = readValue(mediaJobShape, await readMediaJson(client, path, options), 'media.job')
  if (!job) throw new TarnMediaError(IMAGE_EDIT_FAILED_TEXT, 'invalid_job_response')
  return job
}

export interface MediaJobWaitOptions {
  /** Default 600 s. */
  timeoutMs?: number
  /** Default 3 s. */
  pollMs?: number
  signal?: AbortSignal
  onUpdate?: (job: MediaJob) => void
}

/**
 * Gives the job once it has settled, well or not. A lost answer says nothing of the job, and is asked for again. The
 * last word is the computer's: a phone that slept through the time limit looks once more before it gives up.
 */
export async function waitForMediaJob(
  client: MediaClient,
  started: MediaJob,
  { timeoutMs = MEDIA_JOB_TIMEOUT_MS, pollMs = MEDIA_POLL_MS, signal, onUpdate }: MediaJobWaitOptions = {},
): Promise<MediaJob> {
  const { clock } = client.phone
  const start = clock.now()
  let job = started
  while (!isMediaJobFinished(job)) {
    await waitMs(clock, pollMs, signal)
    try {
      job = await getMediaJob(client, job.jobId, signal)
      onUpdate?.(job)
    } catch (failure) {
      if (!isMediaRequestOutcomeUnknown(failure)) throw failure
    }
    if (!isMediaJobFinished(job) && clock.now() - start >= timeoutMs)
      throw new TarnMediaError(IMAGE_EDIT_FAILED_TEXT, 'observation_timeout')
  }
  return job
}

function waitMs(clock: Clock, ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const onAbort = () => {
      stopTimer()
      reject(signal?.reason ?? new Error('Aborted'))
    }
    const stopTimer = clock.after(ms, () => {
      signal?.removeEventListener('abort', onAbort)
      resolve()
    })
    if (signal?.aborted) onAbort()
    else signal?.addEventListener('abort', onAbort, { once: true })
  })
}
