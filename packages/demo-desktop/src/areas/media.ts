// The media service: makes pictures, changes those it is sent, and keeps everything that it made. A job takes its time,
// and is begun once for each key, however often a phone has to ask.
import { createHash, randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Clock } from '../clock.ts'
import type { Memory } from '../keep.ts'
import { repainted, reshaped, withoutBackground } from '../pictures/change.ts'
import { type Picture, readPng, writePng } from '../pictures/png.ts'
import { newPicture, sampleJobs, sampleResult } from '../samples/media/jobs.ts'
import type { Area, HttpAnswer, HttpQuestion } from '../service/area.ts'
import { type Fields, list, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Workspace } from '../workspace/workspace.ts'
import { fileAnswer } from './attachments.ts'

/** A large picture and its mask, as text. */
const JOB_LIMIT = 64 * 1_048_576
const LONGEST_PROMPT = 8000
const JOBS_A_DAY = 60
const DAY = 86_400_000
const BEGINS_AFTER_MS = 900
const TAKES_MS = 6000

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

const RATIOS: ReadonlyMap<string, number> = new Map([
  ['1:1', 1],
  ['3:4', 3 / 4],
  ['4:3', 4 / 3],
  ['16:9', 16 / 9],
  ['9:16', 9 / 16],
])

