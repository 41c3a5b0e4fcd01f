// What a file is, judged by its name: which viewer opens it, how it is labelled, what it is sent as.
import type { TextKey } from '@/i18n'

export type FileKind =
  | 'image'
  | 'video'
  | 'audio'
  | 'pdf'
  | 'word'
  | 'excel'
  | 'powerpoint'
  | 'html'
  | 'csv'
  | 'markdown'
  | 'text'
  | 'archive'
  /** Every text without a kind of its own. */
  | 'code'
  /** A binary file that the phone doesn't open itself. */
  | 'file'

export type FileViewer = 'image' | 'media' | 'document' | 'code' | 'external'

/** A white letter mark or a white glyph on a coloured ground. */
export type KindBadge =
  | { color: string; letter: string }
  | { color: string; glyph: 'note' | 'play' | 'code' | 'lines' | 'image' | 'zip' | 'file' }

export const KIND_LABELS: Readonly<Record<FileKind, TextKey>> = {
  image: 'Image',
  video: 'Video',
  audio: 'Audio',
  pdf: 'PDF',
  word: 'Document',
  excel: 'Excel',
  powerpoint: 'Slides',
  html: 'HTML',
  csv: 'CSV',
  markdown: 'Markdown',
  text: 'Text',
  archive: 'Compressed file',
  code: 'Code',
  file: 'File',
}

const VIEWERS: Readonly<Record<FileKind, FileViewer>> = {
  image: 'image',
  video: 'media',
  audio: 'media',
  pdf: 'document',
  word: 'document',
  excel: 'document',
  powerpoint: 'document',
  html: 'code',
  csv: 'code',
  markdown: 'code',
  text: 'code',
  archive: 'external',
  code: 'code',
  file: 'external',
}

const BADGES: Readonly<Record<FileKind, KindBadge>> = {
  image: { color: '#12A594', glyph: 'image' },
  video: { color: '#E5483F', glyph: 'play' },
  audio: { color: '#E5483F', glyph: 'note' },
  pdf: { color: '#E5483F', letter: 'PDF' },
  word: { color: '#2B6BE4', letter: 'W' },
  excel: { color: '#1E9E5A', letter: 'X' },
  powerpoint: { color: '#E2632B', letter: 'P' },
  html: { color: '#6C5CE7', glyph: 'code' },
  csv: { color: '#1E9E5A', glyph: 'lines' },
  markdown: { color: '#3E82F7', glyph: 'lines' },
  text: { color: '#3E82F7', glyph: 'lines' },
  archive: { color: '#B7791F', glyph: 'zip' },
  code: { color: '#6C5CE7', glyph: 'code' },
  file: { color: '#8A8F98', glyph: 'file' },
}

const words = (text: string) => text.split(' ')

const EXTENSIONS: readonly (readonly [FileKind, string])[] = [
  ['image', 'png jpg jpeg gif webp bmp heic heif avif ico tiff svg'],
  ['video', 'mp4 mov m4v webm mkv avi'],
  ['audio', 'mp3 wav m4a aac flac ogg oga opus mp4a'],
  ['pdf', 'pdf'],
  ['word', 'doc docx rtf pages odt'],
  ['excel', 'xls xlsx numbers ods'],
  ['powerpoint', 'ppt pptx key odp'],
  ['html', 'html htm'],
  ['csv', 'csv tsv'],
  ['markdown', 'md mdx markdown'],
  ['text', 'txt log text'],
  ['archive', 'zip tar gz tgz bz2 xz 7z rar'],
]

const KIND_BY_EXTENSION: ReadonlyMap<string, FileKind> = new Map(
  EXTENSIONS.flatMap(([kind, extensions]) => words(extensions).map(extension => [extension, kind] as const)),
)

/** Extensions that have a kind of their own. */
export const KNOWN_EXTENSIONS: readonly string[] = [...KIND_BY_EXTENSION.keys()]

const BINARY_EXTENSIONS: ReadonlySet<string> = new Set(
  words(
    'bin exe dll so dylib o a class jar wasm dmg iso apk ipa ttf otf woff woff2 eot psd ai sketch fig sqlite db pyc node epub mobi',
  ),
)

// The first row that fits decides, so the rows that look inside the type stand after the exact ones.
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

const MIME_BY_EXTENSION: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['svg', 'image/svg+xml'],
  ['heic', 'image/heic'],
  ['pdf', 'application/pdf'],
  ['doc', 'application/msword'],
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['xls', 'application/vnd.ms-excel'],
  ['xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['ppt', 'application/vnd.ms-powerpoint'],
  ['pptx', 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
  ['rtf', 'application/rtf'],
  ['txt', 'text/plain'],
  ['ps1', 'text/plain'],
  ['csv', 'text/csv'],
  ['tsv', 'text/tab-separated-values'],
  ['html', 'text/html'],
  ['htm', 'text/html'],
  ['md', 'text/markdown'],
  ['zip', 'application/zip'],
  ['mp3', 'audio/mpeg'],
  ['wav', 'audio/wav'],
  ['m4a', 'audio/mp4'],
  ['mp4', 'video/mp4'],
  ['mov', 'video/quicktime'],
  ['webm', 'video/webm'],
])

const UNKNOWN_MIME = 'application/octet-stream'

/** What follows the last separator; empty for a folder written with one at its end. */
export function fileNameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
}

/** In lower case; empty for a name without one, such as "Makefile" or ".env". */
export function extensionOf(path: string): string {
  const name = fileNameOf(path)
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : ''
}

/** The extension decides before the MIME type: desktops send many files as plain binary data. */
export function fileKind(name: string, mimeType?: string | null): FileKind {
  const extension = extensionOf(name)
  const named = KIND_BY_EXTENSION.get(extension)
  if (named) return named
  const mime = mimeType?.toLowerCase() ?? ''
  const typed = KIND_BY_MIME.find(([pattern]) => pattern.test(mime))
  if (typed) return typed[1]
  return BINARY_EXTENSIONS.has(extension) || mime === UNKNOWN_MIME ? 'file' : 'code'
}

export function fileViewer(kind: FileKind): FileViewer {
  return VIEWERS[kind]
}

export function kindBadge(kind: FileKind): KindBadge {
  return BADGES[kind]
}

export function mimeTypeFor(name: string): string {
  return MIME_BY_EXTENSION.get(extensionOf(name)) ?? UNKNOWN_MIME
}

const EXTENSION_BY_MIME: ReadonlyMap<string, string> = new Map(
  // The first extension of a type is the usual one.
  [...MIME_BY_EXTENSION].reverse().map(([extension, mimeType]) => [mimeType, extension]),
)

/** Empty for a type that has no usual one. */
export function extensionFor(mimeType = ''): string {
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
