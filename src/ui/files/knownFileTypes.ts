// Determines the type of a file from its name, and its icon from the type.
import { FILE_TYPES, fileTypeOf } from '@tarn/shared/fileTypes'

/**
 * Turns { type: names } into a map from name to type. A plain object wouldn't work, because a file may be called
 * "constructor".
 */
function invertToMap(types: Readonly<Record<string, readonly string[]>>): ReadonlyMap<string, string> {
  return new Map(Object.entries(types).flatMap(([type, names]) => names.map(name => [name, type] as const)))
}

/** The types are the same as `icon` in `FILE_TYPES`, including the misspelled "phyton". */
const WELL_KNOWN_FILE_TYPES = invertToMap({
  npm: [
    'package.json',
    'package-lock.json',
    'npm-shrinkwrap.json',
    '.npmrc',
    '.npmignore',
    'yarn.lock',
    '.yarnrc',
    '.yarnrc.yml',
    'pnpm-lock.yaml',
    'pnpm-workspace.yaml',
  ],
  bun: ['bun.lockb', 'bun.lock'],
  git: ['.gitignore', '.gitattributes', '.gitmodules', '.gitkeep', '.gitconfig'],
  typescript: [
    'tsconfig.json',
    'tsconfig.base.json',
    'tsconfig.build.json',
    'tsconfig.node.json',
    'tsconfig.eslint.json',
  ],
  rust: ['cargo.toml', 'cargo.lock'],
  phyton: ['requirements.txt', 'pipfile', 'pyproject.toml', 'setup.py', 'setup.cfg'],
  markdown: ['readme.md'],
  'file-text': ['license', 'license.md', 'license.txt'],
  vercel: ['vercel.json'],
  'settings-gear-1': [
    '.env',
    '.env.local',
    '.env.development',
    '.env.production',
    '.env.test',
    '.env.example',
  ],
})

/** For attachments, whose names may not reveal their type. */
const MIME_FILE_TYPES = invertToMap({
  'file-pdf': ['application/pdf'],
  json: ['application/json'],
  'code-brackets': ['application/xml', 'text/html', 'text/xml'],
  'file-zip': ['application/zip', 'application/gzip', 'application/x-tar', 'application/x-7z-compressed'],
  'file-chart': [
    'application/vnd.ms-excel',
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    'application/vnd.oasis.opendocument.spreadsheet',
    'text/csv',
    'text/tab-separated-values',
  ],
  'page-text': [
    'application/msword',
    'application/vnd.ms-word',
    'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    'application/vnd.oasis.opendocument.text',
    'application/vnd.ms-powerpoint',
    'application/vnd.openxmlformats-officedocument.presentationml.presentation',
    'application/vnd.oasis.opendocument.presentation',
    'application/rtf',
  ],
  'calendar-days': ['text/calendar'],
  markdown: ['text/markdown'],
})

const MIME_FAMILY_GLYPHS: ReadonlyMap<string, string> = new Map([
  ['image', 'image-alt-text'],
  ['audio', 'audio'],
  ['video', 'video'],
  ['text', 'file-text'],
])

/** Types that share an icon. Every other type has an icon of the same name. */
const TYPE_GLYPHS = invertToMap({
  'code-brackets': [
    'bun',
    'c',
    'git',
    'java',
    'javascript',
    'json',
    'npm',
    'php',
    'phyton',
    'react',
    'rust',
    'svelte',
    'typescript',
    'vercel',
    'vue',
  ],
  'image-alt-text': ['file-png', 'file-jpg'],
  'file-text': ['markdown'],
})

const DEFAULT_FILE_TYPE = 'code-brackets'
const DEFAULT_ATTACHMENT_GLYPH = 'file-text'

export const FOLDER_ICON_NAMES = { closed: 'folder-2', open: 'folder-open' } as const

const glyphForType = (type: string) => TYPE_GLYPHS.get(type) ?? type

/** The names of all file and folder icons. */
export const FILE_ICON_GLYPH_NAMES: readonly string[] = [
  ...new Set([
    DEFAULT_FILE_TYPE,
    DEFAULT_ATTACHMENT_GLYPH,
    ...Object.values(FOLDER_ICON_NAMES),
    ...MIME_FAMILY_GLYPHS.values(),
    ...[...WELL_KNOWN_FILE_TYPES.values(), ...MIME_FILE_TYPES.values()].map(glyphForType),
    ...FILE_TYPES.flatMap(({ icon }) => (icon ? [glyphForType(icon)] : [])),
  ]),
].sort()

/** Returns the last part of a path. Supports both slashes and backslashes, because the computer may run Windows. */
export function basenameOfPath(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
}

function knownFileType(path: string): string | undefined {
  const name = basenameOfPath(path).toLowerCase()
  return WELL_KNOWN_FILE_TYPES.get(name) ?? fileTypeOf(/\.([^.]+)$/.exec(name)?.[1] ?? '')?.icon
}

export function getFileTypeName(path: string): string {
  return knownFileType(path) ?? DEFAULT_FILE_TYPE
}

export function getFileIconName(path: string): string {
  return glyphForType(getFileTypeName(path))
}

export function getAttachmentIconName({
  name,
  mimeType,
}: {
  name: string
  mimeType?: string | null
}): string {
  const type = knownFileType(name)
  if (type) return glyphForType(type)
  const mime = (mimeType ?? '').trim().toLowerCase()
  const mimeFileType = MIME_FILE_TYPES.get(mime)
  if (mimeFileType) return glyphForType(mimeFileType)
  return MIME_FAMILY_GLYPHS.get(mime.split('/')[0]!) ?? DEFAULT_ATTACHMENT_GLYPH
}

export function pathLooksLikeKnownFile(path: string): boolean {
  return knownFileType(path) !== undefined
}

/** Guesses whether a path leads to a file or a folder, for paths that come without this information. */
export function inferEntryKindFromPath(path: string): 'file' | 'directory' {
  if (pathLooksLikeKnownFile(path)) return 'file'
  // ".github" is a folder, "data.backup" a file.
  return basenameOfPath(path).lastIndexOf('.') > 0 ? 'file' : 'directory'
}