const FIELDS = new Set([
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

interface Job {
  jobId: string
  prompt: string
  kind: 'image' | 'video'
  parentJobId: string | null
  createdAt: number
  /** The rest only of those that were asked for by phones. */
  modelId?: string
  conversationId?: string
  aspectRatio?: string
  /** The key it was asked for under, and what was asked. */
  key?: string
  asked?: string
  endsAt?: number
  fails?: true
}

interface MediaPlace {
  folder: string
  memory: Memory
  workspace: Workspace
  clock: Clock
  speed: number
}

export function mediaArea({ folder, memory, workspace, clock, speed }: MediaPlace): Area {
  const kept = memory.value<Job[]>('media-jobs', () => sampleJobs(clock.now()))
  const results = path.join(folder, 'media')
  mkdirSync(results, { recursive: true })
  const fileOf = (jobId: string) => path.join(results, `${jobId}.png`)
  const jobNamed = (jobId: string) => kept.now.find(job => job.jobId === jobId)

  function statusOf({ createdAt, endsAt = 0, fails }: Job): string {
    const now = clock.now()
    if (now >= endsAt) return fails ? 'failed_terminal' : 'completed'
    return now < createdAt + BEGINS_AFTER_MS / speed ? 'queued' : 'running'
  }

  function told(job: Job) {
    const { jobId, kind, createdAt, conversationId, aspectRatio, modelId = MODELS[0]!.id } = job
    const status = statusOf(job)
    const address = `/api/tarn/media/assets/${jobId}/0`
    const isVideo = kind === 'video'
    const asset = { index: 0, kind, downloadPath: address, contentType: isVideo ? 'video/mp4' : 'image/png' }
    return {
      jobId,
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

  function start(fields: Fields): Job {
    const key = text(fields, 'idempotencyKey')
    const asked = createHash('sha256').update(JSON.stringify(fields)).digest('hex')
    const known = kept.now.find(job => job.key === key)
    if (known && known.asked !== asked) throw refused('idempotency_conflict', 409)
    if (known) return known

    const job = { ...checked(fields), jobId: `tarn_${randomUUID()}`, key, asked }
    const today = kept.now.filter(({ key: paid, createdAt }) => paid && createdAt > clock.now() - DAY)
    if (today.length >= JOBS_A_DAY) throw refused('insufficient_credits', 402)
    if (!job.fails) keep(job.jobId, made(fields, job))
    kept.record([...kept.now, job])
    return job
  }

  function checked(fields: Fields): Omit<Job, 'jobId'> {
    const unknown = Object.keys(fields).find(name => !FIELDS.has(name))
    if (unknown) throw refused('invalid_request', 400, `Unknown field "${unknown}".`)
    const prompt = text(fields, 'prompt').trim()
    if (!prompt || prompt.length > LONGEST_PROMPT) throw refused('invalid_request', 400)
    const model = MODELS.find(({ id }) => id === fields.modelId)
    if (model?.kind !== 'image') throw refused('unsupported_model', 400)
    if (!model.available) throw refused('model_unavailable', 409)
    if (fields.maskImage && !model.supportsMaskEdits) throw refused('mask_edits_not_supported', 400)
    if (fields.background && !model.supportsTransparentBackground)
      throw refused('transparent_background_not_supported', 400)
    const aspectRatio = optionalText(fields, 'aspectRatio')
    if (aspectRatio && !RATIOS.has(aspectRatio)) throw refused('unsupported_aspect_ratio', 400)
    const isPng = [undefined, 'png'].includes(optionalText(fields, 'outputFormat'))
    if (!isPng || ![undefined, 'transparent'].includes(optionalText(fields, 'background')))
      throw refused('invalid_request', 400)
    const parentJobId = optionalText(fields, 'parentJobId') ?? null
    if (parentJobId && !jobNamed(parentJobId)) throw refused('parent_not_found', 404)
    const conversationId = optionalText(fields, 'conversationId')
    // A picture outlives the chat that it was made in.
    const isKnown =
      workspace.thread(conversationId ?? '') || kept.now.some(job => job.conversationId === conversationId)
    if (conversationId && !isKnown) throw refused('conversation_not_found', 404)
    const now = clock.now()
    return {
      prompt,
      kind: 'image',
      parentJobId,
      createdAt: now,
      endsAt: now + TAKES_MS / speed,
      modelId: model.id,
      ...(conversationId && { conversationId }),
      ...(aspectRatio && { aspectRatio }),
      ...(/\bfail\b|失败/i.test(prompt) && { fails: true }),
    }
  }

  /** The picture is made at once, and shown when its time has come: a desktop that dies meanwhile has it still. */
  function made(fields: Fields, { prompt, parentJobId, aspectRatio }: Omit<Job, 'jobId'>): Buffer {
    const [reference, ...others] = list(fields, 'referenceImages')
    if (others.length > 0) throw refused('too_many_references', 400)
    const ratio = RATIOS.get(aspectRatio ?? '')
    const mask = optionalText(fields, 'maskImage')
    const before = reference ? pictureIn(reference) : parentJobId ? readPng(resultOf(parentJobId)) : null
    if (!before) {
      if (mask || fields.background) throw refused('reference_required', 400)
      return newPicture(prompt, ratio ?? 1)
    }
    if (mask) return writePng(repainted(before, paintedIn(pictureIn(mask), before), prompt))
    if (fields.background) return writePng(withoutBackground(before))
    return writePng(ratio ? reshaped(before, ratio) : repainted(before, () => true, prompt))
  }

  function keep(jobId: string, result: Buffer): void {
    writeFileSync(`${fileOf(jobId)}.new`, result)
    renameSync(`${fileOf(jobId)}.new`, fileOf(jobId))
  }

  function resultOf(jobId: string): Buffer {
    const job = jobNamed(jobId)
    if (!job || statusOf(job) !== 'completed') throw refused('not_found', 404)
    if (existsSync(fileOf(jobId))) return readFileSync(fileOf(jobId))
    const result = sampleResult(jobId)
    if (!result) throw refused('not_found', 404)
    if (job.kind === 'image') keep(jobId, result)
    return result
  }

  /** By time, so that what is made between two pages moves nothing. */
  function history(asked: URLSearchParams) {
    const limit = Number(asked.get('limit') ?? 24)
    const kind = asked.get('kind')
    if (!Number.isInteger(limit) || limit < 1 || limit > 99) throw refused('invalid_limit', 400)
    if (kind !== null && kind !== 'image' && kind !== 'video') throw refused('invalid_kind', 400)
    const cursor = asked.get('cursor')
    const last = cursor === null ? null : jobNamed(cursor)
    if (last === undefined) throw refused('invalid_cursor', 400)
    const older = kept.now
      .filter(job => (!kind || job.kind === kind) && statusOf(job) === 'completed')
      .sort(byTime)
      .filter(job => !last || byTime(last, job) < 0)
    const jobs = older.slice(0, limit)
    return {
      account: ACCOUNT,
      jobs: jobs.map(told),
      nextCursor: older.length > limit ? jobs[limit - 1]!.jobId : null,
    }
  }

  const answering =
    (answer: (question: HttpQuestion) => HttpAnswer | Promise<HttpAnswer>) =>
    async (question: HttpQuestion): Promise<HttpAnswer> => {
      try {
        return await answer(question)
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        const { status = 400, code = 'invalid_request' } = error.details
        return { status, body: { error: { code, message: error.message } } }
      }
    }

  return {
    routes: [
      {
        at: 'GET /api/tarn/media/history',
        answer: answering(({ url }) => ({ body: history(url.searchParams) })),
      },
      {
        at: 'GET /api/tarn/media/jobs',
        answer: answering(() => ({
          body: { account: ACCOUNT, models: MODELS, jobs: [...kept.now].sort(byTime).slice(0, 24).map(told) },
        })),
      },
      {
        at: 'POST /api/tarn/media/jobs',
        answer: answering(async ({ json }) => ({ body: told(start(await json(JOB_LIMIT))) })),
      },
      {
        at: 'GET /api/tarn/media/jobs/*',
        answer: answering(({ url }) => {
          const job = jobNamed(partsOf(url)[0] ?? '')
          if (!job) throw refused('not_found', 404)
          return { body: told(job) }
        }),
      },
      {
        at: 'GET /api/tarn/media/assets/*',
        answer: answering(({ url }) => {
          const [jobId = '', index, ...more] = partsOf(url)
          if (index !== '0' || more.length > 0) throw refused('not_found', 404)
          const isVideo = jobNamed(jobId)?.kind === 'video'
          const [type, name] = isVideo ? ['video/mp4', `${jobId}.mp4`] : ['image/png', `${jobId}.png`]
          return fileAnswer(resultOf(jobId), type, name, url)
        }),
      },
    ],
  }
}

const ACCOUNT = { id: 'keeper', realm: 'demo' }

const byTime = (one: Job, other: Job) =>
  other.createdAt - one.createdAt || (one.jobId < other.jobId ? 1 : one.jobId > other.jobId ? -1 : 0)

/** What follows "/api/tarn/media/jobs/" or "…/assets/". */
function partsOf(url: URL): string[] {
  try {
    return url.pathname.split('/').slice(5).map(decodeURIComponent)
  } catch {
    return []
  }
}

function refused(
  code: string,
  status: number,
  message = 'The media service rejected this request.',
): Refusal {
  return new Refusal(message, { code, status })
}

function pictureIn(value: unknown): Picture {
  const [, type, packed] = /^data:image\/([\w.+-]+);base64,([\w+/]+=*)$/.exec(String(value)) ?? []
  if (!packed) throw refused('invalid_image', 400)
  if (type !== 'png') throw refused('unsupported_image_format', 415)
  return readPng(Buffer.from(packed, 'base64'))
}

/** Transparent pixels of the mask are the ones that change. */
function paintedIn(mask: Picture, { width, height }: Picture): (pixel: number) => boolean {
  if (mask.width !== width || mask.height !== height) throw refused('mask_size_mismatch', 400)
  const isPainted = (pixel: number) => mask.pixels[pixel * 4 + 3]! < 128
  for (let pixel = 0; pixel < width * height; pixel++) if (isPainted(pixel)) return isPainted
  throw refused('empty_mask', 400)
}
