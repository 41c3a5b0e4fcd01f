// Requests new or edited pictures from the media service, and waits for them. Jobs cost money, so a lost response must
// never lead to a second job.

import { addressPart } from '@tarn/shared/addressPart'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import type { Clock } from '../clock'
import { readValue } from '../shapes/shapes'
import type { ImageEditRequest } from './imageEditRequest'
import type { MediaClient } from './mediaClient'
import { IMAGE_EDIT_FAILED_TEXT, isMediaRequestOutcomeUnknown, TarnMediaError } from './mediaErrors'
import { isMediaJobFinished, type MediaJob, mediaJobShape } from './mediaGenerationShapes'
import { MEDIA_JOBS_PATH, resolveCapableImageModelId } from './mediaHistory'
import { MEDIA_REQUEST_TIMEOUT_MS, type MediaRequestOptions, readMediaJson } from './readMediaJson'

const MAX_PROMPT_CHARS = 8000
export const MEDIA_POLL_MS = 3000
export const MEDIA_JOB_TIMEOUT_MS = 600_000
/** How long a job is checked after the phone has slept, even if the time limit has passed in the meantime. */
const MIN_WAIT_AFTER_SLEEP_MS = 60_000
/**
 * How long the app tries to start a job. If the computer is away for longer, the user is told and can try again later.
 */
const START_TIMEOUT_MS = 60_000

/**
 * Starts a job. If the response is lost, the request is repeated with the same key, so that the service doesn't start a
 * second job. Callers that retry after a failure with `isMediaRequestOutcomeUnknown` must also use the same key.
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
    // The phone may have slept in the meantime. Don't start a job hours after the user requested it.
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
 * Resolves when the job has ended, successfully or not. After a lost response, the status is requested again. If the
 * phone slept past the time limit, the status is checked for another minute, because the phone may wake up before its
 * network.
 */
export async function waitForMediaJob(
  client: MediaClient,
  started: MediaJob,
  { timeoutMs = MEDIA_JOB_TIMEOUT_MS, pollMs = MEDIA_POLL_MS, signal, onUpdate }: MediaJobWaitOptions = {},
): Promise<MediaJob> {
  const { clock } = client.phone
  let deadline = clock.now() + timeoutMs
  let job = started
  while (!isMediaJobFinished(job)) {
    const checkStartedAt = clock.now()
    await waitMs(clock, pollMs, signal)
    try {
      job = await getMediaJob(client, job.jobId, signal)
      onUpdate?.(job)
    } catch (failure) {
      if (!isMediaRequestOutcomeUnknown(failure)) throw failure
    }
    const now = clock.now()
    const hasSlept = now - checkStartedAt > pollMs + 2 * MEDIA_REQUEST_TIMEOUT_MS
    if (hasSlept) deadline = Math.max(deadline, now + MIN_WAIT_AFTER_SLEEP_MS)
    if (!isMediaJobFinished(job) && now >= deadline)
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
