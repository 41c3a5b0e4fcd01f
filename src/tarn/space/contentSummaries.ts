// Summarizes apps, designs, boards and images of the space, from whatever text an agent wrote for them. Parsing never
// throws: text in an unknown format gives an empty summary or null.
import { decodeUriComponentIfValid, pathFromFileUrl, withoutUrlQuery } from '../files/localPaths'
import { MarkdownLinkReader } from '../files/markdownLinkReader'
import { asText, isRecord, listOrEmpty, recordOrEmpty, type UnknownRecord } from '../tools/payloadValues'

/**
 * `html` is the text to show, either the complete input or the `html` field of a JSON record. Only
 * such a record can list capabilities, so plain HTML has 0.
 */
export type AppPreview =
  | { mode: 'empty' }
  | { mode: 'html'; html: string; capabilitiesCount: number }
  | { mode: 'dashboard'; title: string; description?: string; fileNames: string[]; datasetNames: string[] }

export interface DesignBoard {
  id: string
  name: string
  width: number
  height: number
  html: string
  hidden: boolean
}

export interface DesignSummary {
  pagesCount: number
  boards: DesignBoard[]
  notes?: string
}

/**
 * The four counts add up to `totalElements`. `textSnippets` can be shorter than `textCount`,
 * because blank texts are left out.
 */
export interface BoardSummary {
  totalElements: number
  shapeCount: number
  textCount: number
  connectorCount: number
  imageCount: number
  textSnippets: string[]
}

/**
 * Link text or a bare address sets at most one of `uri` and `path`, but a JSON record can set
 * both. Empty values are left out, so a field that is present has content.
 */
export interface MediaMeta {
  /** A URL that the phone can load. */
  uri?: string
  /** Path of a file on the computer. */
  path?: string
  fileName?: string
  mimeType?: string
  caption?: string
  /** Text to show with the image or file. */
  markdown?: string
}

/**
 * Text that starts with `<` is never tried as JSON. In a record, `html` with content is preferred,
 * then `form` or `files` make it a dashboard; `datasets` alone don't.
 */
export function parseAppPreview(appHtmlOrJson: string | undefined): AppPreview {
  const text = appHtmlOrJson?.trim() ?? ''
  if (text.startsWith('<'))
    return /<[a-z!]/i.test(text) ? { mode: 'html', html: text, capabilitiesCount: 0 } : { mode: 'empty' }
  const app = parseJsonRecord(text)
  if (!app) return { mode: 'empty' }
  if (typeof app.html === 'string' && app.html.trim())
    return { mode: 'html', html: app.html, capabilitiesCount: listOrEmpty(app.capabilities).length }
  if (app.form !== 'dashboard' && !isRecord(app.files)) return { mode: 'empty' }
  const { title, description } = recordOrEmpty(app.meta)
  return {
    mode: 'dashboard',
    title: asText(title) ?? 'Dashboard',
    description: asText(description),
    fileNames: Object.keys(recordOrEmpty(app.files)),
    datasetNames: Array.isArray(app.datasets)
      ? app.datasets.flatMap(datasetName)
      : Object.keys(recordOrEmpty(app.datasets)),
  }
}

/**
 * Returns an empty list for a dataset without a usable name, which `flatMap` then drops.
 */
function datasetName(dataset: unknown): string | [] {
  const { name, id } = recordOrEmpty(dataset)
  const nameOrId = typeof name === 'string' ? name : id
  return (typeof nameOrId === 'string' && nameOrId) || []
}

export function parseDesignSummary(designJson: string | undefined): DesignSummary | null {
  const design = parseJsonRecord(designJson?.trim())
  // Also covers text that isn't a JSON record. An empty list of boards still gives a summary.
  if (!Array.isArray(design?.boards)) return null
  return {
    pagesCount: Array.isArray(design.pages) ? design.pages.length : 1,
    boards: design.boards.filter(isRecord).map((board, index) => ({
      id: (typeof board.id === 'string' && board.id) || `board-${index + 1}`,
      name: asText(board.name) ?? `Artboard ${index + 1}`,
      width: roundOrZero(board.w),
      height: roundOrZero(board.h),
      html: typeof board.html === 'string' ? board.html : '',
      hidden: Boolean(board.hidden),
    })),
    notes: asText(design.notes),
  }
}

