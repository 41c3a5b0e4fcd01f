// Determines what kind of file something is, mainly by its name. The kind decides how the file is labeled and which
// viewer opens it.
import { extensionsOf, FILE_TYPES, type FileKind, fileTypeOf } from '@tarn/shared/fileTypes'
import type { TextKey } from '@/i18n'

export type { FileKind }

type FileViewerKind = 'image' | 'media' | 'document' | 'code' | 'external'

/** A white letter or icon on a colored background. */
export type FileKindBadge =
  | { color: string; letter: string }
  | { color: string; glyph: 'note' | 'play' | 'code' | 'lines' | 'image' | 'zip' | 'file' }

interface KindPresentation {
  label: TextKey
  viewer: FileViewerKind
  badge: FileKindBadge
}

const KIND_PRESENTATIONS: Readonly<Record<FileKind, KindPresentation>> = {
  image: { label: 'Image', viewer: 'image', badge: { color: '#12A594', glyph: 'image' } },
  video: { label: 'Video', viewer: 'media', badge: { color: '#E5483F', glyph: 'play' } },
  audio: { label: 'Audio', viewer: 'media', badge: { color: '#E5483F', glyph: 'note' } },
  pdf: { label: 'PDF', viewer: 'document', badge: { color: '#E5483F', letter: 'PDF' } },
  word: { label: 'Document', viewer: 'document', badge: { color: '#2B6BE4', letter: 'W' } },
  excel: { label: 'Excel', viewer: 'document', badge: { color: '#1E9E5A', letter: 'X' } },
  powerpoint: { label: 'Slides', viewer: 'document', badge: { color: '#E2632B', letter: 'P' } },
  html: { label: 'HTML', viewer: 'code', badge: { color: '#6C5CE7', glyph: 'code' } },
  csv: { label: 'CSV', viewer: 'code', badge: { color: '#1E9E5A', glyph: 'lines' } },
  markdown: { label: 'Markdown', viewer: 'code', badge: { color: '#3E82F7', glyph: 'lines' } },
  text: { label: 'Text', viewer: 'code', badge: { color: '#3E82F7', glyph: 'lines' } },
  archive: { label: 'Compressed file', viewer: 'external', badge: { color: '#B7791F', glyph: 'zip' } },
  code: { label: 'Code', viewer: 'code', badge: { color: '#6C5CE7', glyph: 'code' } },
  file: { label: 'File', viewer: 'external', badge: { color: '#8A8F98', glyph: 'file' } },
}

export const KIND_LABELS = Object.fromEntries(
  Object.entries(KIND_PRESENTATIONS).map(([kind, { label }]) => [kind, label]),
) as Readonly<Record<FileKind, TextKey>>

// The first match wins, so specific patterns must come before broad ones.
const KIND_BY_MIME: readonly (readonly [RegExp, FileKind])[] = [
  [/^image\//, 'image'],
  [/^video\//, 'video'],
  [/^audio\//, 'audio'],
  [/^application\/pdf$/, 'pdf'],
  [/wordprocessingml|^application\/msword$|rtf/, 'word'],
  [/spreadsheetml|ms-excel/, 'excel'],
  [/presentationml|ms-powerpoint/, 'powerpoint'],
  [/^text\/markdown$/, 'markdown'],
  [/^text\/html$/, 'html'],
  [/^text\/(?:csv|tab-separated-values)$/, 'csv'],
  [/^text\/plain$/, 'text'],
  [/zip|x-tar|compressed/, 'archive'],
]

export const UNKNOWN_MIME_TYPE = 'application/octet-stream'

/**
 * MIME types that are often wrong: some systems report "app.ts" as a video and "main.go" as binary data. Image types
 * are reliable, even if an image is titled "Next.js".
 */
const UNRELIABLE_MIME = /^video\/.*(?:mp2t|mpeg-tts)|^application\/octet-stream/

/** Returns the part after the last separator. It is empty if the path ends with a separator. */
export function fileNameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
}

/** Matches real extensions, but not the ends of titles such as "Dr. Moon", "Minutes 28.12.2026" and "1.会议纪要". */
const VALID_EXTENSION = /^\d?[a-z][\w+-]*$/

/** Returns the extension in lower case, or an empty text for names without one, such as "Makefile" and ".env". */
export function extensionOf(path: string): string {
  const name = fileNameOf(path)
  const dot = name.lastIndexOf('.')
  const extension = dot > 0 ? name.slice(dot + 1).toLowerCase() : ''
  return VALID_EXTENSION.test(extension) ? extension : ''
}

/** The extension takes precedence over the MIME type, because computers send many files as plain binary data. */
export function fileKind(name: string, mimeType?: string | null): FileKind {
  const type = fileTypeOf(extensionOf(name))
  if (type?.kind) return type.kind
  const mime = mimeType?.toLowerCase() ?? ''
  if (type && !type.binary && UNRELIABLE_MIME.test(mime)) return 'code'
  const kindByMime = KIND_BY_MIME.find(([pattern]) => pattern.test(mime))
  if (kindByMime) return kindByMime[1]
  return type?.binary || mime === UNKNOWN_MIME_TYPE ? 'file' : 'code'
}

export function fileViewer(kind: FileKind): FileViewerKind {
  return KIND_PRESENTATIONS[kind].viewer
}

export function kindBadge(kind: FileKind): FileKindBadge {
  return KIND_PRESENTATIONS[kind].badge
}

export function mimeTypeFor(name: string): string {
  return fileTypeOf(extensionOf(name))?.mimeType ?? UNKNOWN_MIME_TYPE
}

const EXTENSION_BY_MIME: ReadonlyMap<string, string> = new Map(
  // If several file types share a MIME type, the first one has the usual extension. The list is reversed, because the
  // last entry wins in a map.
  FILE_TYPES.toReversed().flatMap(type =>
    type.mimeType ? [[type.mimeType, extensionsOf(type)[0] ?? '']] : [],
  ),
)

/** Returns an empty text if the MIME type has no usual extension. */
export function extensionForMimeType(mimeType = ''): string {
  const [type = ''] = mimeType.toLowerCase().split(';')
  return EXTENSION_BY_MIME.get(type.trim()) ?? ''
}

const SIZE_UNITS = ['KB', 'MB', 'GB', 'TB'] as const

export function formatFileSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return ''
  if (bytes < 1024) return `${Math.round(bytes)} B`
  let size = bytes / 1024
  let unit = 0
  while (size >= 1024 && unit < SIZE_UNITS.length - 1) {
    size /= 1024
    unit++
  }
  return `${size.toFixed(2)} ${SIZE_UNITS[unit]}`
}
