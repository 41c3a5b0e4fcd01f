// Shapes of the media service's responses: jobs that create pictures and videos, their results, and the available
// models.
import {
  flag,
  id,
  list,
  nullable,
  number,
  optional,
  or,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'

const assetShape = record({
  /** A path on the computer's own web server if it starts with a slash. */
  downloadPath: text,
  /** Position among the results of the job. */
  index: number,
  kind: optional(text),
  contentType: optional(text),
})
/** A file that a job created. */
export type MediaAsset = ShapeValue<typeof assetShape>

/**
 * `status` is "queued" or "running" while the service works on the job. Any other value means that the job has ended.
 */
export const mediaJobShape = record({
  jobId: id,
  revision: optional(number),
  /** The chat that the job belongs to. */
  conversationId: optional(text),
  /** The job whose picture this job edited. */
  parentJobId: nullable(text),
  status: or(text, 'queued'),
  prompt: or(text, ''),
  createdAt: or(text, new Date(0).toISOString()),
  modelId: or(text, ''),
  imageUrls: or(list(text), []),
  videoUrls: optional(list(text)),
  /** "video" if the job creates a video. */
  operation: optional(text),
  persistenceStatus: optional(text),
  assets: optional(list(assetShape)),
  errorCode: optional(text),
  /** The service's own error message. */
  errorMessage: optional(text),
  aspectRatio: optional(text),
})
export type MediaJob = ShapeValue<typeof mediaJobShape>

const mediaGenerationModelShape = record({
  id: text,
  label: text,
  /** "image" or "video". */
  kind: optional(text),
  /** Whether the model can be used now. */
  available: optional(flag),
  supportsMaskEdits: optional(flag),
  supportsTransparentBackground: optional(flag),
  supportsReferences: optional(flag),
})
export type MediaModel = ShapeValue<typeof mediaGenerationModelShape>

const accountShape = record({ id: text, realm: text })
/** The account that owns the pictures. */
export type MediaAccount = ShapeValue<typeof accountShape>

export const mediaCatalogShape = record({
  account: or<MediaAccount | null>(accountShape, null),
  models: or(list(mediaGenerationModelShape), []),
  jobs: or(list(mediaJobShape), []),
  nextCursor: nullable(text),
  errorCode: optional(text),
})
export type MediaCatalog = ShapeValue<typeof mediaCatalogShape>

export const mediaHistoryPageShape = record({
  account: or<MediaAccount | null>(accountShape, null),
  jobs: or(list(mediaJobShape), []),
  /** Null on the last page. */
  nextCursor: or<string | null>(id, null),
})
export type MediaHistoryPage = ShapeValue<typeof mediaHistoryPageShape>

export function isVideoJob({ operation, videoUrls = [], imageUrls }: MediaJob): boolean {
  return operation === 'video' || (videoUrls.length > 0 && imageUrls.length === 0)
}

/** False for videos, and for jobs that have failed or are still running. */
export function hasPicture(job: MediaJob): boolean {
  return !isVideoJob(job) && (job.imageUrls.length > 0 || Boolean(job.assets?.length))
}

export function isMediaJobFinished({ status }: Pick<MediaJob, 'status'>): boolean {
  return status !== 'queued' && status !== 'running'
}