/**
 * `Number.isFinite` doesn't convert strings, so "9" gives 0, while 199.5 gives 200.
 */
const roundOrZero = (value: unknown) => (Number.isFinite(value) ? Math.round(value as number) : 0)

export function parseBoardSummary(whiteboardJson: string | undefined): BoardSummary | null {
  const board = parseJsonRecord(whiteboardJson?.trim())
  if (!Array.isArray(board?.elements)) return null
  const elements = board.elements.filter(isRecord).filter(element => element.isDeleted !== true)
  const count = (...types: unknown[]) => elements.filter(({ type }) => types.includes(type)).length
  const textCount = count('text')
  const connectorCount = count('arrow', 'line')
  const imageCount = count('image')
  return {
    totalElements: elements.length,
    shapeCount: elements.length - textCount - connectorCount - imageCount,
    textCount,
    connectorCount,
    imageCount,
    textSnippets: elements.flatMap(({ type, text }) => (type === 'text' && asText(text)) || []),
  }
}

const LOADABLE_URL = /^(?:https?:|data:|\/api\/)/i
/**
 * Stricter than `LOADABLE_URL` about `//`, because it is tested on a complete text, which may be
 * prose that starts with "http:".
 */
const BARE_URL = /^(?:https?:\/\/|\/api\/|data:)/i
const FILE_PATH = /^(?:\/|[a-z]:[/\\])/i

/**
 * Tries the most specific form first: JSON record, Markdown link at the start, bare URL, file
 * path. Anything else becomes `markdown`.
 */
export function parseMediaMetaFromContent(mediaItemContent: string | undefined): MediaMeta {
  const text = mediaItemContent?.trim()
  if (!text) return {}
  const media = parseJsonRecord(text)
  if (media) return withoutEmptyFields(mediaFromRecord(media))
  const isImage = text.startsWith('![')
  const isLink = isImage || text.startsWith('[')
  // For an image, reading starts at 1 to skip the `!`.
  const link = isLink ? new MarkdownLinkReader(text).linkAt(isImage ? 1 : 0) : null
  // An image may lack a label, but a link without one stays Markdown. The query is cut off before
  // percent signs are decoded, so that an encoded `?` in a relative path isn't taken for the start
  // of a query.
  if (link && (isImage || link.label))
    return withoutEmptyFields({
      ...(LOADABLE_URL.test(link.target)
        ? { uri: link.target }
        : { path: decodeUriComponentIfValid(withoutUrlQuery(pathFromFileUrl(link.target) ?? link.target)) }),
      [isImage ? 'caption' : 'fileName']: link.label.trim(),
      markdown: text.slice(link.end).trim(),
    })
  const isOneLine = !/[\r\n]/.test(text)
  // Has to come before `FILE_PATH`, which also matches `/api/`. Paths may contain spaces, so only
  // a line break rules one out.
  if (isOneLine && BARE_URL.test(text)) return { uri: text }
  return isOneLine && FILE_PATH.test(text) ? { path: text } : { markdown: text }
}

function mediaFromRecord(media: UnknownRecord): MediaMeta {
  // Takes the first address that is a string, even an empty one, which `withoutEmptyFields` then
  // removes.
  return {
    uri: [media.url, media.src, media.uri].find(address => typeof address === 'string')?.trim(),
    path: asText(media.path),
    fileName: asText(media.fileName) ?? asText(media.name),
    mimeType: asText(media.mimeType) ?? asText(media.mime),
    caption: asText(media.caption) ?? asText(media.alt),
  }
}

const withoutEmptyFields = (meta: MediaMeta): MediaMeta =>
  Object.fromEntries(Object.entries(meta).filter(([, value]) => value))

/**
 * Expects trimmed text, since a space before the brace gives null. Lists and malformed JSON give
 * null too, so callers need only one check.
 */
function parseJsonRecord(text: string | undefined): UnknownRecord | null {
  if (!text?.startsWith('{')) return null
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}
