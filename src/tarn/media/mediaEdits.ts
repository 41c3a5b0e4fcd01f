// Has the media service make or change a picture, and waits for it. It is paid for: whatever gets lost on the way, one
// request is made once.

import { addressPart } from '@tarn/shared/addressPart'
import { onlyVisible } from '@/i18n/visibleText'
import type { Clock } from '../clock'
import { read } from '../shapes/shapes'
import type { ImageEditRequest } from './imageEditRequest'
import { isSettled, type MediaJob, mediaJob } from './jobs'
import type { MediaClient } from './mediaClient'
import { EDIT_FAILED, isOutcomeUnknown, TarnMediaError } from './mediaErrors'
import { MEDIA_JOBS_PATH, resolveCapableImageModelId } from './mediaHistory'
import { type MediaQuestion, readMediaJson } from './readMediaJson'

const LONGEST_PROMPT = 8000
export const MEDIA_POLL_MS = 3000
export const MEDIA_JOB_TIMEOUT_MS = 600_000
/** A computer that is away longer than this is told of to the user, who asks again when he likes. */
const START_PATIENCE_MS = 60_000

/**
 * Starts a job. Where no answer comes, it is asked for again under the same key, so that the service doesn't begin a
 * second one. `askedAt` is when the user asked for it. The caller who tries again after a failure with `isOutcomeUnknown` sends the same key as well.
 */
export async function generateOrEditMedia(
  client: MediaClient,
  request: ImageEditRequest,
  signal?: AbortSignal,
  askedAt = client.phone.clock.now(),
): Promise<MediaJob> {
  const prompt = onlyVisible(request.prompt).trim()
  if (!prompt || prompt.length > LONGEST_PROMPT) throw new TarnMediaError(EDIT_FAILED, 'invalid_request')
  const { clock, newId } = client.phone
  const idempotencyKey = request.idempotencyKey?.trim() || newId()
  for (;;) {
    // A phone that slept meanwhile doesn't begin hours later what its user has given up.
    if (clock.now() - askedAt >= START_PATIENCE_MS + MEDIA_POLL_MS)
      throw new TarnMediaError(EDIT_FAILED, 'start_timeout')
    try {
      const modelId = await resolveCapableImageModelId(client, request.modelId, signal)
      const body = jobFor({ ...request, prompt, modelId, idempotencyKey })
      return await askForJob(client, MEDIA_JOBS_PATH, { body, signal })
    } catch (failure) {
      if (!isOutcomeUnknown(failure) || clock.now() - askedAt >= START_PATIENCE_MS) throw failure
    }
    await waitMs(clock, MEDIA_POLL_MS, signal)
  }
}

function jobFor(request: ImageEditRequest): object {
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
  return askForJob(client, `${MEDIA_JOBS_PATH}/${addressPart(jobId)}`, { signal })
}

async function askForJob(client: MediaClient, path: string, question: MediaQuestion): Promise<MediaJob> {
  const job = read(mediaJob, await readMediaJson(client, path, question), 'media.job')
  if (!job) throw new TarnMediaError(EDIT_FAILED, 'invalid_job_response')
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
  while (!isSettled(job)) {
    await waitMs(clock, pollMs, signal)
    try {
      job = await getMediaJob(client, job.jobId, signal)
      onUpdate?.(job)
    } catch (failure) {
      if (!isOutcomeUnknown(failure)) throw failure
    }
    if (!isSettled(job) && clock.now() - start >= timeoutMs)
      throw new TarnMediaError(EDIT_FAILED, 'observation_timeout')
  }
  return job
}

function waitMs(clock: Clock, ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const aborted = () => {
      stopTimer()
      reject(signal?.reason ?? new Error('Aborted'))
    }
    const stopTimer = clock.after(ms, () => {
      signal?.removeEventListener('abort', aborted)
      resolve()
    })
    if (signal?.aborted) aborted()
    else signal?.addEventListener('abort', aborted, { once: true })
  })
}
