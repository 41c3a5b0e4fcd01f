// What an app, a design, a board and a picture of the space hold, read from whatever text an agent wrote for them.
// Nothing here fails: a text in no known form has an empty summary.
import { decodePercents, pathOfFileUrl } from '../files/localPaths'
import { isRecord, listOf, type PayloadRecord, recordOf, textOf } from '../tools/payload'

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

export interface BoardSummary {
  totalElements: number
  shapeCount: number
  textCount: number
  connectorCount: number
  imageCount: number
  textSnippets: string[]
}

export interface MediaMeta {
  /** An address that the phone can load. */
  uri?: string
  /** A file on the computer. */
  path?: string
  fileName?: string
  mimeType?: string
  caption?: string
  /** What is to be read beside it. */
  markdown?: string
}

export function parseAppPreview(content: string | undefined): AppPreview {
  const text = content?.trim() ?? ''
  if (text.startsWith('<'))
    return /<[a-z!]/i.test(text) ? { mode: 'html', html: text, capabilitiesCount: 0 } : { mode: 'empty' }
  const app = parseRecord(text)
  if (!app) return { mode: 'empty' }
  if (typeof app.html === 'string' && app.html.trim())
    return { mode: 'html', html: app.html, capabilitiesCount: listOf(app.capabilities).length }
  if (app.form !== 'dashboard' && !isRecord(app.files)) return { mode: 'empty' }
  const { title, description } = recordOf(app.meta)
  return {
    mode: 'dashboard',
    title: textOf(title) ?? 'Dashboard',
    description: textOf(description),
    fileNames: Object.keys(recordOf(app.files)),
    datasetNames: Array.isArray(app.datasets)
      ? app.datasets.flatMap(datasetName)
      : Object.keys(recordOf(app.datasets)),
  }
}

function datasetName(dataset: unknown): string | [] {
  const { name, id } = recordOf(dataset)
  const called = typeof name === 'string' ? name : id
  return (typeof called === 'string' && called) || []
}

export function parseDesignSummary(content: string | undefined): DesignSummary | null {
  const design = parseRecord(content?.trim())
  if (!Array.isArray(design?.boards)) return null
  return {
    pagesCount: Array.isArray(design.pages) ? design.pages.length : 1,
    boards: design.boards.filter(isRecord).map((board, at) => ({
      id: (typeof board.id === 'string' && board.id) || `board-${at + 1}`,
      name: textOf(board.name) ?? `Artboard ${at + 1}`,
      width: rounded(board.w),
      height: rounded(board.h),
      html: typeof board.html === 'string' ? board.html : '',
      hidden: Boolean(board.hidden),
    })),
    notes: textOf(design.notes),
  }
}

const rounded = (value: unknown) => (Number.isFinite(value) ? Math.round(value as number) : 0)

export function parseBoardSummary(content: string | undefined): BoardSummary | null {
  const board = parseRecord(content?.trim())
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
    textSnippets: elements.flatMap(({ type, text }) => (type === 'text' && textOf(text)) || []),
  }
}

const LINKED = /^(!?)\[([^\]]*)\]\(([^)\s]+)\)/
const LOADABLE = /^(?:https?:|data:|\/api\/)/i
const BARE_ADDRESS = /^(?:https?:\/\/|\/api\/|data:)/i
const FILE_PATH = /^(?:\/|[a-z]:[/\\])/i

export function parseMediaMetaFromContent(content: string | undefined): MediaMeta {
  const text = content?.trim()
  if (!text) return {}
  const media = parseRecord(text)
  if (media) return withoutBlanks(mediaOfRecord(media))
  const [whole, mark, name = '', address = ''] = LINKED.exec(text) ?? []
  if (whole !== undefined && (mark || name))
    return withoutBlanks({
      ...(LOADABLE.test(address)
        ? { uri: address }
        : { path: decodePercents(pathOfFileUrl(address) ?? address) }),
      [mark ? 'caption' : 'fileName']: name.trim(),
      markdown: text.slice(whole.length).trim(),
    })
  const isOneLine = !/[\r\n]/.test(text)
  if (isOneLine && BARE_ADDRESS.test(text)) return { uri: text }
  return isOneLine && FILE_PATH.test(text) ? { path: text } : { markdown: text }
}

function mediaOfRecord(media: PayloadRecord): MediaMeta {
  return {
    uri: [media.url, media.src, media.uri].find(address => typeof address === 'string')?.trim(),
    path: textOf(media.path),
    fileName: textOf(media.fileName) ?? textOf(media.name),
    mimeType: textOf(media.mimeType) ?? textOf(media.mime),
    caption: textOf(media.caption) ?? textOf(media.alt),
  }
}

const withoutBlanks = (meta: MediaMeta): MediaMeta =>
  Object.fromEntries(Object.entries(meta).filter(([, value]) => value))

function parseRecord(text: string | undefined): PayloadRecord | null {
  if (!text?.startsWith('{')) return null
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}
