// The media service generates and edits images, and stores the results. Each job takes some time. A phone that repeats
// its request with the same idempotency key gets the existing job.
import { createHash, randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Clock } from '../clock.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import { changeAspectRatio, editPictureRegion, removeBackground } from '../pictures/editPicture.ts'
import { decodePng, encodePng, type RgbaPicture } from '../pictures/png.ts'
import { createSampleMediaJobs, generatePng, readSampleJobResult } from '../samples/media/jobs.ts'
import type { ApiEndpoints, HttpRequest, HttpResponse } from '../service/endpoints.ts'
import { type JsonObject, readListField, readOptionalTextField, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import { createFileResponse } from './attachments.ts'

/** Maximum size of a request for a job. Enough for a large image and its mask, encoded as text. */
const MAX_JOB_BYTES = 64 * 1_048_576
const MAX_PROMPT_LENGTH = 8000
const MAX_JOBS_PER_DAY = 60
const DAY_MS = 86_400_000
const QUEUE_DURATION_MS = 900
/**
 * Counted from the request, so it includes the time in the queue: at speed 1 a job is queued for
 * 900 ms and runs for 5100 ms.
 */
const JOB_DURATION_MS = 6000

/**
 * The order matters: the first model is the one reported for image jobs that have none recorded,
 * such as samples.
 */
const MODELS = [
  {
    id: 'gpt-image-2-official',
    label: 'GPT Image 2',
    kind: 'image',
    available: true,
    supportsMaskEdits: true,
    supportsTransparentBackground: true,
    supportsReferences: true,
  },
  {
    id: 'quick-sketch',
    label: 'Quick sketch',
    kind: 'image',
    available: true,
    supportsMaskEdits: false,
    supportsTransparentBackground: false,
    supportsReferences: true,
  },
  { id: 'large-format', label: 'Large format', kind: 'image', available: false },
  { id: 'short-film', label: 'Short film', kind: 'video', available: true },
]

/**
 * Width divided by height. A ratio that isn't a key here is refused.
 */
const ASPECT_RATIOS: ReadonlyMap<string, number> = new Map([
  ['1:1', 1],
  ['3:4', 3 / 4],
  ['4:3', 4 / 3],
  ['16:9', 16 / 9],
  ['9:16', 9 / 16],
])

/**
 * A request with any other field is rejected as a whole, so a new field has to be added here
 * before readJob can accept it.
 */
const JOB_FIELDS = new Set([
  'prompt',
  'modelId',
  'idempotencyKey',
  'aspectRatio',
  'referenceImages',
  'maskImage',
  'background',
  'outputFormat',
  'parentJobId',
  'conversationId',
])

/**
 * The status isn't stored. It follows from `createdAt`, `endsAt` and `fails` whenever somebody
 * asks.
 */
interface Job {
  jobId: string
  prompt: string
  kind: 'image' | 'video'
  parentJobId: string | null
  createdAt: number
  /** The fields below are set only for jobs that phones requested, not for samples. */
  modelId?: string
  conversationId?: string
  aspectRatio?: string
  /** `key` is the idempotency key of the request, and `asked` is a hash of the request's content. */
  key?: string
  asked?: string
  endsAt?: number
  fails?: true
}

interface MediaDependencies {
  folder: string
  storage: DesktopStateStorage
  workspace: DesktopWorkspace
  clock: Clock
  speed: number
}

export function mediaGenerationEndpoints({
  folder,
  storage,
  workspace,
  clock,
  speed,
}: MediaDependencies): ApiEndpoints {
  // New jobs are appended and recorded as a new array, so the stored order is not the display
  // order; both lists sort for themselves.
  const store = storage.openValueStore<Job[]>('media-jobs', () => createSampleMediaJobs(clock.now()))
  const resultFolder = path.join(folder, 'media')
  mkdirSync(resultFolder, { recursive: true })
  const resultPath = (jobId: string) => path.join(resultFolder, `${jobId}.png`)
  const findJob = (jobId: string) => store.current.find(job => job.jobId === jobId)

  // Needs no timer, as the clock alone decides. At speed 2, a job created at 10,000 is queued
  // until 10,450, runs until 13,000 and has then completed or failed. Samples have no `endsAt`, so
  // the default 0 makes them completed.
  function statusOf({ createdAt, endsAt = 0, fails }: Job): string {
    const now = clock.now()
    if (now >= endsAt) return fails ? 'failed_terminal' : 'completed'
    return now < createdAt + QUEUE_DURATION_MS / speed ? 'queued' : 'running'
  }

  // Describes a job as it is at this moment. The asset's address appears once the job is
  // completed, and error fields appear once it has failed.
  function jobResponse(job: Job) {
    const { jobId, kind, createdAt, conversationId, aspectRatio, modelId = MODELS[0]!.id } = job
    const status = statusOf(job)
    const address = `/api/tarn/media/assets/${jobId}/0`
    const isVideo = kind === 'video'
    const asset = { index: 0, kind, downloadPath: address, contentType: isVideo ? 'video/mp4' : 'image/png' }
    return {
      jobId,
      // Increases with each new status: 1 while queued, 2 while running, 3 when the job has ended.
      revision: ['queued', 'running'].indexOf(status) + 1 || 3,
      parentJobId: job.parentJobId,
      status,
      prompt: job.prompt,
      createdAt: new Date(createdAt).toISOString(),
      modelId: isVideo ? 'short-film' : modelId,
      operation: isVideo ? 'video' : job.parentJobId ? 'edit' : 'generate',
      imageUrls: [],
      ...(conversationId && { conversationId }),
      ...(aspectRatio && { aspectRatio }),
      ...(status === 'completed' && { assets: [asset], persistenceStatus: 'persisted' }),
      ...(status === 'failed_terminal' && {
        errorCode: 'generation_failed',
        errorMessage: 'The picture couldn’t be created.',
      }),
    }
  }

  // Runs without a pause from looking up the key to recording the job, so two simultaneous
  // requests with one key can't both create a job. An await in between would break this.
  function startJob(fields: JsonObject): Job {
    const key = readTextField(fields, 'idempotencyKey')
    // The hash covers the fields in the order they were sent, so a repeat has to send the same
    // content in the same order to count as the same request.
    const requestHash = createHash('sha256').update(JSON.stringify(fields)).digest('hex')
    const existing = store.current.find(job => job.key === key)
    if (existing && existing.asked !== requestHash) throw mediaError('idempotency_conflict', 409)
    // Returned before validation and the credit check, so a repeat still gets its job when the
    // day's credit is gone.
    if (existing) return existing

    const job = { ...readJob(fields), jobId: `tarn_${randomUUID()}`, key, asked: requestHash }
    // Samples have no key and cost nothing. The window moves with the clock: a job stops counting
    // 24 hours after its creation, not at midnight.
    const recentJobs = store.current.filter(
      ({ key: idempotencyKey, createdAt }) => idempotencyKey && createdAt > clock.now() - DAY_MS,
    )
    if (recentJobs.length >= MAX_JOBS_PER_DAY) throw mediaError('insufficient_credits', 402)
    // The picture is stored before the job is recorded. If creating or saving it throws, no job is
    // left behind and no credit is used. Jobs that are meant to fail get no file but do count.
    if (!job.fails) saveResult(job.jobId, createPicture(fields, job))
    store.record([...store.current, job])
    return job
  }

  // Checks everything except the images themselves. The order of the checks decides which error a
  // request with several mistakes gets.
  function readJob(fields: JsonObject): Omit<Job, 'jobId'> {
    const unknownField = Object.keys(fields).find(name => !JOB_FIELDS.has(name))
    if (unknownField) throw mediaError('invalid_request', 400, `Unknown field "${unknownField}".`)
    const prompt = readTextField(fields, 'prompt').trim()
    if (!prompt || prompt.length > MAX_PROMPT_LENGTH) throw mediaError('invalid_request', 400)
    const model = MODELS.find(({ id }) => id === fields.modelId)
    // An unknown id gives undefined, which fails this comparison just as a video model does.
    if (model?.kind !== 'image') throw mediaError('unsupported_model', 400)
    if (!model.available) throw mediaError('model_unavailable', 409)
    if (fields.maskImage && !model.supportsMaskEdits) throw mediaError('mask_edits_not_supported', 400)
    if (fields.background && !model.supportsTransparentBackground)
      throw mediaError('transparent_background_not_supported', 400)
    const aspectRatio = readOptionalTextField(fields, 'aspectRatio')
    if (aspectRatio && !ASPECT_RATIOS.has(aspectRatio)) throw mediaError('unsupported_aspect_ratio', 400)
    const isPng = [undefined, 'png'].includes(readOptionalTextField(fields, 'outputFormat'))
    if (!isPng || ![undefined, 'transparent'].includes(readOptionalTextField(fields, 'background')))
      throw mediaError('invalid_request', 400)
    const parentJobId = readOptionalTextField(fields, 'parentJobId') ?? null
    if (parentJobId && !findJob(parentJobId)) throw mediaError('parent_not_found', 404)
    const conversationId = readOptionalTextField(fields, 'conversationId')
    // Images are kept when their chat is deleted. So also accept the id of a deleted chat if an earlier job belongs to
    // it.
    const isKnown =
      workspace.findThreadStore(conversationId ?? '') ||
      store.current.some(job => job.conversationId === conversationId)
    if (conversationId && !isKnown) throw mediaError('conversation_not_found', 404)
    // Read once, so that `createdAt` and `endsAt` are exactly one job duration apart.
    const now = clock.now()
    // The word “fail” has to stand alone to make a job fail: “This must fail” does, “failure”
    // doesn't. The Chinese word counts anywhere in the prompt.
    return {
      prompt,
      kind: 'image',
      parentJobId,
      createdAt: now,
      endsAt: now + JOB_DURATION_MS / speed,
      modelId: model.id,
      ...(conversationId && { conversationId }),
      ...(aspectRatio && { aspectRatio }),
      ...(/\bfail\b|失败/i.test(prompt) && { fails: true }),
    }
  }

  /**
   * Creates the image as soon as the phone requests it, although the phone gets it later. This way, the image isn't
   * lost if the desktop is killed.
   */
  function createPicture(
    fields: JsonObject,
    { prompt, parentJobId, aspectRatio }: Omit<Job, 'jobId'>,
  ): Buffer {
    const [reference, ...others] = readListField(fields, 'referenceImages')
    if (others.length > 0) throw mediaError('too_many_references', 400)
    const ratio = ASPECT_RATIOS.get(aspectRatio ?? '')
    const mask = readOptionalTextField(fields, 'maskImage')
    // A picture sent along wins over the parent's. The parent's result is read only without one,
    // and then the parent must be completed.
    const original = reference
      ? decodePicture(reference)
      : parentJobId
        ? decodePng(readResult(parentJobId))
        : null
    // A mask or a background removal needs a picture to work on; a prompt alone produces a new
    // one, square unless a ratio is given.
    if (!original) {
      if (mask || fields.background) throw mediaError('reference_required', 400)
      return generatePng(prompt, ratio ?? 1)
    }
    // The first case that applies decides: mask, then background, then aspect ratio. With none of
    // them, the prompt is applied to every pixel.
    if (mask)
      return encodePng(
        editPictureRegion(original, createEditableCheck(decodePicture(mask), original), prompt),
      )
    if (fields.background) return encodePng(removeBackground(original))
    return encodePng(
      ratio ? changeAspectRatio(original, ratio) : editPictureRegion(original, () => true, prompt),
    )
  }

  // Writes under a temporary name and then renames, so an interrupted write leaves no partial
  // picture at the final path, where readResult takes an existing file as finished.
  function saveResult(jobId: string, result: Buffer): void {
    writeFileSync(`${resultPath(jobId)}.new`, result)
    renameSync(`${resultPath(jobId)}.new`, resultPath(jobId))
  }

  function readResult(jobId: string): Buffer {
    const job = findJob(jobId)
    // Pictures exist on disk before their job ends, so this check is what holds them back.
    // Unknown, unfinished and failed jobs get the same answer.
    if (!job || statusOf(job) !== 'completed') throw mediaError('not_found', 404)
    if (existsSync(resultPath(jobId))) return readFileSync(resultPath(jobId))
    const result = readSampleJobResult(jobId)
    if (!result) throw mediaError('not_found', 404)
    // A sample picture is kept, so the next request finds the file. Videos aren't, since the
    // stored files are named as PNG.
    if (job.kind === 'image') saveResult(jobId, result)
    return result
  }

  /**
   * Returns one page of the job list. The cursor is a job's id instead of an offset, so that new jobs don't shift the
   * next page.
   */
  function listHistory(params: URLSearchParams) {
    const limit = Number(params.get('limit') ?? 24)
    const kind = params.get('kind')
    // Text that is no number becomes NaN and fails the integer check, so 1 to 99 are the accepted
    // values.
    if (!Number.isInteger(limit) || limit < 1 || limit > 99) throw mediaError('invalid_limit', 400)
    if (kind !== null && kind !== 'image' && kind !== 'video') throw mediaError('invalid_kind', 400)
    const cursor = params.get('cursor')
    // Null means that no cursor was sent, undefined that it names no job; the second is an error.
    const cursorJob = cursor === null ? null : findJob(cursor)
    if (cursorJob === undefined) throw mediaError('invalid_cursor', 400)
    // The first filter makes a new array, so sorting doesn't reorder the stored jobs. The last
    // filter keeps what comes strictly after the cursor's job, which is therefore not repeated.
    const older = store.current
      .filter(job => (!kind || job.kind === kind) && statusOf(job) === 'completed')
      .sort(byNewest)
      .filter(job => !cursorJob || byNewest(cursorJob, job) < 0)
    // `older` still holds everything that is left, so its length shows whether another page
    // follows. With 25 jobs and a limit of 24, the cursor is the 24th job; with 24 jobs it is
    // null.
    const jobs = older.slice(0, limit)
    return {
      account: ACCOUNT,
      jobs: jobs.map(jobResponse),
      nextCursor: older.length > limit ? jobs[limit - 1]!.jobId : null,
    }
  }

  const withErrorResponse =
    (handler: (request: HttpRequest) => HttpResponse | Promise<HttpResponse>) =>
    async (request: HttpRequest): Promise<HttpResponse> => {
      try {
        // The await is needed here: without it, a rejected promise would leave the try block and
        // miss the catch.
        return await handler(request)
      } catch (error) {
        // Errors of other kinds are passed on; turning them into a 400 would blame the phone for a
        // failure of the desktop.
        if (!(error instanceof RequestError)) throw error
        const { status = 400, code = 'invalid_request' } = error.details
        return { status, body: { error: { code, message: error.message } } }
      }
    }

  return {
    routes: [
      {
        pattern: 'GET /api/tarn/media/history',
        respond: withErrorResponse(({ url }) => ({ body: listHistory(url.searchParams) })),
      },
      {
        pattern: 'GET /api/tarn/media/jobs',
        respond: withErrorResponse(() => ({
          body: {
            account: ACCOUNT,
            models: MODELS,
            jobs: [...store.current].sort(byNewest).slice(0, 24).map(jobResponse),
          },
        })),
      },
      {
        pattern: 'POST /api/tarn/media/jobs',
        respond: withErrorResponse(async ({ json }) => ({
          body: jobResponse(startJob(await json(MAX_JOB_BYTES))),
        })),
      },
      {
        pattern: 'GET /api/tarn/media/jobs/*',
        respond: withErrorResponse(({ url }) => {
          const job = findJob(pathSegments(url)[0] ?? '')
          if (!job) throw mediaError('not_found', 404)
          return { body: jobResponse(job) }
        }),
      },
      {
        pattern: 'GET /api/tarn/media/assets/*',
        respond: withErrorResponse(({ url }) => {
          const [jobId = '', index, ...more] = pathSegments(url)
          // A job has a single asset, so any index but 0 and any further path segment is not
          // found.
          if (index !== '0' || more.length > 0) throw mediaError('not_found', 404)
          const isVideo = findJob(jobId)?.kind === 'video'
          const [type, name] = isVideo ? ['video/mp4', `${jobId}.mp4`] : ['image/png', `${jobId}.png`]
          return createFileResponse(readResult(jobId), type, name, url)
        }),
      },
    ],
  }
}

const ACCOUNT = { id: 'keeper', realm: 'demo' }

/**
 * Newest first, and for equal times the greater id first, so “tarn_b” precedes “tarn_a”. Without
 * this tie-break, jobs created in the same millisecond as the cursor's job would be missing from
 * the next page.
 */
const byNewest = (one: Job, other: Job) =>
  other.createdAt - one.createdAt || (one.jobId < other.jobId ? 1 : one.jobId > other.jobId ? -1 : 0)

/** Returns the path segments after "/api/tarn/media/jobs/" or "/api/tarn/media/assets/". */
function pathSegments(url: URL): string[] {
  try {
    // The path starts with a slash, so the first part is empty and the id is at position 5:
    // “/api/tarn/media/assets/x/0” gives “x” and “0”.
    return url.pathname.split('/').slice(5).map(decodeURIComponent)
  } catch {
    // Decoding throws on a malformed percent sign. The empty list leads callers to their usual
    // 404.
    return []
  }
}

function mediaError(
  code: string,
  status: number,
  message = 'The media service rejected this request.',
): RequestError {
  return new RequestError(message, { code, status })
}

function decodePicture(value: unknown): RgbaPicture {
  // The fallback to an empty list covers text that is no image data URL. The type is captured
  // apart from the data, so a well-formed JPEG gets the 415 below instead of the general error.
  const [, type, packed] = /^data:image\/([\w.+-]+);base64,([\w+/]+=*)$/.exec(String(value)) ?? []
  if (!packed) throw mediaError('invalid_image', 400)
  if (type !== 'png') throw mediaError('unsupported_image_format', 415)
  return decodePng(Buffer.from(packed, 'base64'))
}

/**
 * Returns a function that checks whether a pixel may be edited, which is only allowed where the mask is transparent.
 */
function createEditableCheck(mask: RgbaPicture, { width, height }: RgbaPicture): (pixel: number) => boolean {
  // One pixel number is used for both pictures, so equal sizes are required, not just an equal
  // number of pixels.
  if (mask.width !== width || mask.height !== height) throw mediaError('mask_size_mismatch', 400)
  // The fourth byte of a pixel is its alpha; values from 0 to 127 count as transparent.
  const isEditable = (pixel: number) => mask.pixels[pixel * 4 + 3]! < 128
  // Stops at the first editable pixel. A mask without one would change nothing, so it is refused.
  for (let pixel = 0; pixel < width * height; pixel++) if (isEditable(pixel)) return isEditable
  throw mediaError('empty_mask', 400)
}
