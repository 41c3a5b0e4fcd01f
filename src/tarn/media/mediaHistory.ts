// Lists what the media service has created, and the models that it offers.
import { readValue } from '../shapes/shapes'
import type { MediaClient } from './mediaClient'
import {
  IMAGE_EDIT_FAILED_TEXT,
  IMAGE_EDITING_UNAVAILABLE_TEXT,
  MEDIA_HISTORY_FAILED_TEXT,
  TarnMediaError,
} from './mediaErrors'
import {
  type MediaCatalog,
  type MediaHistoryPage,
  type MediaModel,
  mediaCatalogShape,
  mediaHistoryPageShape,
} from './mediaGenerationShapes'
import { readMediaJson } from './readMediaJson'

const MEDIA_HISTORY_PATH = '/api/tarn/media/history'
export const MEDIA_JOBS_PATH = '/api/tarn/media/jobs'
const DEFAULT_HISTORY_LIMIT = 24
const MAX_HISTORY_LIMIT = 99

export interface MediaHistoryOptions {
  /** Defaults to 24. The service returns at most 99. */
  limit?: number
  /** Defaults to both. */
  kind?: 'image' | 'video'
  /** The `nextCursor` of the previous page. */
  cursor?: string | null
  signal?: AbortSignal
}

/** Loads one page, newest first. */
export async function listMediaHistory(
  client: MediaClient,
  { limit = DEFAULT_HISTORY_LIMIT, kind, cursor, signal }: MediaHistoryOptions = {},
): Promise<MediaHistoryPage> {
  const query = new URLSearchParams({
    limit: String(Math.min(MAX_HISTORY_LIMIT, Math.max(1, Math.round(limit)))),
    ...(kind && { kind }),
    ...(cursor && { cursor }),
  })
  const response = await readMediaJson(client, `${MEDIA_HISTORY_PATH}?${query}`, { signal })
  const page = readValue(mediaHistoryPageShape, response, 'media.history')
  if (!page) throw new TarnMediaError(MEDIA_HISTORY_FAILED_TEXT, 'invalid_history_response')
  return page
}

export async function getMediaCatalog(client: MediaClient, signal?: AbortSignal): Promise<MediaCatalog> {
  const response = await readMediaJson(client, MEDIA_JOBS_PATH, { signal })
  const catalog = readValue(mediaCatalogShape, response, 'media.catalog')
  if (!catalog) throw new TarnMediaError(IMAGE_EDITING_UNAVAILABLE_TEXT, 'invalid_catalog_response')
  return catalog
}

/**
 * Returns the given model, or the first available image model if none is given. Doesn't check whether the model
 * supports the edit.
 */
export async function resolveCapableImageModelId(
  client: MediaClient,
  modelId = '',
  signal?: AbortSignal,
): Promise<string> {
  const requestedId = modelId.trim()
  if (requestedId && requestedId !== 'auto') return requestedId
  const { models } = await getMediaCatalog(client, signal)
  const isImage = ({ kind }: MediaModel) => kind === 'image'
  const model = models.find(each => isImage(each) && each.available) ?? models.find(isImage) ?? models[0]
  if (!model) throw new TarnMediaError(IMAGE_EDIT_FAILED_TEXT, 'unsupported_model')
  return model.id
}
